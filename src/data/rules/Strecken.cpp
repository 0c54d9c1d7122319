#include "data/rules/Strecken.h"

#include "data/competition/OLWKDaten.h"
#include "data/race/Race.h"
#include "data/rules/StaffelTables.h"
#include "data/rules/TableChanges.h"
#include "data/rules/XtraLNr.h"
#include "data/rules/names/NoName.h"
#include "data/rules/names/StaffelTexte.h"
#include "data/rules/times/LegResult.h"
#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/basics/ZNML.h"
#include "tables/dataset/RecordReader.h"

#include <optional>

namespace {

int IdNrOf(const TDataSet& table) {
    return table.FieldByName(TeilnSt::IdNr).AsInteger();
}

bool LocateRunner(TDataSet& teilnStDB, int team, int lNr) {
    return teilnStDB.Locate(Keys(TeilnSt::StIdNr, TeilnSt::LNr), QVariantList{team, lNr});
}

// The variant of the leg's course that a runner runs.
struct TBahn {
    QVariant TbNr;
    QVariant Var;

    static TBahn Of(const TDataSet& teilnStDB) {
        return {teilnStDB.FieldByName(TeilnSt::TbNr).Value(),
                teilnStDB.FieldByName(TeilnSt::Var).Value()};
    }
    void WriteTo(TDataSet& teilnStDB) const {
        teilnStDB.FieldByName(TeilnSt::TbNr).SetValue(TbNr);
        teilnStDB.FieldByName(TeilnSt::Var).SetValue(Var);
    }
    bool IsEmpty() const { return TbNr.isNull() && Var.toString().isEmpty(); }
};

} // namespace

void AppendUnpostedTeilnSt(TKarteiTable& teilnStDB, int team, int lNr) {
    teilnStDB.Append();
    InitTeilnStRec(teilnStDB);
    teilnStDB.FieldByName(TeilnSt::StIdNr).SetValue(team);
    teilnStDB.FieldByName(TeilnSt::LNr).SetValue(lNr);
    teilnStDB.FieldByName(TeilnSt::Xtra).SetValue(lNr > MaxLegs);
}

// --- Runners and class ---

static void AdjustRunnerCountOfLeg(TKarteiTable& teilnStDB, int team, int lNr, bool isLeg,
                                   bool needsXtra) {
    const bool isThere = LocateRunner(teilnStDB, team, lNr);
    if (isThere && !isLeg) teilnStDB.Delete();
    if (!isThere && isLeg) {
        AppendUnpostedTeilnSt(teilnStDB, team, lNr);
        PostWithNewIdNr(teilnStDB);
    }
    int xtraLNr = XtraLNr(lNr, 1);
    if (!needsXtra) {
        for (; LocateRunner(teilnStDB, team, xtraLNr); ++xtraLNr) teilnStDB.Delete();
        return;
    }
    const TBahn bahn = TBahn::Of(teilnStDB);
    if (LocateRunner(teilnStDB, team, xtraLNr)) return;
    AppendUnpostedTeilnSt(teilnStDB, team, xtraLNr);
    bahn.WriteTo(teilnStDB);
    PostWithNewIdNr(teilnStDB);
}

void AdjustRunnerCountToKat(TDataSet& katDB, TDataSet& teilnDB, TKarteiTable& teilnStDB) {
    const int team = IdNrOf(teilnDB);
    TryChanges(teilnStDB, [&] {
        const int anzL = katDB.FieldByName(Kat::AnzL).AsInteger();
        for (int lNr = 1; lNr <= MaxLegs; ++lNr) {
            const bool isLeg = lNr <= anzL;
            const bool needsXtra = isLeg && katDB.FieldByName(Kat::Xtra(lNr)).AsBoolean();
            AdjustRunnerCountOfLeg(teilnStDB, team, lNr, isLeg, needsXtra);
        }
        teilnStDB.FlushBuffers();
    });
}

void DeleteRunnersOfTeam(TDataSet& teilnDB, TKarteiTable& teilnStDB) {
    const int team = IdNrOf(teilnDB);
    TTableTransaction transaction(teilnStDB);
    while (teilnStDB.Locate(TeilnSt::StIdNr, team)) teilnStDB.Delete();
    transaction.Commit();
}

