#include "data/rules/times/Nullzeit.h"

#include "data/race/RaceReader.h"
#include "data/rules/TableChanges.h"
#include "data/rules/XtraLNr.h"
#include "data/rules/times/RaceDay.h"
#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"

#include <QScopeGuard>

namespace {

bool IsTime(const TField& field) {
    return !field.IsNull() && field.AsInteger() < Zeit::Keine;
}

void ShiftTime(TField& field, int by) {
    if (!IsTime(field)) return;
    if (field.DataSet().State() == dsBrowse) field.DataSet().Edit();
    field.SetValue(field.AsInteger() + by);
}

void ShiftAllTimes(TTableCursor& table, const char* fieldName, int by) {
    TField& field = table.FieldByName(fieldName);
    for (table.First(); !table.Eof(); table.Next()) {
        ShiftTime(field, by);
        table.CheckBrowseMode();
    }
}

// What came before the former zero time, and was put behind midnight, may be of the race now.
void ShiftFinishLog(TTableCursor& log, const TRaceDay& race, int by) {
    TField& zeit = log.FieldByName(FinishLog::Zeit);
    for (log.First(); !log.Eof(); log.Next()) {
        const QDateTime read = log.FieldByName(FinishLog::ChipLesezeit).AsDateTime();
        const bool isDayOff = IsTime(zeit) && zeit.AsInteger() + by >= Zeit::Tag &&
                              race.IsBeforeNullzeit(zeit.AsInteger() + by, read);
        ShiftTime(zeit, isDayOff ? by - Zeit::Tag : by);
        log.CheckBrowseMode();
    }
}

// Legs whose starts are handovers. A restart was calculated from a planned time, but whoever had
// run before it keeps his handover.
std::vector<int> HandoverLegs(TTableCursor& teams, TTableCursor& kats) {
    std::vector<int> legs;
    const TRaceKat kat = ReadKatOfTeam(teams, kats);
    for (int lNr = 2; kat.AnzL > 0 && lNr <= MaxLegs; ++lNr) {
        const bool isHandover = teams.FieldByName(Teiln::Start(lNr)).Value() ==
                                teams.FieldByName(Teiln::Ziel(lNr - 1)).Value();
        if (!kat.IsRestartLeg(lNr) || isHandover) legs.push_back(lNr);
    }
    return legs;
}

// Extra runners have their own finish, and the start of the leg.
void ShiftXtraLaeufer(TTableCursor& runners, int team, const std::vector<int>& handovers, int by) {
    runners.SetRange({team}, {team});
    for (runners.First(); !runners.Eof(); runners.Next()) {
        const auto [leg, xtraNr] = SplitLNr(runners.FieldByName(TeilnSt::LNr).AsInteger());
        if (xtraNr == 0) continue;
        ShiftTime(runners.FieldByName(TeilnSt::Ziel), by);
        if (std::ranges::count(handovers, leg) > 0)
            ShiftTime(runners.FieldByName(TeilnSt::Start), by);
        runners.CheckBrowseMode();
    }
}

void StoreSettingsAndShiftedTimes(TQVWKDaten& wk, int by, int context) {
    TTableCursor settings(wk.CreateWKTable(WKCfg::Table)), teams(wk.CreateWKTable(Teiln::Table)),
        runners(wk.CreateWKTable(TeilnSt::Table)), kats(wk.CreateWKTable(Kat::Table)),
        punches(wk.CreateWKTable(SpPunch::Table)), finishLog(wk.CreateWKTable(FinishLog::Table));
    TTableTransaction transaction({&settings, &teams, &runners, &punches, &finishLog});
    settings.Edit();
    wk.SetWKCfgFields(settings, context, 0);
    settings.Post();
    runners.SetIndexName(TeilnSt::ByStLNr);
    for (teams.First(); !teams.Eof(); teams.Next()) {
        const std::vector<int> handovers = HandoverLegs(teams, kats);
        for (int lNr = 1; lNr <= MaxLegs; ++lNr) ShiftTime(teams.FieldByName(Teiln::Ziel(lNr)), by);
        for (const int lNr : handovers) ShiftTime(teams.FieldByName(Teiln::Start(lNr)), by);
        teams.CheckBrowseMode();
        ShiftXtraLaeufer(runners, teams.FieldByName(Teiln::IdNr).AsInteger(), handovers, by);
    }
    ShiftAllTimes(punches, SpPunch::WKZeit, by);
    ShiftFinishLog(finishLog, TRaceDay(wk), by);
    transaction.Commit();
}

} // namespace

void StoreNullzeitAndShiftTimes(TQVWKDaten& wk, int formerNullzeit, int context) {
    // Without a date its former settings are lost, and the times count from that of the race.
    const bool wasKnown = wk.Settings().value(WKCfg::WKNzDatum).toDateTime().isValid();
    const int by = wasKnown ? formerNullzeit - wk.NullZeit : 0;
    if (by == 0) return wk.WriteWKCfg(context);
    auto undo = qScopeGuard([&] { wk.NullZeit = formerNullzeit; });
    StoreSettingsAndShiftedTimes(wk, by, context);
    undo.dismiss();
    wk.ReadWKCfg();
}
