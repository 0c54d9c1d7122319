#include "entries/rules/XtraLaeufer.h"

#include "data/competition/ExtraFelder.h"
#include "data/rules/Strecken.h"
#include "data/rules/courses/StaffelKombis.h"
#include "data/rules/times/LegResult.h"
#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"
#include "entries/rules/MldChecks.h"
#include "framework/basics/WKZeit.h"
#include "framework/basics/ZNML.h"
#include "tables/dataset/DatasetGuards.h"
#include "tables/dataset/FilterText.h"
#include "tables/dataset/RecordReader.h"

#include <map>
#include <set>

namespace {

int LNrOf(const TDataSet& teilnStDB) {
    return teilnStDB.FieldByName(TeilnSt::LNr).AsInteger();
}

bool HasChipRecord(const TKarteiTable& chipDB, int runner) {
    return TTableCursor(chipDB).Locate(Chip::IdNr, runner);
}

// Exchanges the read cards of two runners. Then checks the team's cards again, since the runners'
// legs may have different start times.
void SwapCardsAndRecheck(TStaffelTables& staffeln, int team, int runner, int other) {
    constexpr int NoRunner = -1;
    if (!HasChipRecord(staffeln.Chip, runner) && !HasChipRecord(staffeln.Chip, other)) return;
    for (const auto& [from, to] :
         {std::pair(runner, NoRunner), {other, runner}, {NoRunner, other}}) {
        while (staffeln.Chip.Locate(Chip::IdNr, from)) {
            staffeln.Chip.StoreValues({&staffeln.Chip.FieldByName(Chip::IdNr)}, {to});
        }
    }
    RecheckTeamCardsAfterCommit(*staffeln.Teiln.Database(), {team});
}

} // namespace

// --- Extra runners ---

int UnusedXtraLNrOrReject(IEingabeCheck& check, TDataSet& teilnStDB) {
    std::set<int> taken;
    for (TRecordReader runner(teilnStDB); runner.Next();) {
        if (runner[TeilnSt::Xtra].toBool()) taken.insert(runner[TeilnSt::LNr].toInt());
    }
    if (taken.size() >= MaxXtraPerTeam) {
        check.RejectAndAbort("Jede Staffel darf insgesamt max. 10 Xtra-Laeufer haben.");
    }
    const int leg = XtraLNr(SplitLNr(LNrOf(teilnStDB)).Leg, 0);
    int lNr = leg + 1;
    while (taken.contains(lNr)) ++lNr;
    if (lNr > leg + MaxXtraPerLeg) {
        check.RejectAndAbort("Fuer eine Strecke sind max. 9 Xtra-Laeufer erlaubt.");
    }
    return lNr;
}

void AddXtraToTeamOf(TStaffelTables& staffeln, int mateIdNr, int lNr) {
    TTableCursor& runners = staffeln.TeilnSt;
    if (!runners.Locate(TeilnSt::IdNr, mateIdNr)) return;
    const int team = runners.FieldByName(TeilnSt::StIdNr).AsInteger();
    if (runners.Locate(Keys(TeilnSt::StIdNr, TeilnSt::LNr), QVariantList{team, lNr})) return;
    const TKombi kombi = KombiOfMap(ReadKombisByTeam(runners).value(team), SplitLNr(lNr).Leg, 0);
    AppendUnpostedTeilnSt(runners, team, lNr);
    PostWithNewIdNr(runners);
    TLaeuferKombi place{.IdNr = runners.FieldByName(TeilnSt::IdNr).AsInteger(), .LNr = lNr};
    WriteKombi(runners, place, kombi);
}