bool IsNobodyEntered(const QString& name, const QString& vorname, int chipNr) {
    if (chipNr > 0 || !vorname.isEmpty()) return false;
    return IsNoName(name);
}

bool TeilnStLeer(const TDataSet& teilnStDB) {
    return IsNobodyEntered(teilnStDB.FieldByName(TeilnSt::Name).AsString(),
                           teilnStDB.FieldByName(TeilnSt::Vorname).AsString(),
                           teilnStDB.FieldByName(TeilnSt::ChipNr).AsInteger());
}

void CheckXtras(TKarteiTable& teilnStDB, int orgLNr, int maxXtraLNr) {
    TryChanges(teilnStDB, [&] {
        teilnStDB.First();
        if (teilnStDB.IsEmpty()) return;
        const int team = teilnStDB.FieldByName(TeilnSt::StIdNr).AsInteger();
        LocateRunner(teilnStDB, team, orgLNr);
        const TBahn bahn = TBahn::Of(teilnStDB);
        for (int lNr = XtraLNr(orgLNr, 1); lNr <= maxXtraLNr; ++lNr) {
            if (!LocateRunner(teilnStDB, team, lNr)) {
                AppendUnpostedTeilnSt(teilnStDB, team, lNr);
                bahn.WriteTo(teilnStDB);
                PostWithNewIdNr(teilnStDB);
            } else if (!bahn.IsEmpty() && TBahn::Of(teilnStDB).IsEmpty()) {
                teilnStDB.Edit();
                bahn.WriteTo(teilnStDB);
                teilnStDB.Post();
            }
        }
        teilnStDB.FlushBuffers();
    });
}

// --- Copies ---

void CopyTeilnStRec(TKarteiTable& teilnStDB, int lNr1, int lNr2, bool doSwap, bool doSwapChipNr) {
    if (!teilnStDB.Locate(TeilnSt::LNr, lNr1)) return;
    const int runner1 = IdNrOf(teilnStDB);
    if (!teilnStDB.Locate(TeilnSt::LNr, lNr2)) return;
    const int runner2 = IdNrOf(teilnStDB);

    TTableCursor runners(teilnStDB);
    QString person =
        Keys(TeilnSt::Name, TeilnSt::Vorname, TeilnSt::Jgg, TeilnSt::Maennlich, TeilnSt::DBIdNr,
             TeilnSt::IOFIdNr, TeilnSt::AdressIdNr, TeilnSt::Ziel, TeilnSt::Zeit, TeilnSt::NCKen);
    if (doSwapChipNr) person += ";ChipNr;ChipNrBck;MietChip";
    // If both runners are extra runners, also copies the result code set by people (Gesagt). A
    // regular runner's code stays with the leg, like the team's result.
    if (std::min(lNr1, lNr2) > MaxLegs) person = Keys(person, TeilnSt::Gesagt);
    const std::vector<TField*> fields = runners.FieldList(person);
    const auto put = [&](int runner, const QVariantList& values) {
        runners.Locate(TeilnSt::IdNr, runner);
        const TPersonKey former(runners);
        runners.StoreValues(fields, values);
        UpdateDuplicateRecord(former, runners, nullptr);
    };
    TTableTransaction transaction({&runners});
    runners.Locate(TeilnSt::IdNr, runner1);
    const QVariantList values1 = ValuesOf(fields);
    runners.Locate(TeilnSt::IdNr, runner2);
    const QVariantList values2 = ValuesOf(fields);
    put(runner2, values1);
    if (doSwap) put(runner1, values2);
    transaction.Commit();
    teilnStDB.Refresh();
}

// --- One person in two records ---

TPersonKey::TPersonKey(const TDataSet& teilnStDB)
    : TPersonKey(teilnStDB.FieldByName(TeilnSt::Name).AsString(),
                 teilnStDB.FieldByName(TeilnSt::Vorname).AsString(),
                 teilnStDB.FieldByName(TeilnSt::ChipNr).AsInteger()) {}

