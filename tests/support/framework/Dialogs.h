// Runs steps in a modal dialog once it has loaded its data.
#pragma once

#include "framework/controls/edits/InputControl.h"
#include "support/framework/Windows.h"

namespace Dialogs {

// Runs the steps once the dialog is active and no longer shows the wait cursor.
inline void WhenReady(QWidget* form, const std::function<void()>& run) {
    if (!QGuiApplication::overrideCursor() && QApplication::activeModalWidget() == form) {
        return run();
    }
    PostCallAfter(form, 5, [=] { WhenReady(form, run); });
}

// Runs `use` in the next dialog, then cancels the dialog if it is still open.
template <class Form>
void Use(const std::function<void(Form* form)>& use) {
    InNextDialog([use](TZNForm* opened) {
        auto* form = dynamic_cast<Form*>(opened);
        ASSERT_TRUE(form);
        WhenReady(form, [use, form] {
            use(form);
            if (form->ModalResult() == mrNone) form->Close();
        });
    });
}

inline QString Marked(QWidget* form) {
    for (auto* hint : form->findChildren<QWidget*>("FehlerHintPanel")) {
        if (hint->isVisible()) {
            return dynamic_cast<TZNFehlerHintPanel*>(hint)->LastFehlertext;
        }
    }
    return {};
}

} // namespace Dialogs
