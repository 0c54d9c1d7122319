#include "finish/readout/CardLines.h"

#include "data/race/RaceReader.h"
#include "data/rules/XtraLNr.h"
#include "data/rules/names/StaffelTexte.h"
#include "data/rules/times/LegResult.h"
#include "data/rules/times/RaceDay.h"
#include "data/schema/FieldNames.h"
#include "finish/cards/MeasuredTime.h"
#include "finish/evaluation/OLChipInsCode.h"
#include "finish/protocol/HandoverWarning.h"
#include "framework/basics/DatasetTexts.h"
#include "framework/basics/ZNML.h"
#include "reports/window/ReportFelder.h"

TQVExportDBs ExportDBsOf(TCardTables& db) {
    return {db.Teiln, db.TeilnSt, db.Club, db.Kat, &db.BahnTeil};
}

void WriteChipColumns(ILabelFields& zeile, int chipNr, const QDateTime& leseZeit,
                      const QString& text) {
    zeile.WriteFeld(leseZeit.time().toString("HH:mm:ss"), Feld::Lesezeit);
    zeile.WriteFeld(QString::number(chipNr), Feld::ChipNr);
    zeile.WriteFeld(text, Feld::Text);
}

void WriteChipLine(TZNReportWriter& report, int chipNr, const QDateTime& leseZeit,
                   const QString& text) {
    TReportFelder zeile(report, 1);
    WriteChipColumns(zeile, chipNr, leseZeit, text);
    zeile.WriteList(TReportZeile::KeinSatz);
}

// If the finish log has no time of this race, times are typed from paper later, and missing ones
// aren't reported.
static bool FinishLogHasTimes(const TCardTables& db) {
    const TRaceDay race(db.WK);
    TTableCursor log(db.WK.CreateWKTable(FinishLog::Table));
    return std::ranges::any_of(TLogRow::ReadAll(log), [&](const TLogRow& row) {
        return row.HasZeit() && race.IsOfRace(row.Lesezeit);
    });
}

// Returns false if the finish time is that of the card's finish punch.
static bool IsZielFarFromLastPosten(const TStoredCard& card, TCardTables& db, int ziel) {
    const int punched = CutZeit(card.ZielStempel, db.WK.ChipOptions.WKCalcZeitFormat);
    if (ziel >= Zeit::Keine || ziel == punched) return false;
    const std::optional<TChipSatz> read = db.LocateAndLoadCard(card.IdNr);
    return read && !read->Stempel.empty() &&
           IsZielFarFromLastPosten(ziel, read->Stempel.back().CodeZeit);
}

TTimeWarnings TimeWarnings(const TStoredCard& card, TCardTables& db, const TRunnerTimes& times) {
    if (card.IsReserve || card.IsOutdated || card.IsTrialReading) return {};
    TTimeWarnings doubts;
    const int lNr = db.TeilnSt.FieldByName(TeilnSt::LNr).AsInteger();
    const TRaceLegs legs = ReadLegsOfTeam(db.Teiln, db.Kat);
    const QString handover = StartAtHandoverWarning(legs, lNr, times.Ziel);
    if (!handover.isEmpty()) {
        const bool isUncalculated = legs[SplitLNr(lNr).Leg].IsRestartUncalculated;
        doubts = {{handover},
                  MLText(isUncalculated ? "Neustart nicht berechnet" : "Vorlaeufer pruefen!")};
    }
    if (card.HasOldZiel) {
        doubts.Lines += MLText("Er war noch einmal draussen: die Zielzeit ist von vorher.");
        doubts.Short = MLText("Zielzeit pruefen!");
    }
    if (card.NCKen != Wertung::OK) return doubts;
    if (doubts.Lines.isEmpty() && IsZielFarFromLastPosten(card, db, times.Ziel)) {
        return {{MLText(FarFromLastPostenText)}, MLText("Zielzeit pruefen!")};
    }
    const bool countsByPunch = UsesZielStempel(db.WK.ChipOptions);
    const bool isTyped = countsByPunch && card.ZielStempel < Zeit::Keine &&
                         std::abs(times.Ziel - card.ZielStempel) > Zeit::Minute;
    if (isTyped && doubts.Lines.isEmpty()) {
        return {{MLText("Zielzeit und Zielstempel liegen mehr als eine Minute auseinander.")},
                MLText("Zielzeit pruefen!")};
    }
    if (countsByPunch) return doubts;
    // Reports a missing or guessed finish time, since the runner still knows with whom he came in.
    const bool isByRadio = db.WK.ChipOptions.PunchZielzeit;
    if (times.Ziel >= Zeit::Keine && (isByRadio || FinishLogHasTimes(db))) {
        if (!isByRadio) {
            doubts.Lines +=
                {MLText("Noch keine Zielzeit: fragen Sie ihn, hinter wem er ins Ziel kam."),
                 MLText("Steht seine Zeit in der Zeitnahme, tippen Sie dort seine Startnummer, "
                        "auch ueber eine andere; sonst unten Strecke, Nummer und Zeit.")};
        }
        doubts.Short = MLText("Zielzeit fehlt!");
    } else if (const auto row = FindMeasuredTime(db, times.Ziel);
               row && row->AssignedBy() == TAssignedBy::Guess) {
        doubts.Lines += MLText("Zielzeit nur vermutet: fragen Sie ihn, mit wem er ins Ziel kam.");
        if (doubts.Short.isEmpty()) doubts.Short = MLText("Zielzeit pruefen!");
    }
    return doubts;
}

