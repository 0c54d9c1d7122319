#include "entries/import/ResultImport.h"

#include "data/race/RaceLegs.h"
#include "data/race/RaceReader.h"
#include "data/rules/Strecken.h"
#include "data/rules/TableChanges.h"
#include "data/rules/XtraWertung.h"
#include "data/schema/FieldNames.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/tabledb/DBFieldTexts.h"

std::optional<int> ParseZeit(const QString& text, TWKZeitFormat format) {
    TWKZeit zeit;
    zeit.Init(Zeit::Keine, format);
    return zeit.StrToZeit(text) ? std::optional(zeit.Wert) : std::nullopt;
}

bool IsSameZeit(const QString& text, TWKZeitFormat format, int wert) {
    TWKZeit zeit;
    zeit.Init(wert, format);
    zeit.RoundTime();
    return ParseZeit(text, format) == zeit.Wert;
}

// --- The legs of a class ---

void TKatLegs::CollectFromTeam(const TImportLine& line, TWKZeitFormat format) {
    std::array<std::optional<int>, MaxLegs + 1> ziele; // by leg
    for (const TRunnerFields& runner : RunnersOf(line, TeamFeld::FirstRunnerCSV)) {
        if (!IsInRange(runner.Leg, 1, MaxLegs)) continue;
        TLeg& leg = legs_[runner.Leg - 1];
        if (runner.XtraNr > 0) {
            leg.HasXtras = true;
            continue;
        }
        ziele[runner.Leg] = ParseZeit(runner.Ziel, format);
        const std::optional<int> start = ParseZeit(runner.Start, format);
        if (!start || start == Zeit::Keine) continue;
        leg.LastStart = std::max(leg.LastStart, start);
        const std::optional<int> handover = ziele[runner.Leg - 1];
        if (handover > start && handover != Zeit::Keine) {
            leg.BeforeHandover = std::max(leg.BeforeHandover, start);
        }
    }
}

// Stores which legs have extra runners or a mass restart. If the last runner of a leg started
// before the handover to him, the leg had a mass restart at the time of his start.
void TKatLegs::WriteTo(TDataSet& katDB) const {
    for (int lNr = 1; lNr <= katDB.FieldByName(Kat::AnzL).AsInteger(); ++lNr) {
        const TLeg& leg = legs_[lNr - 1];
        katDB.FieldByName(Kat::Xtra(lNr)).SetValue(leg.HasXtras);
        if (leg.BeforeHandover && leg.BeforeHandover == leg.LastStart) {
            katDB.FieldByName(Kat::NotStartZ1(lNr)).SetValue(*leg.LastStart);
        }
    }
}

// --- Results ---

// If the imported start equals the mass restart, replaces the start by:
// - Zeit::Keine if the start can be computed
// - otherwise the handover if it was after the mass restart
// - otherwise Zeit::Notstart
static void ReplaceStartIfEqualToNotstart(int lNr, TDataSet& katDB, TDataSet& teilnDB) {
    TField& start = teilnDB.FieldByName(Teiln::Start(lNr));
    const QVariant notstart = katDB.FieldByName(Kat::NotStartZ1(lNr)).Value();
    if (start.Value() != notstart) return;
    start.SetValue(Zeit::Keine);
    const TRaceLegs legs = ReadLegsOfTeam(teilnDB, katDB);
    if (legs[lNr].Start < Zeit::Keine) return;
    const int handover = legs[lNr - 1].Ziel;
    const bool isLater = handover >= notstart.toInt() && handover != Zeit::Keine;
    start.SetValue(isLater ? handover : Zeit::Notstart);
}

// Returns whether `start` is the handover by an extra runner of the previous leg whose result
// doesn't count.
static bool IsHandoverFromXtra(int lNr, std::optional<int> start, TDataSet& katDB,
                               const TDataSet& teilnDB, const TKarteiTable& teilnStDB) {
    if (!katDB.FieldByName(Kat::Xtra(lNr - 1)).AsBoolean()) return false;
    if (!start || teilnDB.FieldByName(Teiln::Ziel(lNr - 1)).AsInteger() == start) return false;
    TTableCursor runners(teilnStDB);
    const QVariant team = teilnDB.FieldByName(Teiln::IdNr).Value();
    const auto locate = [&](int xtraLNr) {
        return runners.Locate(Keys(TeilnSt::StIdNr, TeilnSt::LNr), QVariantList{team, xtraLNr});
    };
    for (int xtraLNr = XtraLNr(lNr - 1, 1); locate(xtraLNr); ++xtraLNr) {
        if (runners.FieldByName(TeilnSt::Ziel).AsInteger() == start) return true;
    }
    return false;
}

// Without a finish, the result code "0" only means that there is no result yet.
static bool HasMeaningfulNCKen(const TRunnerFields& runner) {
    return runner.NCKen.toInt() != 0 || (!runner.NCKen.isEmpty() && !runner.Ziel.isEmpty());
}

void WriteImportedResult(const TRunnerFields& runner, TWKZeitFormat format, TDataSet& katDB,
                         TKarteiTable& teilnDB, TKarteiTable& teilnStDB, TKarteiTable& chipDB) {
    const bool hasNCKen = HasMeaningfulNCKen(runner);
    const bool hasXtras = katDB.FieldByName(Kat::Xtra(runner.Leg)).AsBoolean();
    const TRaceZeit stored = ReadLauf(teilnStDB, teilnDB, katDB).Ziel;
    const int ncKen = runner.NCKen.toInt();
    const bool hasStarted = ncKen == Wertung::OK && stored.NCKen == Wertung::NichtAngetreten;
    if (hasNCKen && ncKen != stored.NCKen && ncKen != Wertung::NichtAngetreten && !hasStarted) {
        StoreInBothRecords(teilnStDB, TeilnSt::Gesagt,
                           QString::number(ncKen)); // takes precedence over the card's result
    }
    if (hasXtras) {
        TLegResult result;
        if (!runner.Ziel.isEmpty() && !IsSameZeit(runner.Ziel, format, stored.Wert)) {
            result.Ziel = ParseZeit(runner.Ziel, format);
        }
        if (hasNCKen) result.NCKen = ncKen;
        StoreResultAndPromoteBest(teilnDB, teilnStDB, chipDB, katDB, result);
    }

    const bool isXtra = runner.XtraNr > 0;
    TDataSet& table = isXtra ? teilnStDB : teilnDB;
    const auto setZeit = [&](const QString& field, const QString& text) {
        if (text.isEmpty() || IsSameZeit(text, format, table.FieldByName(field).AsInteger())) {
            return;
        }
        SetZeitFeldFromStr(table, field, text, TWKZeit().Init(Zeit::Keine, format));
    };
    table.Edit();
    if (!hasXtras) {
        setZeit(Teiln::Ziel(runner.Leg), runner.Ziel);
        if (hasNCKen) SetResultAndUpdateLaterLegs(table, katDB, runner.Leg, {.NCKen = ncKen});
    }
    if (isXtra) {
        setZeit(TeilnSt::Start, runner.Start);
        setZeit(TeilnSt::Zeit, runner.Zeit);
    } else if (runner.Leg > 1 && !runner.Start.isEmpty() && // the first leg starts with its class
               !IsHandoverFromXtra(runner.Leg, ParseZeit(runner.Start, format), katDB, teilnDB,
                                   teilnStDB)) {
        setZeit(Teiln::Start(runner.Leg), runner.Start);
        ReplaceStartIfEqualToNotstart(runner.Leg, katDB, teilnDB);
    }
    table.Post();
}
