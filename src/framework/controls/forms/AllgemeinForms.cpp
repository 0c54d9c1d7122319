#include "framework/controls/forms/AllgemeinForms.h"

#include "framework/controls/GraphicButton.h"
#include "framework/controls/forms/Unattended.h"
#include "framework/controls/forms/ZNMessageDlg.h"

namespace {

QWidget* OwnerOf(const QWidget* form) {
    if (auto* ownForm = dynamic_cast<const TZNForm*>(form)) return ownForm->Owner();
    return form->parentWidget() ? form->parentWidget()->window() : nullptr;
}

QRect AvailableScreenArea(const QWidget* window) {
    return (window ? window->screen() : QGuiApplication::primaryScreen())->availableGeometry();
}

void CenterOnArea(const QRect& area, QWidget* form, int minTop = 0, int maxBottom = INT_MAX) {
    // Before a window is shown, frameGeometry() may be smaller than the window itself.
    const QSize size = form->frameGeometry().size().expandedTo(form->size());
    const int left = area.x() + (area.width() - size.width()) / 2;
    const int top = area.y() + (area.height() - size.height()) / 2;
    form->move(std::max(0, left),
               std::max(0, std::min(std::max(top, minTop), maxBottom - size.height())));
}

bool waiting = false;

void SetWaitCursor(bool wait) {
    if (wait == waiting) return;
    waiting = wait;
    if (wait) {
        QGuiApplication::setOverrideCursor(Qt::WaitCursor);
    } else {
        QGuiApplication::restoreOverrideCursor();
    }
}

} // namespace

void ProcessNonInputEvents() {
    if (!IsUnattended()) QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents);
}

void CenterDlgForm(QWidget* form) {
    QWidget* main = MainForm();
    QWidget* owner = OwnerOf(form);
    if (!owner && main != form) owner = main;
    if (!owner) {
        CenterOnArea(AvailableScreenArea(nullptr), form);
    } else if (owner == main) {
        CenterOnArea(owner->frameGeometry(), form, owner->mapToGlobal(QPoint()).y(),
                     AvailableScreenArea(owner).bottom() + 1);
    } else {
        CenterOnArea(owner->frameGeometry(), form);
    }
}

void CenterFormOnMonitor(QWidget* form, int monitor) {
    const QScreen* screen = QGuiApplication::screens().value(monitor);
    if (!screen && MainForm()) screen = MainForm()->screen();
    if (!screen) screen = QGuiApplication::primaryScreen();
    CenterOnArea(screen->geometry(), form);
}

TFormPtr<QWidget> CreateDarkLayer(QWidget* owner, bool dark) {
    if (!owner || !owner->isVisible()) return {};
    // The layer belongs to the owner's window, since some desktops would make a separate window
    // opaque.
    TFormPtr<QWidget> layer(new QWidget(owner->window()));
    layer->setObjectName("Layer");
    QPalette colors;
    colors.setColor(QPalette::Window, QColor(0x80, 0x80, 0x80, dark ? 192 : 96));
    layer->setPalette(colors);
    layer->setAutoFillBackground(true);
    layer->setAttribute(Qt::WA_NoMousePropagation);
    layer->setGeometry(owner->window()->rect());
    layer->show();
    layer->raise();
    return layer;
}

void ProcessMessages() {
    if (!IsUnattended()) QCoreApplication::processEvents();
}

void Delay(int milliseconds) {
    const TAttendedScope attended;
    QEventLoop loop;
    QTimer::singleShot(milliseconds, &loop, &QEventLoop::quit);
    loop.exec();
}

void CursorWait() {
    ProcessNonInputEvents();
    SetWaitCursor(true);
    ProcessNonInputEvents();
}

void CursorNormal() {
    ProcessNonInputEvents();
    SetWaitCursor(false);
    ProcessNonInputEvents();
}

TWaitCursor::TWaitCursor(bool wait) : before_(waiting) {
    SetWaitCursor(wait);
    ProcessNonInputEvents();
}

TWaitCursor::~TWaitCursor() {
    SetWaitCursor(before_);
}

void CopyFormIcon(const TZNGraphicButton* button, QWidget* form) {
    auto* icon = button ? FindPart<TZNGraphicButton>(form, "FormIcon") : nullptr;
    if (!icon) return;
    icon->SetImage(TZNImageModul::SwitchImageList(form, button->Images()), button->ImageIndex());
    PostMsg<TIconLockedMsg>(form);
}

void PostEditSelection(QWidget* form, QLineEdit* edit) {
    const int length = static_cast<int>(edit->selectedText().size());
    const int start = length > 0 ? edit->selectionStart() : edit->cursorPosition();
    PostMsg<TRestoreSelectionMsg>(form, edit, start, length);
}

void RestoreEditSelection(const TRestoreSelectionMsg& message) {
    auto* edit = qobject_cast<QLineEdit*>(message.Edit);
    if (!edit) return;
    if (message.Length > 0) {
        edit->setSelection(message.Start, message.Length);
    } else {
        edit->setCursorPosition(message.Start);
    }
}

void ShowNochNichtImplementiert(const QString& caption, bool isBeta) {
    const char* first = isBeta ? "Dear Betatester!" : "Please keep patient!";
    const char* second = isBeta ? "This function will be implemented until the first release."
                                : "This function will be implemented soon after the first release.";
    ShowMeldung(nullptr, caption, MLText(first) + '\n' + MLText(second));
}