TPersonKey TPersonKey::BeforeEdit(const TDataSet& teilnStDB) {
    return {teilnStDB.FieldByName(TeilnSt::Name).OldValue().toString(),
            teilnStDB.FieldByName(TeilnSt::Vorname).OldValue().toString(),
            teilnStDB.FieldByName(TeilnSt::ChipNr).OldValue().toInt()};
}

bool TPersonKey::IsNobody() const {
    return IsNobodyEntered(Name, Vorname, ChipNr);
}

bool TPersonKey::operator==(const TPersonKey& other) const {
    return ChipNr == other.ChipNr && VarEqual(Name, other.Name) && VarEqual(Vorname, other.Vorname);
}

namespace {

// Moves to the first extra runner of the leg for whom isWanted() returns true. If there is none,
// returns false, and xtraLNr is the next free LNr.
template <class TWanted>
bool LocateXtra(TDataSet& teilnStDB, int team, int leg, const TWanted& isWanted, int& xtraLNr) {
    for (xtraLNr = XtraLNr(leg, 1); LocateRunner(teilnStDB, team, xtraLNr); ++xtraLNr) {
        if (isWanted()) return true;
    }
    return false;
}

// A runner can be both regular and extra runner of a leg, with a record for each. Moves teilnStDB
// from one of these records to the other. The other record must have the key `laeufer`. Returns
// false if there is no such record.
bool LocateDuplicateRecordWithKey(TDataSet& teilnStDB, const TPersonKey& laeufer) {
    if (laeufer.IsNobody()) return false;
    const int team = teilnStDB.FieldByName(TeilnSt::StIdNr).AsInteger();
    const int leg = GetTeilnStLNr(teilnStDB);
    const auto isHe = [&] { return TPersonKey(teilnStDB) == laeufer; };
    if (teilnStDB.FieldByName(TeilnSt::Xtra).AsBoolean()) {
        return LocateRunner(teilnStDB, team, leg) && isHe();
    }
    int xtraLNr = 0;
    return LocateXtra(teilnStDB, team, leg, isHe, xtraLNr);
}

void DeleteCard(TKarteiTable& cards, int runner) {
    while (cards.Locate(Chip::IdNr, runner)) cards.Delete();
}

// Copies the read card of runner `from` to runner `to`. Returns false if there is none.
bool CopyCardOverExisting(TTableCursor& cards, int from, int to) {
    if (!cards.Locate(Chip::IdNr, from)) return false;
    DeleteCard(cards, to);
    for (int tbNr = 1; cards.Locate(Keys(Chip::IdNr, Chip::TbNr), QVariantList{from, tbNr});
         ++tbNr) {
        cards.AppendCopy();
        cards.FieldByName(Chip::IdNr).SetValue(to);
        cards.Post();
    }
    return true;
}

// Returns the fields that belong to the runner and not to the place in the team.
std::vector<TField*> RunnerFields(const TDataSet& teilnStDB, const QStringList& without = {}) {
    std::vector<TField*> fields;
    for (int i = 0; i < teilnStDB.FieldCount(); ++i) {
        TField& field = teilnStDB.Fields(i);
        const QStringList placeFields{TeilnSt::IdNr, TeilnSt::LNr, TeilnSt::Xtra, TeilnSt::Start};
        if (!(placeFields + without).contains(field.FieldName())) fields.push_back(&field);
    }
    return fields;
}

std::vector<TField*> ResultFields(const TDataSet& teilnStDB) {
    return teilnStDB.FieldList(Keys(TeilnSt::Ziel, TeilnSt::NCKen, TeilnSt::Gesagt));
}

} // namespace

bool LocateDuplicateRecord(TDataSet& teilnStDB) {
    return LocateDuplicateRecordWithKey(teilnStDB, TPersonKey(teilnStDB));
}

void StoreInBothRecords(TKarteiTable& teilnStDB, const QString& field, const QVariant& value) {
    TTableCursor runners(teilnStDB);
    if (!runners.Locate(TeilnSt::IdNr, IdNrOf(teilnStDB))) return;
    const auto set = [&] { runners.StoreValues({&runners.FieldByName(field)}, {value}); };
    set();
    if (LocateDuplicateRecord(runners)) set();
    teilnStDB.Refresh();
}