QString MoveToPlaceWithMapIfNeeded(TTableCursor& runners, int runner, bool hasLegResult) {
    if (!runners.Locate(TeilnSt::IdNr, runner)) return {};
    const int team = runners.FieldByName(TeilnSt::StIdNr).AsInteger();
    const TLaeuferKombis staffel = FilterTeamAndReadKombis(runners, team);
    const auto ownPlace = std::ranges::find(staffel, runner, &TLaeuferKombi::IdNr);
    // Returns whether the runner in this place of the team has a result. If the leg has no result,
    // no runner has one. Otherwise the regular runner has one, and an extra runner's record shows
    // whether he has one.
    const auto hasRun = [&](const TLaeuferKombi& place) {
        if (!hasLegResult || !place.IsXtra()) return hasLegResult;
        runners.Locate(TeilnSt::IdNr, place.IdNr);
        const TField& ziel = runners.FieldByName(TeilnSt::Ziel);
        return runners.FieldByName(TeilnSt::NCKen).AsInteger() != 0 ||
               (!ziel.IsNull() && ziel.AsInteger() < Zeit::Keine);
    };
    if (ownPlace == staffel.end() || ownPlace->IsNobody || ownPlace->Kombi != TKombi() ||
        hasRun(*ownPlace))
        return {};
    const auto free = std::ranges::find_if(staffel, [&](const TLaeuferKombi& place) {
        return place.Leg() == ownPlace->Leg() && place.IsNobody && place.Kombi != TKombi() &&
               !hasRun(place);
    });
    if (free == staffel.end()) {
        const bool hasMaps = std::ranges::any_of(staffel, [&](const TLaeuferKombi& mate) {
            return mate.Leg() == ownPlace->Leg() && mate.Kombi != TKombi();
        });
        return hasMaps ? "Keine Karte mehr auf dieser Strecke, die Posten werden nicht geprueft"
                       : "";
    }
    const std::vector<TField*> place = runners.FieldList(
        Keys(TeilnSt::LNr, TeilnSt::Xtra, TeilnSt::Start, TeilnSt::Var, TeilnSt::TbNr));
    runners.Locate(TeilnSt::IdNr, runner);
    const QVariantList ownValues = ValuesOf(place);
    runners.Locate(TeilnSt::IdNr, free->IdNr);
    const QVariantList freeValues = ValuesOf(place);
    runners.StoreValues(place, ownValues);
    runners.Locate(TeilnSt::IdNr, runner);
    runners.StoreValues(place, freeValues);
    return "Jetzt auf dem freien Platz der Strecke, fuer den es eine Karte gibt";
}

bool ConfirmDeleteXtra(IEingabeCheck& check, const TDataSet& teilnStDB,
                       const TKarteiTable& chipDB) {
    const bool hasKarte = HasChipRecord(chipDB, teilnStDB.FieldByName(TeilnSt::IdNr).AsInteger());
    if (!hasKarte && TeilnStLeer(teilnStDB)) return true;
    const TPersonKey runner(teilnStDB);
    return check.FrageNein((runner.Vorname + ' ' + runner.Name).trimmed(),
                           hasKarte
                               ? "Dieser Teilnehmer hatte den Chip bereits ausgelesen.\\\\nDie "
                                 "zugehoerigen Stempeldaten werden jetzt geloescht."
                               : "Teilnehmer wirklich loeschen?");
}

void DeleteXtra(TStaffelTables& staffeln, int runner) {
    TTableCursor& runners = staffeln.TeilnSt;
    if (!runners.Locate(TeilnSt::IdNr, runner)) return;
    const int team = runners.FieldByName(TeilnSt::StIdNr).AsInteger();
    const int place = LNrOf(runners);
    const std::vector<TField*> kept = runners.FieldList(Keys(TeilnSt::TbNr, TeilnSt::Var));
    const QVariantList values = ValuesOf(kept);
    runners.Delete();

    int lNr = place;
    while (runners.Locate(Keys(TeilnSt::StIdNr, TeilnSt::LNr), QVariantList{team, lNr + 1})) {
        staffeln.ChangeLNrOfLaeufer(lNr++);
    }
    if (SplitLNr(lNr).XtraNr != 1) return;
    AppendUnpostedTeilnSt(runners, team, lNr);
    for (std::size_t i = 0; i < kept.size(); ++i) {
        kept[i]->SetValue(values[static_cast<qsizetype>(i)]);
    }
    PostWithNewIdNr(runners);
}

// --- Order ---

