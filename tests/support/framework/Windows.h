// Simulates the user of a window: presses keys, clicks, answers message boxes, reads texts.
//
// Keys and clicks are sent like real ones, so a window behind a dialog gets none. Queue each answer
// before the step that opens its box. A box without an answer is closed and fails the test, and so
// does an answer without a box.
#pragma once

#include "framework/controls/forms/Forms.h"
#include "support/framework/Print.h"

#include <QtWidgets>
#include <gtest/gtest.h>

#include <deque>

// Qt's own test library uses these functions too.
Q_GUI_EXPORT void qt_handleKeyEvent(QWindow*, QEvent::Type, int key, Qt::KeyboardModifiers,
                                    const QString& text, bool autoRepeat, ushort count);
Q_GUI_EXPORT void qt_handleMouseEvent(QWindow*, const QPointF& local, const QPointF& global,
                                      Qt::MouseButtons, Qt::MouseButton, QEvent::Type,
                                      Qt::KeyboardModifiers, int timestamp);

// Processes all pending events and deletes closed windows.
inline void Settle() {
    QCoreApplication::processEvents();
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    QCoreApplication::processEvents();
}

// --- Keys ---

namespace WindowsDetail {

inline std::optional<QKeyCombination> KeyNamed(const QString& name) {
    static const QHash<QString, Qt::Key> keys{
        {"Enter", Qt::Key_Return}, {"Esc", Qt::Key_Escape},      {"Tab", Qt::Key_Tab},
        {"Ins", Qt::Key_Insert},   {"Del", Qt::Key_Delete},      {"Backspace", Qt::Key_Backspace},
        {"Up", Qt::Key_Up},        {"Down", Qt::Key_Down},       {"Left", Qt::Key_Left},
        {"Right", Qt::Key_Right},  {"Home", Qt::Key_Home},       {"End", Qt::Key_End},
        {"PgUp", Qt::Key_PageUp},  {"PgDown", Qt::Key_PageDown}, {"Space", Qt::Key_Space},
    };
    static const QRegularExpression function("^F([1-9]|1[0-2])$");
    QStringList parts = name.split('+');
    const QString last = parts.takeLast();
    Qt::KeyboardModifiers modifiers;
    for (const QString& part : parts) {
        if (part == "Ctrl")
            modifiers |= Qt::ControlModifier;
        else if (part == "Shift")
            modifiers |= Qt::ShiftModifier;
        else if (part == "Alt")
            modifiers |= Qt::AltModifier;
        else
            return std::nullopt;
    }
    if (keys.contains(last)) return QKeyCombination(modifiers, keys[last]);
    if (const auto match = function.match(last); match.hasMatch()) {
        return QKeyCombination(modifiers, Qt::Key(Qt::Key_F1 + match.captured(1).toInt() - 1));
    }
    if (modifiers && last.size() == 1) {
        return QKeyCombination(modifiers, Qt::Key(last[0].toUpper().unicode()));
    }
    return std::nullopt;
}

inline void PressOne(const QPointer<QWidget>& window, QKeyCombination key, const QString& text) {
    for (const auto type : {QEvent::KeyPress, QEvent::KeyRelease}) {
        if (!window || !window->windowHandle()) return;
        qt_handleKeyEvent(window->windowHandle(), type, key.key(), key.keyboardModifiers(), text,
                          false, 1);
    }
    Settle();
}

inline QString TextOf(QKeyCombination key) {
    switch (key.key()) {
    case Qt::Key_Return:
        return "\r";
    case Qt::Key_Escape:
        return "\x1B";
    case Qt::Key_Tab:
        return "\t";
    case Qt::Key_Backspace:
        return "\b";
    case Qt::Key_Space:
        return " ";
    default:
        return {};
    }
}

} // namespace WindowsDetail

// Presses keys one after the other: "Ins", "Ctrl+Del", "F5". Types any other text.
template <class... Keys>
void Press(QWidget* control, const Keys&... keys) {
    const QPointer<QWidget> window = control->window();
    window->activateWindow();
    Settle();
    for (const QString& step : QStringList{QString(keys)...}) {
        if (const auto key = WindowsDetail::KeyNamed(step)) {
            WindowsDetail::PressOne(window, *key, WindowsDetail::TextOf(*key));
            continue;
        }
        for (const QChar c : step) {
            const auto shift = c.isUpper() ? Qt::ShiftModifier : Qt::NoModifier;
            WindowsDetail::PressOne(window, QKeyCombination(shift, Qt::Key(c.toUpper().unicode())),
                                    c);
        }
    }
}

// --- Mouse ---

namespace WindowsDetail {
inline int mouseTime = 0; // ms
inline QPointF mousePlace;
} // namespace WindowsDetail

inline void ClickAt(QWidget* control, QPoint place, Qt::MouseButton button = Qt::LeftButton,
                    int times = 1) {
    int& time = WindowsDetail::mouseTime;
    time += 10000; // ms; prevents a double click
    const QPointer<QWidget> window = control->window();
    const QPointF local = control->mapTo(control->window(), place);
    const QPointF global = WindowsDetail::mousePlace = control->mapToGlobal(place);
    const auto send = [&](Qt::MouseButtons down, Qt::MouseButton which, QEvent::Type type) {
        if (!window || !window->windowHandle()) return;
        qt_handleMouseEvent(window->windowHandle(), local, global, down, which, type, {}, ++time);
        QCoreApplication::processEvents();
    };
    send({}, Qt::NoButton, QEvent::MouseMove);
    for (int i = 0; i < times; ++i) {
        send(button, button, QEvent::MouseButtonPress);
        send({}, button, QEvent::MouseButtonRelease);
    }
    Settle();
}