// If the runner is both regular and extra runner, copies his record `runner` to the other one.
// Returns the other record's IdNr, or -1 if there is none.
static int CopyToSecondRecord(const TPersonKey& former, TTableCursor& runners, int runner) {
    if (!runners.Locate(TeilnSt::IdNr, runner)) return -1;
    const std::vector<TField*> fields =
        RunnerFields(runners, {TeilnSt::Ziel, TeilnSt::Zeit, TeilnSt::NCKen});
    const QVariantList values = ValuesOf(fields);
    const bool isLeer = TeilnStLeer(runners);
    if (!LocateDuplicateRecordWithKey(runners, former)) return -1;
    const int other = IdNrOf(runners);
    if (values != ValuesOf(fields)) runners.StoreValues(fields, values);
    // If the runner was removed, both his records are empty places now: the regular runner's and
    // the extra runner's. Clears the result in the extra runner's record. The regular runner's
    // record keeps its result.
    if (isLeer) {
        if (!runners.FieldByName(TeilnSt::Xtra).AsBoolean()) runners.Locate(TeilnSt::IdNr, runner);
        runners.StoreValues(ResultFields(runners), {Zeit::Keine, 0, QVariant()});
    }
    return other;
}

bool UpdateDuplicateRecord(const TPersonKey& former, const TKarteiTable& teilnStDB,
                           const TKarteiTable* chipDB) {
    TTableCursor runners(teilnStDB);
    const int runner = IdNrOf(teilnStDB);
    const int other = CopyToSecondRecord(former, runners, runner);
    if (other < 0 || !chipDB) return other >= 0;
    TTableCursor cards(*chipDB);
    if (!CopyCardOverExisting(cards, runner, other)) DeleteCard(cards, other);
    return true;
}

// --- Extra runners take a leg over ---

namespace {

// The result that the team's record has for a leg.
struct TCountedLeg {
    int Team;
    int LNr;
    QVariant Ziel;
    QVariant NCKen;
    QVariant Gesagt = {};

    bool HasResult() const {
        return VarToInt(NCKen) > 0 || (!Ziel.isNull() && Ziel.toInt() < Zeit::Keine);
    }
};

// Returns std::nullopt for an extra runner, or if the leg allows none.
std::optional<TCountedLeg> CountedResultIfXtrasAllowed(TDataSet& teilnDB, TDataSet& teilnStDB,
                                                       TDataSet& katDB) {
    if (teilnStDB.FieldByName(TeilnSt::Xtra).AsBoolean()) return {};
    const QVariant katNr = teilnDB.FieldByName(Teiln::KatNr).Value();
    const bool isThere = katDB.FieldByName(Kat::KatNr).Value() == katNr;
    if (!isThere && !katDB.Locate(Kat::KatNr, katNr)) return {};
    const int lNr = teilnStDB.FieldByName(TeilnSt::LNr).AsInteger();
    if (!katDB.FieldByName(Kat::Xtra(lNr)).AsBoolean()) return {};
    return TCountedLeg{IdNrOf(teilnDB), lNr, teilnDB.FieldByName(Teiln::Ziel(lNr)).Value(),
                       teilnDB.FieldByName(Teiln::NCKen(lNr)).Value(),
                       teilnStDB.FieldByName(TeilnSt::Gesagt).Value()};
}

bool HasRunnerResult(const TDataSet& teilnStDB) {
    const QVariantList result = ValuesOf(ResultFields(teilnStDB));
    return TCountedLeg{0, 0, result[0], result[1]}.HasResult();
}

// The regular runner of a leg can have a second record, as an extra runner. Stores his result
// `strecke` in the second record, and moves `runners` to it. Creates the second record if it is
// missing. If the runner has no name, uses any extra runner's record without name and result.
void StoreResultInOwnXtraRecord(TTableCursor& runners, TTableCursor& cards,
                                const TCountedLeg& strecke) {
    const int runner = IdNrOf(runners);
    const TPersonKey laeufer(runners);
    const auto isHis = [&] {
        return TPersonKey(runners) == laeufer && !(laeufer.IsNobody() && HasRunnerResult(runners));
    };
    int xtraLNr = 0;
    if (!LocateXtra(runners, strecke.Team, strecke.LNr, isHis, xtraLNr)) {
        runners.Locate(TeilnSt::IdNr, runner);
        runners.AppendCopy();
        runners.FieldByName(TeilnSt::LNr).SetValue(xtraLNr);
        runners.FieldByName(TeilnSt::Xtra).SetValue(true);
        PostWithNewIdNr(runners);
    }
    runners.StoreValues(ResultFields(runners), {strecke.Ziel, strecke.NCKen, strecke.Gesagt});
    if (!cards.Locate(Chip::IdNr, IdNrOf(runners)))
        CopyCardOverExisting(cards, runner, IdNrOf(runners));
}

} // namespace

