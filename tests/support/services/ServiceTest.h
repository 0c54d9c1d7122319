// A competition, a main window and a server that answers the program's web requests.
//
//     Download<TOLEventorDownloadKatForm, TQVRptEventorDownloadKatForm>(83020001);
//     EXPECT_THAT(Protokoll(), Contains("Kategorien|2|0|0"));
#pragma once

#include "support/framework/Dialogs.h"
#include "support/imports/ImportRun.h"
#include "support/services/Replies.h"
#include "support/services/ServiceServer.h"

class ServiceTest : public ImportTest {
protected:
    using TUse = std::function<void(TZNForm* dialog)>;

    // Requests may take long on a busy machine.
    ServiceTest() { WindowsDetail::Modals::Instance().IsPatient = true; }

    // Opens the dialog, runs `use` in it, and cancels it if it is still open. Queue answers to
    // boxes within `use`. Returns the dialog's result.
    template <class Form, class... Args>
    int InDialog(const std::function<void(Form* dialog)>& use, const Args&... args) {
        Dialogs::Use<Form>(use);
        return TFormPtr(CreateForm<Form>(&Main, args...))->ShowModal();
    }

    // Chooses options in the dialog and runs the download. Returns false if the dialog stays open.
    template <class Dialog, class RunForm>
    bool Download(int code, const TUse& choose = {}) {
        FreeForm(window);
        Settle();
        const auto use = [&](Dialog* dialog) {
            if (choose) choose(dialog);
            Click(dialog->btn_OK);
        };
        if (InDialog<Dialog>(use, IniName(code)) != mrOk) return false;
        TImportHandler settings(IniName(code));
        settings.ReadFromIni();
        Run<RunForm>(settings);
        return true;
    }

    static QString TextOf(QWidget* form, const char* edit) {
        return FindPart<QLineEdit>(form, edit)->text();
    }
    // Replaces the text of the edit.
    static void TypeInto(QWidget* form, const char* edit, const QString& text) {
        Click(FindPart(form, edit));
        Press(form, "Ctrl+A", "Del", text);
    }

    TServiceServer Server;
};
