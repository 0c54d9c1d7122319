// Forms: windows with hooks, a result and a well ordered beginning and end.
//
// C++ constructors can't call what a derived class overrides. So a form is made by CreateForm,
// which constructs it and then runs Construct, and ends by FreeForm, which runs Destruct before the
// destructor. Nobody uses new or delete on a form. Handlers let events through, and a form may be
// gone afterwards: hold it by QPointer, or by TFormPtr where it is to end with its scope.
#pragma once

#include "framework/controls/forms/GuardedWidget.h"

#include <QEventLoop>

// What dialogs answer.
enum TModalResult {
    mrNone = 0,
    mrOk = 1,
    mrCancel = 2,
    mrYes = 6,
    mrNo = 7,
    mrAll = 12,
};

enum TCloseAction { caNone, caHide, caFree };

class TZNForm : public TGuarded<QWidget> {
public:
    ~TZNForm() override;

    // The window it was opened from; null without one or when it is gone.
    QWidget* Owner() const { return owner_; }

    // The number that names the window's settings file and help page.
    int HelpContext = 0;

    // Opens the form in front of all others and returns its result when it has closed. Closing it
    // otherwise than by a result is mrCancel, and so is the end of the program or of the form.
    virtual int ShowModal();
    bool IsModalLoop() const { return loop_ != nullptr; }
    // Anything but mrNone closes a modal form when the handler that set it has returned.
    int ModalResult() const { return modalResult_; }
    void SetModalResult(int result);

    // Closes as the window's close button does; false when the form refused. A modal form decides
    // that later, when its handlers have returned.
    bool Close();

    // Keys come here before the control that has the focus sees them; true keeps them from it.
    virtual bool FormKeyDown(QKeyEvent* e) { return false; }
    virtual bool FormKeyUp(QKeyEvent* e) { return false; }

protected:
    explicit TZNForm(QWidget* owner, Qt::WindowFlags flags = Qt::Window);

    // The rest of the construction. Base forms call their hooks here in their order. What it raises
    // reaches the caller of CreateForm, and the form is freed.
    virtual void Construct() {}
    // The first part of the destruction, run once however the form ends.
    virtual void Destruct() {}

    virtual void FormCloseQuery(bool& canClose) {}
    virtual void FormClose(TCloseAction& action) {} // caHide unless it sets another
    virtual void FormActivate() {}
    virtual void FormDeactivate() {}

    // Takes the message that restores an edit's selection; others are for the derived forms.
    void HandleMessage(TZNMessage& message) override;
    bool Event(QEvent* e) override;
    void CloseEvent(QCloseEvent* e) override;

private:
    template <class Form, class... Args>
    friend Form* CreateForm(QWidget* owner, Args&&... args);
    friend void FreeForm(QWidget* form);

    void RunConstruct();
    void RunDestruct() noexcept;
    bool TryClose();

    QPointer<QWidget> owner_;
    QEventLoop* loop_ = nullptr; // while shown modally
    int modalResult_ = mrNone;
    bool destructed_ = false;
};

// Makes a form. It is in the hands of its owner and ends with it at the latest. An owner that is no
// window itself stands for the one it lies in.
template <class Form, class... Args>
Form* CreateForm(QWidget* owner, Args&&... args) {
    auto* form = new Form(owner ? owner->window() : nullptr, std::forward<Args>(args)...);
    static_cast<TZNForm*>(form)->RunConstruct();
    return form;
}

// Hides the window, runs the closing hooks of a form and of the forms it owns, and deletes it when
// its handlers have returned. Takes other windows too; null is no error.
void FreeForm(QWidget* form);

// Frees its window at the end of the scope:
//     TFormPtr dialog(CreateForm<TZNNummernForm>(this, …));
// Empty when the window has gone by itself.
template <class Window>
class TFormPtr {
public:
    TFormPtr() = default;
    explicit TFormPtr(Window* window) : window_(window) {}
    ~TFormPtr() { FreeForm(window_); }
    TFormPtr(TFormPtr&& other) noexcept : window_(std::exchange(other.window_, nullptr)) {}
    TFormPtr& operator=(TFormPtr&& other) noexcept {
        std::swap(window_, other.window_);
        return *this;
    }

    Window* get() const { return window_; }
    Window* operator->() const { return window_; }
    explicit operator bool() const { return !window_.isNull(); }
    void reset() { FreeForm(std::exchange(window_, nullptr)); }

private:
    QPointer<Window> window_;
};

// The program's main window; null until it has named itself.
QWidget* MainForm();
void SetMainForm(QWidget* form);
// The window the user works in, else the main window.
QWidget* ActiveForm();