void CheckXtraLeg(TKarteiTable& teilnDB, TKarteiTable& teilnStDB, TKarteiTable& chipDB,
                  TDataSet& katDB) {
    const std::optional<TCountedLeg> strecke =
        CountedResultIfXtrasAllowed(teilnDB, teilnStDB, katDB);
    if (!strecke || TeilnStLeer(teilnStDB)) return;
    TTableCursor runners(teilnStDB);
    TTableCursor cards(chipDB);
    if (runners.Locate(TeilnSt::IdNr, IdNrOf(teilnStDB)))
        StoreResultInOwnXtraRecord(runners, cards, *strecke);
}

int InsertXtraLeg(TKarteiTable& teilnDB, TKarteiTable& teilnStDB, TKarteiTable& chipDB,
                  TDataSet& katDB) {
    if (!teilnStDB.FieldByName(TeilnSt::Xtra).AsBoolean()) return -1;
    const int xtra = IdNrOf(teilnStDB);
    TTableCursor teams(teilnDB);
    TTableCursor runners(teilnStDB);
    TTableCursor cards(chipDB);
    TTableTransaction transaction({&teams, &runners, &cards});

    if (!teams.Locate(Teiln::IdNr, IdNrOf(teilnDB)) || !runners.Locate(TeilnSt::IdNr, xtra)) {
        return -1;
    }
    const auto [lNr, xtraNr] = SplitLNr(runners.FieldByName(TeilnSt::LNr).AsInteger());
    const std::vector<TField*> fields = RunnerFields(runners);
    const QVariantList values = ValuesOf(fields);
    const QVariantList result = ValuesOf(ResultFields(runners));
    const int ziel = result[0].isNull() ? Zeit::Keine : result[0].toInt();
    const TPersonKey laeufer(runners);
    std::map<int, int> moved; // new LNrs of taken times, by former LNr
    if (laeufer.IsNobody()) { // an unnamed runner can't have a second record
        runners.StoreValues(ResultFields(runners), {Zeit::Keine, 0, QVariant()});
        moved[XtraLNr(lNr, xtraNr)] = lNr;
    }

    if (!LocateRunner(runners, IdNrOf(teams), lNr)) return -1;
    const int runner = IdNrOf(runners);
    // The result of the runner who has counted for the team so far, unless he is `laeufer`.
    std::optional<TCountedLeg> former;
    if (laeufer.IsNobody() || !(TPersonKey(runners) == laeufer)) {
        former = CountedResultIfXtrasAllowed(teams, runners, katDB);
    }
    if (former && TeilnStLeer(runners) && !former->HasResult()) former.reset();
    int kept = -1;
    if (former) {
        StoreResultInOwnXtraRecord(runners, cards, *former);
        kept = IdNrOf(runners);
        moved[lNr] = runners.FieldByName(TeilnSt::LNr).AsInteger();
        // The runner who has counted so far keeps his read card: copies it to his new record.
        if (kept != xtra) CopyCardOverExisting(cards, runner, kept);
    }

    runners.Locate(TeilnSt::IdNr, runner);
    runners.StoreValues(fields, values);
    SetResultAndUpdateLaterLegs(teams, katDB, lNr, {ziel, result[1].toInt()});
    teams.PostPendingEdit();
    // The leg's regular record gets the extra runner's read card. If he has none, deletes the
    // record's old card.
    if (!CopyCardOverExisting(cards, xtra, runner) && former) DeleteCard(cards, runner);
    if (!moved.empty()) MoveFinishTimesAfterCommit(teams, moved);
    transaction.Commit();
    teilnDB.Refresh();
    return kept;
}

