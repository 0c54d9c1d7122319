#include "online/client/QVSpMonOnlineClientTCP.h"

namespace {

constexpr int LastSpecialCode = 30; // higher ones are always controls

constexpr TListenerGroup::TKind Receiver{
    .Section = "TCPClient",
    .UsualPort = 8000,
    .IsEnciphered = false,
    .Caption = "TCP-Empfaenger",
    .StartHint = "TCP-Empfaenger manuell starten",
    .StopHint = "TCP-Empfaenger anhalten",
    .Started = "TCP-Empfaenger gestartet",
    .Stopped = "TCP-Empfaenger angehalten",
    .NotStarted = "TCP-Empfaenger konnte nicht gestartet werden.",
};

} // namespace

TQVSpMonOnlineClientTCPForm::TQVSpMonOnlineClientTCPForm(QWidget* owner)
    : TOLSpMonOnlineClientBaseForm(
          owner, "QVSpMonOnlineClientTCPForm",
          {.Title = "Online-Monitor Client TCP", .ReportId = 6140001, .Help = 6140}) {
    gb_Settings->SetCaption("Aufzeichnung");
    TZNGroupbox* const group = AddGroup(gb_Settings, "gb_RecMode", "Codenummern unter 31");
    fld_RecModeFunkposten =
        AddRadioButton(group, "fld_RecModeFunkposten", "Als Funkposten definiert");
    fld_RecModeFunkposten->setToolTip("Die Spezial-Posten sind als Funkposten definiert");
    fld_RecModeFixed = AddRadioButton(group, "fld_RecModeFixed", "Feste Zuordnung als");
    fld_RecModeFixed->setToolTip("Die Spezial-Posten werden genau dieser Funktion zugeordnet");
    fld_RecModeOpTyp = AddControl<TZNCombobox>(group, "fld_RecModeOpTyp");
    for (const int opTyp :
         {OpTyp::Control, OpTyp::Start, OpTyp::Clear, OpTyp::Check, OpTyp::Finish}) {
        fld_RecModeOpTyp->addItem(GetOpTypName(opTyp), opTyp);
    }
    fld_RecModeOpTyp->setCurrentIndex(fld_RecModeOpTyp->findData(OpTyp::Finish));
    // The file has 1 for the radio controls.
    FormSettings.Bind(TRadioButtons{fld_RecModeFixed, fld_RecModeFunkposten}, "UseRadio", 1,
                      "ReceiveMode");

    AddListener(Receiver);
    gb_Listener->Listener.OnPunch = [this](const TOnlineStempelRec& punch) {
        if (waiting_.empty()) PostCall(this, [this] { ProcessPunches(); });
        waiting_.push_back(punch);
    };
}

void TQVSpMonOnlineClientTCPForm::InitClient() {
    gb_Listener->Start();
}

int TQVSpMonOnlineClientTCPForm::GetReceivedOpTyp(int codeNr) {
    if (fld_RecModeFixed->isChecked()) {
        return codeNr > LastSpecialCode ? OpTyp::Control : fld_RecModeOpTyp->currentData().toInt();
    }
    return codeNr == FinishLogCode ? OpTyp::Finish : DefinedOpTyp(codeNr);
}

void TQVSpMonOnlineClientTCPForm::ProcessPunches() {
    if (DoNotReceive) return;
    for (TOnlineStempelRec& punch : waiting_) punch.opTyp = GetReceivedOpTyp(punch.CodeNr);
    if (StorePunches(waiting_)) waiting_.clear();
}
