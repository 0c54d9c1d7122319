/*
 * Collects punches from a TCP listener and passes them in batches to the base, which stores and
 * sends them. The listener's handler settles the day and appends each punch to waiting_.
 * ProcessPunches() then sets the types and empties waiting_ only after the base has stored the
 * whole batch.
 */
#include "online/client/QVSpMonOnlineClientTCP.h"

#include "data/race/OpTyp.h"

namespace {

constexpr TListenerGroup::TKind Receiver{
    .Section = "TCPClient",
    .DefaultPort = 8000,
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
    gb_RecMode = new TRecModeGroup(FormSettings);
    gb_Settings->Items->addWidget(gb_RecMode);

    AddListenerGroup(Receiver);
    gb_Listener->Listener.OnPunch = [this](TOnlineStempelRec punch) {
        // Tested before the punch is added, so only the first punch of a batch posts the call. If
        // storing has failed, waiting_ isn't empty and the base's repeated call handles the new
        // punches too.
        if (waiting_.empty()) PostCall(this, [this] { ProcessPunches(); });
        // Treats day 0 as unknown: it means Sunday, or that the sender has no days.
        if (punch.CodeTag == 0) punch.CodeTag = -1;
        CorrectPunchDay(punch);
        waiting_.push_back(punch);
    };
    gb_Listener->Listener.UnstoredCount = [this] { return waiting_.size(); };
}

void TQVSpMonOnlineClientTCPForm::InitClient() {
    gb_Listener->Start();
}

int TQVSpMonOnlineClientTCPForm::GetReceivedOpTyp(int codeNr) {
    // The user's choice comes first, even for ZielCodeNr.
    if (const std::optional<int> fixed = gb_RecMode->OpTypFixedByUser(codeNr)) return *fixed;
    return codeNr == ZielCodeNr ? OpTyp::Finish : DefinedOpTypOrControl(codeNr);
}

void TQVSpMonOnlineClientTCPForm::ProcessPunches() {
    if (DoNotReceive) return;
    // Set anew at each attempt, so a repeated one uses the present settings.
    for (TOnlineStempelRec& punch : waiting_) punch.opTyp = GetReceivedOpTyp(punch.CodeNr);
    if (StorePunchesForSending(waiting_)) waiting_.clear();
}