void UpdateXtraChip(const QVariant& altChipNr, TKarteiTable& teilnDB, TKarteiTable& teilnStDB,
                    TDataSet& katDB, TKarteiTable* chipDB, bool deleteChip) {
    TPersonKey former(teilnStDB);
    former.ChipNr = std::max(0, altChipNr.toInt());
    TTableCursor runners(teilnStDB);
    const int runner = IdNrOf(teilnStDB);
    const int other = CopyToSecondRecord(former, runners, runner);
    if (other < 0) return;
    const std::optional<TCountedLeg> strecke =
        CountedResultIfXtrasAllowed(teilnDB, teilnStDB, katDB);
    if (strecke && !TeilnStLeer(teilnStDB) && runners.Locate(TeilnSt::IdNr, other)) {
        runners.StoreValues(ResultFields(runners),
                            {strecke->Ziel, strecke->NCKen, strecke->Gesagt});
    }
    if (!chipDB) return;
    TTableCursor cards(*chipDB);
    const bool hasChip = !teilnStDB.FieldByName(TeilnSt::ChipNr).IsNull();
    if (deleteChip || !hasChip || !CopyCardOverExisting(cards, runner, other))
        DeleteCard(cards, other);
}

// --- Lists ---

static TTeilnStListe BuildPrintedRunnerList(std::vector<TRaceRunner>& runners,
                                            bool listsEmptyXtraPlaces) {
    std::ranges::stable_sort(runners, {}, [](const auto& runner) { return SortLNr(runner.LNr); });
    std::vector<const TRaceRunner*> listed;
    if (listsEmptyXtraPlaces) {
        for (const TRaceRunner& runner : runners) listed.push_back(&runner);
    } else {
        listed = ListedRunners(runners);
    }
    TTeilnStListe list;
    int leg = 0, order = 0;
    for (const TRaceRunner* runner : listed) {
        if (std::exchange(leg, runner->Leg()) != leg) order = 0;
        order = std::max(order + 1, runner->Xtra ? 2 : 1);
        list.push_back({runner->IdNr, runner->LNr, SortLNr(runner->LNr), order});
    }
    return list;
}

std::map<int, TTeilnStListe>
SortedRunnersByTeam(TDataSet& teilnStDB, const std::function<bool(int)>& listsEmptyXtraPlaces) {
    std::map<int, std::vector<TRaceRunner>> byTeam;
    for (TRecordReader record(teilnStDB); record.Next();) {
        TRaceRunner& runner = byTeam[record[TeilnSt::StIdNr].toInt()].emplace_back();
        runner.IdNr = record[TeilnSt::IdNr].toInt();
        runner.LNr = record[TeilnSt::LNr].toInt();
        runner.Xtra = record[TeilnSt::Xtra].toBool();
        runner.Nachname = record[TeilnSt::Name].toString();
        runner.Vorname = record[TeilnSt::Vorname].toString();
        runner.ChipNr = record[TeilnSt::ChipNr].toInt();
        runner.IsNobody = IsNobodyEntered(runner.Nachname, runner.Vorname, runner.ChipNr);
    }
    std::map<int, TTeilnStListe> lists;
    for (auto& [team, runners] : byTeam) {
        lists[team] =
            BuildPrintedRunnerList(runners, listsEmptyXtraPlaces && listsEmptyXtraPlaces(team));
    }
    return lists;
}

TTeilnStListe SortTeilnstDB(TDataSet& teilnStDB, bool listsEmptyXtraPlaces) {
    const std::map<int, TTeilnStListe> lists = SortedRunnersByTeam(
        teilnStDB, [listsEmptyXtraPlaces](int) { return listsEmptyXtraPlaces; });
    return lists.empty() ? TTeilnStListe() : lists.begin()->second;
}

QString GetZeitnahmeFehlerTextQV(int fCode) {
    switch (fCode) {
    case 5:
        return "*** " + MLText("Unzulaessige Strecke");
    case 6:
        return "*** " + MLText("Xtra-Strecke nicht eindeutig zugeordnet");
    default:
        return TOLWKDaten::GetZeitnahmeFehlerText(fCode);
    }
}