TSwapped SwapLaeuferAndUnusedChips(TStaffelTables& staffeln, int runner, int lNr) {
    TTableCursor& runners = staffeln.TeilnSt;
    if (!runners.Locate(TeilnSt::IdNr, runner)) return TSwapped::NamesAndChips;
    const int ownLNr = LNrOf(runners);
    const TFilterGuard filter(runners);
    runners.SetFilter(FilterText(TeilnSt::StIdNr, runners.FieldByName(TeilnSt::StIdNr).Value()));
    runners.SetFiltered(true);
    if (!runners.Locate(TeilnSt::LNr, lNr)) return TSwapped::NamesAndChips;
    const int other = runners.FieldByName(TeilnSt::IdNr).AsInteger();
    const TKarteiTable& source = staffeln.Teiln;
    TTableCursor teams(source);
    teams.Locate(Teiln::IdNr, runners.FieldByName(TeilnSt::StIdNr).Value());
    const int team = teams.FieldByName(Teiln::IdNr).AsInteger();
    // If the leg has no result, the card was only read as a test.
    const auto hasRun = [&](int idNr, int place) {
        return HasChipRecord(staffeln.Chip, idNr) && HasResult(teams, SplitLNr(place).Leg);
    };
    const bool withChips = !hasRun(runner, ownLNr) && !hasRun(other, lNr);
    CopyTeilnStRec(runners, ownLNr, lNr, true, withChips);
    if (withChips && SplitLNr(ownLNr).Leg != SplitLNr(lNr).Leg)
        SwapCardsAndRecheck(staffeln, team, runner, other);
    return withChips ? TSwapped::NamesAndChips : TSwapped::Names;
}

// --- Vacant places ---

void CheckCanBecomeVakant(IEingabeCheck& check, const TDataSet& teilnDB, TDataSet& katDB) {
    if (!katDB.Locate(Kat::KatNr, teilnDB.FieldByName(Teiln::KatNr).Value())) {
        check.RejectAndAbort("Kategorie unbekannt");
    }
    const int anzL = katDB.FieldByName(Kat::AnzL).AsInteger();
    for (int lNr = 1; lNr <= anzL; ++lNr) {
        const bool hasRun = teilnDB.FieldByName(Teiln::Ziel(lNr)).AsInteger() != Zeit::Keine ||
                            teilnDB.FieldByName(Teiln::NCKen(lNr)).AsInteger() != 0;
        if (hasRun) {
            check.RejectAndAbort(
                "Diese Staffel kann nicht mehr auf einen Vakantplatz zurueckgesetzt "
                "werden.");
        }
    }
}

static std::map<int, QVariant> SexesByLeg(TTableCursor& runners, const QVariant& team) {
    std::map<int, QVariant> sexes;
    for (TRecordReader runner(runners); runner.Next();) {
        const auto [leg, xtraNr] = SplitLNr(runner[TeilnSt::LNr].toInt());
        if (runner[TeilnSt::StIdNr] == team && xtraNr == 0) sexes[leg] = runner[TeilnSt::Maennlich];
    }
    return sexes;
}

static void StoreSexes(TTableCursor& runners, const QVariant& team,
                       const std::map<int, QVariant>& sexesByLeg) {
    const TFilterGuard filter(runners);
    runners.SetFilter(FilterText(TeilnSt::StIdNr, team));
    runners.SetFiltered(true);
    for (runners.First(); !runners.Eof(); runners.Next()) {
        const auto sex = sexesByLeg.find(SplitLNr(LNrOf(runners)).Leg);
        if (sex == sexesByLeg.end()) continue;
        runners.StoreValues(runners.FieldList(TeilnSt::Maennlich), {sex->second});
    }
}

void ConvertTeamToVakantPlace(TStaffelTables& staffeln, TDataSet& katDB) {
    TTableCursor& teams = staffeln.Teiln;
    teams.Edit();
    teams.FieldByName(Teiln::ClubNr).SetValue(VakantClubNr);
    for (const char* field : {Teiln::Bezahlt, Teiln::AKKen})
        teams.FieldByName(field).SetValue(false);
    for (const char* field : {Teiln::IstStartgeld, Teiln::EntryIdNr})
        teams.FieldByName(field).Clear();
    for (const char* field : TeamExtraFields) teams.FieldByName(field).Clear();
    for (int lNr = 2; lNr <= MaxLegs; ++lNr) {
        teams.FieldByName(Teiln::Start(lNr)).SetValue(Zeit::Keine);
    }
    teams.Post();
    const QVariant team = teams.FieldByName(Teiln::IdNr).Value();
    const std::map<int, QVariant> sexes = SexesByLeg(staffeln.TeilnSt, team);
    const auto readKombis = [&] { return ReadKombisByTeam(staffeln.TeilnSt).value(team.toInt()); };
    const TLaeuferKombis kombis = readKombis();
    staffeln.DeleteLaeuferOfTeam();
    staffeln.AdjustTeamToKat(katDB);
    CopyKombisAndXtraPlaces(staffeln.TeilnSt, team.toInt(), readKombis(), kombis);
    StoreSexes(staffeln.TeilnSt, team, sexes);
}