inline void Click(QWidget* control) {
    ASSERT_NE(control, nullptr);
    ASSERT_TRUE(control->isVisible()) << control->objectName().toStdString() << " can't be seen";
    ClickAt(control, control->rect().center());
}

inline void DoubleClick(QWidget* control) {
    ASSERT_NE(control, nullptr);
    ClickAt(control, control->rect().center(), Qt::LeftButton, 2);
}

// Sends the second click of a double click whose first click has opened another window under the
// mouse.
inline void ClickAgain(QWidget* control) {
    const QPointF local = control->mapTo(control->window(), control->rect().center());
    const QPointer<QWindow> window = control->window()->windowHandle();
    for (const auto& [down, type] : {std::pair(Qt::LeftButton, QEvent::MouseButtonPress),
                                     {Qt::NoButton, QEvent::MouseButtonRelease}}) {
        if (!window) return;
        qt_handleMouseEvent(window, local, WindowsDetail::mousePlace, down, Qt::LeftButton, type,
                            {}, ++WindowsDetail::mouseTime);
        QCoreApplication::processEvents();
    }
    Settle();
}

// --- Boxes and dialogs ---

namespace WindowsDetail {

using Action = std::function<void(TZNForm*)>;

class Modals : public QObject, public testing::EmptyTestEventListener {
public:
    std::deque<Action> Waiting;
    QStringList Shown;
    bool IsPatient = false; // the test itself checks that its dialogs close
    bool IsBlind = false;   // keeps typing when a box opens
    Action Unexpected;      // answers unexpected boxes, which then don't fail the test

    static Modals& Instance() {
        static auto* modals = new Modals; // never deleted, since the test framework owns it
        return *modals;
    }

private:
    void OnTestStart(const testing::TestInfo&) override {
        qApp->removeEventFilter(this);
        qApp->installEventFilter(this);
        Waiting.clear();
        Shown.clear();
        IsPatient = IsBlind = false;
        Unexpected = {};
    }
    void OnTestEnd(const testing::TestInfo&) override {
        EXPECT_TRUE(Waiting.empty()) << Waiting.size() << " boxes or dialogs didn't come";
    }
    bool eventFilter(QObject* watched, QEvent* e) override {
        if (e->type() != QEvent::Show) return false;
        auto* form = dynamic_cast<TZNForm*>(watched);
        if (!form || !form->IsModalLoop()) return false;
        PostCall(form, [this, form] { Answer(form); });
        return false;
    }
    void Answer(TZNForm* form) {
        if (!form->IsModalLoop()) return; // already closed
        auto* text = form->findChild<QLabel*>("lblText");
        const QString shown = text ? text->text() : form->windowTitle();
        Shown += shown;
        if (text && !IsBlind) ClickAt(text, {}); // a user looks at a box before answering
        if (Waiting.empty() && Unexpected) return Unexpected(form);
        if (Waiting.empty()) {
            ADD_FAILURE() << "nobody waits for: " << shown.toStdString();
            form->SetModalResult(mrCancel);
            return;
        }
        const Action action = Waiting.front();
        Waiting.pop_front();
        PostCallAfter(form, 30000, [this, form, shown] {
            if (!form->IsModalLoop() || IsPatient) return;
            ADD_FAILURE() << "still open: " << shown.toStdString();
            form->SetModalResult(mrCancel);
        });
        action(form);
    }
};

// Suppresses Qt's warnings that it can't raise or limit windows without a display.
inline void WithoutRaise(QtMsgType type, const QMessageLogContext& context, const QString& text) {
    if (text.startsWith("This plugin does not support")) return;
    fprintf(stderr, "%s\n", qPrintable(qFormatLogMessage(type, context, text)));
}

inline const bool installed = [] {
    qInstallMessageHandler(WithoutRaise);
    testing::UnitTest::GetInstance()->listeners().Append(&Modals::Instance());
    return true;
}();

} // namespace WindowsDetail

// Runs the action in the next modal dialog. The action must close the dialog.
inline void InNextDialog(std::function<void(TZNForm* dialog)> action) {
    WindowsDetail::Modals::Instance().Waiting.push_back(std::move(action));
}

// Answers the next message box with a button's caption, a key ("Enter", "Esc") or the window's
// close button ("Close").
inline void AnswerNextBox(const QString& answer) {
    InNextDialog([answer](TZNForm* box) {
        if (answer == "Close") {
            box->Close();
        } else if (WindowsDetail::KeyNamed(answer)) {
            Press(box, answer);
            // If the first Enter only ended an input, presses it again.
            if (answer == "Enter" && box->ModalResult() == mrNone) Press(box, answer);
        } else {
            for (auto* button : box->findChildren<QAbstractButton*>()) {
                if (button->isVisible() && button->text() == answer) return Click(button);
            }
        }
    });
}

// Returns the texts of boxes and titles of dialogs since the last call or the test's start.
inline QStringList ShownBoxes() {
    return std::exchange(WindowsDetail::Modals::Instance().Shown, {});
}

// --- Looking ---

// Saves the picture in the folder QV_PICTURES, if that is set.
inline void Picture(const QImage& picture, const QString& name) {
    const QString folder = qEnvironmentVariable("QV_PICTURES");
    if (folder.isEmpty()) return;
    QDir().mkpath(folder);
    picture.save(folder + '/' + name + ".png");
}

// Saves a picture of the control.
inline void Picture(QWidget* control, const QString& name) {
    Picture(control->grab().toImage(), name);
}
