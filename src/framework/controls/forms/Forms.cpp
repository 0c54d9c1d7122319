#include "framework/controls/forms/Forms.h"

#include "framework/controls/EnterKey.h"
#include "framework/controls/forms/AllgemeinForms.h"
#include "framework/controls/forms/Typing.h"
#include "framework/controls/forms/Unattended.h"

#include <QDeadlineTimer>
#include <QScopedValueRollback>
#include <QStyleHints>

namespace {

// The exit code of a modal loop that its form has ended. Any other code means that the program
// ends.
constexpr int EndOfForm = 1000;

QPointer<QWidget>& MainFormPointer() {
    static QPointer<QWidget> form;
    return form;
}

constexpr int TypingPause = 1000; // ms from the last typed character until users notice a new box
constexpr int ReactionTime = 400; // ms that users need at least to notice a box
QDeadlineTimer typing; // until it expires, the user may be typing without looking at the screen
bool endsEntry = false;

bool IsPrintableKey(const QKeyEvent& e) {
    return !(e.modifiers() & (Qt::ControlModifier | Qt::AltModifier)) && !e.text().isEmpty() &&
           e.text().front().isPrint();
}

// Passes keys to the form before the focused control gets them. Also ignores the second click of a
// double click if a window has opened or closed since the first click.
class TKeyPreview : public QObject {
public:
    static void Install() {
        static QPointer<TKeyPreview> preview;
        if (preview) return;
        preview = new TKeyPreview(qApp);
        qApp->installEventFilter(preview);
    }

private:
    explicit TKeyPreview(QObject* parent) : QObject(parent) {}

    bool eventFilter(QObject* receiver, QEvent* e) final {
        auto* control = qobject_cast<QWidget*>(receiver);
        if (e->type() == QEvent::MouseButtonPress) {
            typing = {};
            if (control) {
                const auto* click = static_cast<QMouseEvent*>(e);
                pressedWindow_ = control->window()->windowHandle();
                pressTime_ = click->timestamp();
                pressPlace_ = click->globalPosition();
                pressButton_ = click->button();
            }
        }
        // Ignores the second click of a double click if the first click hit another window. Does
        // this when the window gets the click, not when a control gets it: by then, Qt has already
        // moved the focus.
        if (receiver->isWindowType() && IsSecondClick(*e)) {
            auto* window = static_cast<const QWindow*>(receiver);
            while (window->parent()) window = window->parent();
            return window != pressedWindow_;
        }
        const bool isKeyDown = e->type() == QEvent::KeyPress;
        if (!control || (!isKeyDown && e->type() != QEvent::KeyRelease)) return false;
        // If the focused control doesn't handle a key, Qt sends the key to the control's parents
        // too. The form must not get these repetitions.
        QWidget* focused = control->window()->focusWidget();
        if (control != (focused ? focused : control->window())) return false;
        auto* form = dynamic_cast<TZNForm*>(control->window());
        if (!form) return false;
        auto* key = static_cast<QKeyEvent*>(e);
        if (isKeyDown) {
            endsEntry = !typing.hasExpired();
            if (IsPrintableKey(*key)) typing.setRemainingTime(TypingPause);
            if (IsEnter(*key)) typing = {};
        }
        bool isHandled = true;
        Guarded([&] { isHandled = isKeyDown ? form->FormKeyDown(key) : form->FormKeyUp(key); });
        return isHandled;
    }

    // Since 6.10, Qt reports the second click of a double click as a single one if it hits another
    // window. A click that closes a popup comes again for the window below, with the same time.
    bool IsSecondClick(const QEvent& e) const {
        if (e.type() != QEvent::MouseButtonPress || QT_VERSION < QT_VERSION_CHECK(6, 10, 0)) {
            return e.type() == QEvent::MouseButtonDblClick;
        }
        const auto& click = static_cast<const QMouseEvent&>(e);
        const QStyleHints& limits = *QGuiApplication::styleHints();
        const quint64 pause = click.timestamp() - pressTime_;
        const QPointF distance = click.globalPosition() - pressPlace_;
        return click.button() == pressButton_ && pause > 0 &&
               pause < static_cast<quint64>(limits.mouseDoubleClickInterval()) &&
               std::max(std::abs(distance.x()), std::abs(distance.y())) <=
                   limits.mouseDoubleClickDistance();
    }

    // The last click, not counting the second click of a double click.
    QPointer<QWindow> pressedWindow_;
    quint64 pressTime_ = 0;
    QPointF pressPlace_;
    Qt::MouseButton pressButton_ = Qt::NoButton;
};

} // namespace

