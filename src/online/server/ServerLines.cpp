// Writes the log of the online monitor's server.
#include "data/rules/names/StaffelTexte.h"
#include "finish/protocol/RunnerColumns.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/basics/MomentText.h"
#include "online/server/QVSpMonOnlineServer.h"
#include "online/server/SplitLines.h"

static constexpr int MessageLayout = 2;

static bool IsControlOrFinish(const TOnlineStempelRec& punch) {
    return punch.opTyp == OpTyp::Control || punch.opTyp == OpTyp::Finish;
}

QString TQVSpMonOnlineServerForm::RunningTimeText(const TPunchResult& result, int wkZeit) const {
    return ::RunningTimeText(Formats(), result.TeamStart, result.IsRestart, wkZeit);
}

TReportFelder TQVSpMonOnlineServerForm::BuildPunchLine(const TOnlineStempelRec& punch,
                                                       const TPunchResult& result,
                                                       const TQVExportDBs& runner) {
    TReportFelder zeile(ReportWriter, 1);
    WritePunchColumns(zeile, punch);
    WriteRunnerColumns(zeile, runner, Formats(), {.Start = result.TeamStart});
    WriteSenderAndTime(zeile, punch.ClientName);
    zeile.WriteFeld(StempelText(result.WKZeit), Feld::Stempel);
    if (punch.opTyp == OpTyp::Control && punch.CodeNr > 0) {
        zeile.WriteFeld(GetZielstempelText(-1, punch.CodeNr), Feld::Posten);
    }
    const QString running =
        result.IsNotstart ? "***" + MLText("Notstart") : RunningTimeText(result, result.WKZeit);
    zeile.WriteFeld(IsControlOrFinish(punch) ? running : QString(), Feld::Zeit);
    return zeile;
}

// Writes the outcome below the runner's line, or alone if the runner isn't known.
void TQVSpMonOnlineServerForm::WriteOutcome(const TOnlineStempelRec& punch,
                                            const TPunchResult& result) {
    switch (result.Outcome) {
    case TPunchResult::Ignored:
        return;
    case TPunchResult::UnknownChip:
        return ShowMsgLine("Chip nicht gefunden", punch);
    case TPunchResult::UnknownTeam:
        return ShowMsgLine("Laeufer nicht gefunden", punch);
    case TPunchResult::UnknownKat:
        return ShowMsgLine("Kategorie unbekannt", punch);
    case TPunchResult::OtherRace:
        // Writes a line without columns, since this text is too long for the name column.
        return ShowMsgLine(MLText("Stempel von einem anderen Tag zaehlen nicht:") +
                           QString(" %1 (%2), %3 %4")
                               .arg(punch.CodeNr)
                               .arg(MomentText(result.Taken), MLText("Chipnr"))
                               .arg(punch.ChipNr));
    case TPunchResult::BeforeStart:
        return ShowMsgLine("Diese Zielzeit liegt vor dem Start und zaehlt nicht. Ist der Start "
                           "falsch, berichtigen Sie ihn: Sobald danach der Chip gelesen wird, "
                           "zaehlt sie.");
    case TPunchResult::HasPunch:
        return WriteMessage(Indent +
                            MLText("Ein zweiter Stempel an diesem Posten zaehlt nicht. "
                                   "Der erste:") +
                            ' ' + StempelText(result.altZeit));
    case TPunchResult::HasFinish:
        return ShowMsgLine(
            "Der Wettkaempfer hat bereits eine Zielzeit. Diese wird nicht ueberschrieben.");
    case TPunchResult::Stored:
        break;
    }
    if (punch.opTyp == OpTyp::Control && result.IsEarly) {
        ShowMsgLine("Vor dem Start gestempelt, oder die Uhr des Postens geht falsch.");
    }
    if (result.altZeit != Zeit::Keine) WriteReplacedTimeAndBeep(punch, result);
    if (result.NextZiel != Zeit::Keine) {
        ShowMsgLine(MLText("Der naechste Laeufer hatte schon vor seinem Start eine Zielzeit. Sie "
                           "zaehlt nicht:") +
                    ' ' + StempelText(result.NextZiel));
    }
    if (result.Xtra == TXtraStatus::Counts) {
        WriteMessage(Indent +
                     ("+++++ " + MLText("Dieser Xtra-Laeufer wird fuer die Staffel gewertet.")));
    } else if (result.Xtra == TXtraStatus::DoesNotCount) {
        WriteMessage(Indent + ("----- " + MLText("Dieser Xtra-Laeufer wird NICHT fuer die Staffel "
                                                 "gewertet.")));
    }
    if (result.Control == TPunchResult::NoneInKat) {
        ShowMsgLine("Keine Funkposten definiert fuer diese Kategorie");
    } else if (result.Control == TPunchResult::NotDefined) {
        ShowMsgLine("Die Codenr. ist nicht als Funkposten definiert.");
    }
}

void TQVSpMonOnlineServerForm::WriteReplacedTimeAndBeep(const TOnlineStempelRec& punch,
                                                        const TPunchResult& result) {
    WriteFormerSplitAndBeep(ReportWriter, StempelText(result.altZeit),
                            IsControlOrFinish(punch) ? RunningTimeText(result, result.altZeit)
                                                     : QString());
}

void TQVSpMonOnlineServerForm::ShowMsgLine(const QString& message) {
    TReportFelder zeile(ReportWriter, MessageLayout);
    zeile.WriteFeld(ErrorMark + GetTimeText() + ' ' + MLText(message), Feld::Text);
    zeile.WriteList(TReportZeile::KeinSatz);
    ScrollToNewestLine();
}

void TQVSpMonOnlineServerForm::ShowMsgLine(const QString& message, const TOnlineStempelRec& punch) {
    TReportFelder zeile(ReportWriter, 1);
    WritePunchColumns(zeile, punch);
    WriteSenderAndTime(zeile, punch.ClientName);
    WriteIntoEachNameColumn(zeile, ErrorMark + MLText(message));
    zeile.WriteList(TReportZeile::KeinSatz);
    ScrollToNewestLine();
}
