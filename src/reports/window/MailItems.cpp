/*
 * Connects the e-mail menu items of a report window to a rebuild, the writing of the files and a
 * message to the main window.
 */
#include "reports/window/MailItems.h"

#include <QScopeGuard>

static void WriteMailFilesIfConfirmed(TBaseReportForm& form, TEMailTyp typ) {
    form.EMailTyp = typ;
    form.EnableControls(false);
    // Enables the controls again even if SendEMails throws. Guarded keeps a second exception from
    // leaving the guard's destructor.
    const auto enable = qScopeGuard([&] { Guarded([&] { form.EnableControls(true); }); });
    form.SendEMails();
}

void DefineEMailMenu(TBaseReportForm& form, int mailCode) {
    // isWritten refers to the form's own flag. The click reads it after writing; a copy would keep
    // its value from the constructor.
    const auto offer = [&](TZNMenuItem* item, TEMailTyp typ, const bool& isWritten) {
        item->OnClick = [&form, &isWritten, typ, mailCode] {
            if (!form.RebuildForOutput()) return;
            WriteMailFilesIfConfirmed(form, typ);
            if (isWritten) SendMsg(MainForm(), TSendMailsMsg(mailCode, &form));
        };
    };
    form.miSendEMails->show();
    offer(form.miSendEMailsPDF, emPDF, form.LastPdfOK);
    offer(form.miSendEMailsLabelsPDF, emLabelPDF, form.LastLabelPdfOK);
}