QString RunnerText(TCardTables& db, const TListFormats& formats) {
    return QString("%1-%2   %3   %4")
        .arg(db.Teiln.FieldByName(Teiln::StartNr).AsString(),
             LegText(db.TeilnSt.FieldByName(TeilnSt::LNr).AsInteger()),
             GetNameStr(db.TeilnSt, formats.NameLayout), GetTeamBezText(db.Teiln, db.Club));
}

// Describes the runner `otherIdNr`. Afterwards the card's runner is the current record again.
static QString RunnerTextOf(int otherIdNr, const TStoredCard& card, TCardTables& db,
                            const TListFormats& formats) {
    if (otherIdNr < 0 || !db.Locate(otherIdNr)) return {};
    const QString text = RunnerText(db, formats);
    db.LocateOrThrow(card.IdNr);
    return text;
}

QString OtherRunnerText(const TStoredCard& card, TCardTables& db, const TListFormats& formats) {
    return RunnerTextOf(card.OtherRunnerIdNr, card, db, formats);
}

TRunnerTimes WriteCardLines(TZNReportWriter& report, const TStoredCard& card, TCardTables& db,
                            const TListFormats& formats) {
    db.LocateOrThrow(card.IdNr);
    TReportFelder zeile(report, 1);
    const TRunnerTimes times =
        WriteRunnerColumns(zeile, ExportDBsOf(db), formats,
                           {card.IsReserve ? TLegColumn::PlainNoReserve : TLegColumn::Starred});
    if (card.IsReserve) zeile.WriteFeld({}, Feld::StartNr);
    WriteChipColumns(zeile, card.ChipNr, card.LeseZeit, MLText(card.Text()));
    zeile.WriteList(card.IdNr);
    for (const QString& remark : card.Remarks()) report.WriteLog(remark);
    TTeilnStempelList credited = card.Missing;
    std::erase_if(credited, [codes = CreditedCodes()](const TTeilnStempel& control) {
        return !codes.contains(QString::number(control.CodeNr));
    });
    if (!card.IsTrialReading && !credited.empty()) {
        report.WriteLog("     ----- " +
                        MLText("Anderen anerkannt, wiederholen Sie \"Posten werten\":") + ' ' +
                        PostenText(credited));
    }
    if (const QString other = OtherRunnerText(card, db, formats); !other.isEmpty()) {
        report.WriteLog("     ----- " + MLText("Einen anderen Lauf mit diesem Chip hat:") + ' ' +
                        other);
    }
    if (const QString logged = RunnerTextOf(card.LoggedRunnerIdNr, card, db, formats);
        !logged.isEmpty()) {
        report.WriteLog("     ----- " + MLText("Die Log-Datei nennt einen anderen Laeufer:") + ' ' +
                        logged);
    }
    return times;
}
