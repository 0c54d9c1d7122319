// The sample report with its exports, an output folder and a web server.
#pragma once

#include "framework/basics/XMLAllg.h"
#include "reports/export/ZNExportDlg.h"
#include "reports/output/WebDispatch.h"
#include "reports/publish/OutputFolder.h"
#include "reports/publish/ZNPublishDlg.h"
#include "reports/upload/ZNWebServerDefDlg.h"
#include "reports/window/SampleReport.h"
#include "support/platform/FtpServer.h"
#include "support/reports/AgreeToReplace.h"

class WebOutputs : public ReportTest {
protected:
    // The four export paths all lie in Out, so a test looks for the written files there.
    WebOutputs() {
        InstallPublishAndExportOutputs();
        Open();
        Report().CSVFilename = Out / "Liste.csv";
        Report().XMLFilename = Out / "Liste.xml";
        Report().HTMLFileName = Out / "Liste.html";
        Report().TXTFilename = Out / "Liste.txt";
        window->DefineCSVExport([] { return "Nr;Süd"; },
                                [](int idNr) { return QString::number(idNr); });
    }
    TZNReportWriter& Report() const { return window->ReportWriter; }

    // Runs `action` in the next dialog, and presses OK.
    template <class Dialog>
    void In(std::function<void(Dialog& dialog)> action = {}) {
        // The handler runs when the next dialog appears, after In has returned, so it needs its
        // own copy of action.
        InNextDialog([action](TZNForm* form) {
            auto* dialog = dynamic_cast<Dialog*>(form);
            // A dialog of another type ends the handler here: it gets neither a picture nor a
            // click, and its title is in the failure message.
            ASSERT_NE(dialog, nullptr) << form->windowTitle().toStdString();
            if (action) action(*dialog);
            Picture(dialog, dialog->objectName());
            // An action may have closed the dialog itself. Its result is set then, and OK must not
            // be pressed any more.
            if (dialog->ModalResult() != mrNone) return;
            AgreeToReplace(*dialog);
            Click(dialog->btn_OK);
        });
    }
    static void Type(QWidget* edit, const QString& text) {
        ClickAt(edit, {5, 5});
        // Selecting and deleting the old content first makes the text replace it, even if the new
        // text is empty.
        Press(edit, "Ctrl+A", "Backspace", text);
    }
    // Presses OK and returns the texts of the error marks.
    static QString Refusal(TBaseDlgForm& dialog) {
        Click(dialog.btn_OK);
        QStringList texts;
        for (QWidget* part : dialog.findChildren<QWidget*>()) {
            auto* hint = dynamic_cast<TZNFehlerHintPanel*>(part);
            // Hidden marks are skipped, so an empty result means that no error is displayed.
            if (hint && hint->isVisible()) texts += hint->LastFehlertext;
        }
        return texts.join(", ");
    }
    QString LastBox() const {
        const QStringList boxes = ShownBoxes();
        // Without a box the index is -1, for which value() returns an empty string.
        return boxes.value(boxes.size() - 1);
    }

    OutputFolder Out;
    TFtpServer Server;
    // Members are initialised in the order of their declaration. Host reads the address of Server,
    // so it must stay below it.
    TWebServer Host{Server.Address(), "/www", "club", "secret"};
};
