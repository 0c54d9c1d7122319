#include "startlists/lists/QVRptStlClubs.h"

#include <QScopeGuard>

static constexpr int MailCode = 4090202;

TQVRptStlClubsForm::TQVRptStlClubsForm(QWidget* owner)
    : TQVRptStlBaseForm(owner, "QVRptStlClubsForm", "Startliste nach Vereinen", 4090002) {
    AuswahlClubs();
    InitSubIndexes({ByStartNr, ByKat, ByEntry});
    miSendEMails->show();
    miSendEMailsPDF->OnClick = [this] { SendEMailsClick(emPDF, LAstPdfOK); };
    miSendEMailsLabelsPDF->OnClick = [this] { SendEMailsClick(emLabelPDF, LAstLabelPdfOK); };
}

void TQVRptStlClubsForm::WriteRecord(int clubNr, TGridRecord) {
    const auto staffeln = Liste().Staffeln(
        [&](const TStlStaffel& s) { return s.Club->ClubOK && s.ClubNr.toInt() == clubNr; });
    if (!staffeln.empty()) WriteStaffeln(ClubGruppe(*staffeln.front(), staffeln.size()), staffeln);
}

void TQVRptStlClubsForm::SendEMailsClick(TEMailTyp typ, const bool& isWritten) {
    EMailTyp = typ;
    {
        EnableControls(false);
        const auto enable = qScopeGuard([this] { Guarded([this] { EnableControls(true); }); });
        SendEMails();
    }
    if (isWritten) SendMsg(MainForm(), TSendMailsMsg(MailCode, this));
}
