// Working in a modal dialog once it has filled itself.
#pragma once

#include "framework/controls/edits/InputControl.h"
#include "support/framework/Windows.h"

namespace Dialogs {

// Posted calls get through while a dialog reads its list; what people do comes afterwards.
inline void WhenReady(QWidget* form, const std::function<void()>& run) {
    if (!QGuiApplication::overrideCursor() && QApplication::activeModalWidget() == form) {
        return run();
    }
    PostCallAfter(form, 5, [=] { WhenReady(form, run); });
}

// Does that in the next dialog, and then cancels it if it is still open.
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