bool IsUserStillTyping() {
    return endsEntry;
}

void IgnoreTypingBriefly() {
    typing.setRemainingTime(std::max<qint64>(typing.remainingTime(), ReactionTime));
}

TZNForm::TZNForm(QWidget* owner, Qt::WindowFlags flags)
    : TGuarded(owner, flags | Qt::Window), owner_(owner) {
    TKeyPreview::Install();
    // If the owner is deleted without FreeForm, it deletes this form too. BeforeDestruction() must
    // run before that, while the form is still complete.
    if (owner) Connect(owner, &QObject::destroyed, this, [this] { RunBeforeDestruction(); });
}

TZNForm::~TZNForm() {
    if (loop_) loop_->exit(EndOfForm);
}

void TZNForm::FinishConstructionOrFree() {
    try {
        AfterConstruction();
    } catch (...) {
        FreeForm(this);
        throw;
    }
}

void TZNForm::RunBeforeDestruction() noexcept {
    if (std::exchange(destructed_, true)) return;
    for (QObject* child : QObjectList(children())) {
        if (auto* owned = dynamic_cast<TZNForm*>(child)) owned->RunBeforeDestruction();
    }
    Guarded([this] { BeforeDestruction(); });
}

int TZNForm::ShowModal() {
    const TAttendedScope attended;
    QEventLoop loop;
    const QPointer<TZNForm> self = this;
    // When this form closes, the window that is active now becomes active again. But if another
    // dialog has just closed, its owner may not be active yet: then no window is active, or only
    // the main window. In this case, this form's owner becomes active instead.
    QWidget* const active = QApplication::activeWindow();
    const bool isPassing = !active || (active == MainForm() && Owner() && Owner()->isVisible());
    const QPointer<QWidget> windowToActivate = isPassing ? Owner() : active;
    modalResult_ = mrNone;
    loop_ = &loop;
    setWindowModality(Qt::ApplicationModal);
    show();
    raise();
    activateWindow();

    while (true) {
        const bool programEnds = self && modalResult_ == mrNone && loop.exec() != EndOfForm;
        if (!self) return mrCancel;
        if (programEnds) modalResult_ = mrCancel;
        // Continues the loop if a handler has reset the result.
        const int result = modalResult_;
        if (result == mrNone) continue;
        const bool closed = TryClose();
        if (!self) return result;
        if (closed || programEnds) break;
        modalResult_ = mrNone;
    }
    loop_ = nullptr;
    hide();
    if (windowToActivate) windowToActivate->activateWindow();
    return modalResult_;
}

void TZNForm::SetModalResult(int result) {
    modalResult_ = result;
    if (loop_ && result != mrNone) loop_->exit(EndOfForm);
}

bool TZNForm::Close() {
    const bool modal = IsModalLoop();
    return close() || modal;
}

bool TZNForm::TryClose() {
    const QPointer<TZNForm> self = this;
    bool canClose = true;
    if (!Guarded([&] { FormCloseQuery(canClose); }) || !canClose) return !self;
    TCloseAction action = caHide;
    if (self) Guarded([&] { FormClose(action); });
    if (self && action == caFree) FreeForm(this);
    return action != caNone;
}

void TZNForm::CloseEvent(QCloseEvent* e) {
    if (loop_) {
        e->ignore(); // the modal loop closes the form
        SetModalResult(mrCancel);
    } else {
        e->setAccepted(TryClose());
    }
}

bool TZNForm::Event(QEvent* e) {
    const bool handled = TGuarded::Event(e);
    if (e->type() == QEvent::WindowActivate) FormActivate();
    if (e->type() == QEvent::WindowDeactivate) FormDeactivate();
    return handled;
}

void TZNForm::HandleMessage(TZNMessage& message) {
    if (auto* restore = message.As<TRestoreSelectionMsg>()) RestoreEditSelection(*restore);
}

void FreeForm(QWidget* form) {
    if (!form) return;
    const QPointer<QWidget> remainingForm = form;
    if (auto* ownForm = dynamic_cast<TZNForm*>(form)) ownForm->RunBeforeDestruction();
    if (!remainingForm) return;
    form->hide();
    form->deleteLater();
}

QWidget* MainForm() {
    return MainFormPointer();
}

void SetMainForm(QWidget* form) {
    MainFormPointer() = form;
}

QWidget* ActiveOrMainForm() {
    QWidget* active = QApplication::activeModalWidget();
    if (!active) active = QApplication::activeWindow();
    return active ? active : MainForm();
}
