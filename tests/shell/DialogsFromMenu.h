// Dialogs as people use them: opened by a menu entry of the main window.
#pragma once

#include "MainWindow.h"
#include "framework/controls/edits/InputControl.h"

class DialogsFromMenu : public MainWindowTest {
protected:
    // Chooses the menu entry and does that in its dialog. The answers are for the boxes that come
    // up meanwhile.
    template <class Form>
    void In(const char* entry, const std::function<void(Form* form)>& use,
            const QStringList& answers = {}) {
        Use<Form>(use);
        for (const QString& answer : answers) AnswerNextBox(answer);
        Choose(entry);
    }
    // Does that in the next dialog, and then cancels it if it is still open.
    template <class Form>
    static void Use(const std::function<void(Form* form)>& use) {
        InNextDialog([use](TZNForm* opened) {
            auto* form = dynamic_cast<Form*>(opened);
            ASSERT_TRUE(form);
            WhenReady(form, [use, form] {
                use(form);
                if (form->ModalResult() == mrNone) form->Close();
            });
        });
    }
    // Posted calls get through while a dialog reads its list; what people do comes afterwards.
    static void WhenReady(QWidget* form, const std::function<void()>& run) {
        if (!QGuiApplication::overrideCursor() && QApplication::activeModalWidget() == form) {
            return run();
        }
        PostCallAfter(form, 5, [=] { WhenReady(form, run); });
    }
    static QString Marked(QWidget* form) {
        for (auto* hint : form->findChildren<QWidget*>("FehlerHintPanel")) {
            if (hint->isVisible()) {
                return dynamic_cast<TZNFehlerHintPanel*>(hint)->LastFehlertext;
            }
        }
        return {};
    }
};
