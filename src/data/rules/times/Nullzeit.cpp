#include "data/rules/times/Nullzeit.h"

#include "data/race/RaceReader.h"
#include "data/rules/TableChanges.h"
#include "data/rules/XtraLNr.h"
#include "data/rules/times/RaceDay.h"
#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"

#include <QScopeGuard>

namespace {

bool HasTime(const TField& field) {
    return !field.IsNull() && field.AsInteger() < Zeit::Keine;
}

void EditAndShiftTime(TField& field, int shift) {
    if (!HasTime(field)) return;
    if (field.DataSet().State() == dsBrowse) field.DataSet().Edit();
    field.SetValue(field.AsInteger() + shift);
}

void ShiftAllTimes(TTableCursor& table, const char* fieldName, int shift) {
    TField& field = table.FieldByName(fieldName);
    for (table.First(); !table.Eof(); table.Next()) {
        EditAndShiftTime(field, shift);
        table.PostPendingEdit();
    }
}

// Adds `shift` to all times. A time shortly before the former zero time was stored as a time of the
// next day. If such a time is after the new zero time, moves it back by a day.
void ShiftFinishLog(TTableCursor& log, const TRaceDay& race, int shift) {
    TField& zeit = log.FieldByName(FinishLog::Zeit);
    for (log.First(); !log.Eof(); log.Next()) {
        const QDateTime read = log.FieldByName(FinishLog::ChipLesezeit).AsDateTime();
        const bool isDayOff = HasTime(zeit) && zeit.AsInteger() + shift >= Zeit::Tag &&
                              race.IsBeforeNullzeit(zeit.AsInteger() + shift, read);
        EditAndShiftTime(zeit, isDayOff ? shift - Zeit::Tag : shift);
        log.PostPendingEdit();
    }
}

// Returns the current team's legs that start with the handover. Includes a leg with a chasing start
// only if its runner started at the handover.
std::vector<int> ReadHandoverLegsOfTeam(TTableCursor& teams, TTableCursor& kats) {
    std::vector<int> legs;
    const TRaceKat kat = ReadKatOfTeam(teams, kats);
    for (int lNr = 2; kat.AnzL > 0 && lNr <= MaxLegs; ++lNr) {
        const bool isHandover = teams.FieldByName(Teiln::Start(lNr)).Value() ==
                                teams.FieldByName(Teiln::Ziel(lNr - 1)).Value();
        if (!kat.IsRestartLeg(lNr) || isHandover) legs.push_back(lNr);
    }
    return legs;
}

void ShiftTimesOfXtraLaeufer(TTableCursor& runners, int team, const std::vector<int>& handoverLegs,
                             int shift) {
    runners.SetRange({team}, {team});
    for (runners.First(); !runners.Eof(); runners.Next()) {
        const auto [leg, xtraNr] = SplitLNr(runners.FieldByName(TeilnSt::LNr).AsInteger());
        if (xtraNr == 0) continue;
        EditAndShiftTime(runners.FieldByName(TeilnSt::Ziel), shift);
        if (std::ranges::count(handoverLegs, leg) > 0)
            EditAndShiftTime(runners.FieldByName(TeilnSt::Start), shift);
        runners.PostPendingEdit();
    }
}

void StoreSettingsAndShiftedTimes(TQVWKDaten& wk, int shift, int windowCode) {
    TTableCursor settings(wk.CreateWKTable(WKCfg::Table)), teams(wk.CreateWKTable(Teiln::Table)),
        runners(wk.CreateWKTable(TeilnSt::Table)), kats(wk.CreateWKTable(Kat::Table)),
        punches(wk.CreateWKTable(SpPunch::Table)), finishLog(wk.CreateWKTable(FinishLog::Table));
    TTableTransaction transaction({&settings, &teams, &runners, &punches, &finishLog});
    settings.Edit();
    wk.SetWKCfgFields(settings, windowCode, 0);
    settings.Post();
    runners.SetIndexName(TeilnSt::ByStLNr);
    for (teams.First(); !teams.Eof(); teams.Next()) {
        const std::vector<int> handovers = ReadHandoverLegsOfTeam(teams, kats);
        for (int lNr = 1; lNr <= MaxLegs; ++lNr)
            EditAndShiftTime(teams.FieldByName(Teiln::Ziel(lNr)), shift);
        for (const int lNr : handovers)
            EditAndShiftTime(teams.FieldByName(Teiln::Start(lNr)), shift);
        teams.PostPendingEdit();
        ShiftTimesOfXtraLaeufer(runners, teams.FieldByName(Teiln::IdNr).AsInteger(), handovers,
                                shift);
    }
    ShiftAllTimes(punches, SpPunch::WKZeit, shift);
    ShiftFinishLog(finishLog, TRaceDay(wk), shift);
    transaction.Commit();
}

} // namespace

void StoreWKCfgAndShiftTimes(TQVWKDaten& wk, int formerNullzeit, int windowCode) {
    // If the settings were lost, the user enters the same zero time again. So shifts no times.
    const bool wasKnown = wk.Settings().value(WKCfg::WKNzDatum).toDateTime().isValid();
    const int shift = wasKnown ? formerNullzeit - wk.NullZeit : 0;
    if (shift == 0) return wk.WriteWKCfg(windowCode);
    auto undo = qScopeGuard([&] { wk.NullZeit = formerNullzeit; });
    StoreSettingsAndShiftedTimes(wk, shift, windowCode);
    undo.dismiss();
    wk.ReadWKCfg();
}
