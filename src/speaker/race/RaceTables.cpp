/*
 * Serves windows with race data from eight tables that stay open between calls. A read first
 * refreshes its tables, opening closed ones, then prefetches them and turns the records into plain
 * values. Update collects change marks, zero time and scope into a TSource and reads the race only
 * if that differs from source_, the one of the last successful read. Writers look up the record
 * afresh, change it and flush the table.
 */
#include "speaker/race/RaceTables.h"

#include "data/competition/QVWKDaten.h"
#include "data/race/RaceReader.h"
#include "data/rules/TableChanges.h"
#include "data/rules/names/LookupTexts.h"
#include "data/rules/names/StaffelTexte.h"
#include "data/rules/times/RaceDay.h"
#include "data/schema/FieldNames.h"
#include "finish/cards/ManualDecision.h"
#include "framework/basics/DatasetTexts.h"
#include "tables/dataset/DatasetGuards.h"
#include "tables/dataset/RecordReader.h"

#include <QSet>

static constexpr int ReadAhead = 128; // records

TRaceTables::TRaceTables(const TQVWKDaten& wk)
    : wk_(wk),
      teilnDB_(wk.aktWKVerz, Teiln::Table),
      teilnStDB_(wk.aktWKVerz, TeilnSt::Table),
      katDB_(wk.aktWKVerz, Kat::Table),
      clubDB_(wk.aktWKVerz, Club::Table),
      chipDB_(wk.aktWKVerz, Chip::Table),
      spKatDB_(wk.aktWKVerz, SpKat::Table),
      spPunchDB_(wk.aktWKVerz, SpPunch::Table),
      posReservDB_(wk.aktWKVerz, PosReserv::Table) {
    katDB_.SetIndexName(Kat::ByKatKurz);
    spKatDB_.SetIndexName(SpKat::ByKatNr);
    for (TKarteiTable* table : AllTables()) table->SetLocalReadSize(ReadAhead);
}

std::array<TKarteiTable*, 8> TRaceTables::AllTables() {
    return {&teilnDB_, &teilnStDB_, &katDB_,     &clubDB_,
            &chipDB_,  &spKatDB_,   &spPunchDB_, &posReservDB_};
}

void TRaceTables::Open() {
    for (TKarteiTable* table : AllTables()) Refresh(*table);
}

void TRaceTables::Close() noexcept {
    // Each table gets its own TryChanges, because an exception leaving a noexcept method would end
    // the program. source_ can stay: Refresh drops it as soon as it has to open a table again.
    for (TKarteiTable* table : AllTables()) TryChanges(*table, [table] { table->Close(); });
    cards_.reset();
}

// --- Reading ---

// While the table was closed, another file may have replaced it. So the race must be read again.
void TRaceTables::Refresh(TKarteiTable& table) {
    if (table.Active()) return table.Refresh();
    source_.reset();
    table.Open();
}

void TRaceTables::RefreshAndPrefetch(TKarteiTable& table) {
    Refresh(table);
    table.PrefetchAll();
}

std::vector<TKarteiTable*> TRaceTables::TablesOf(const TRaceScope& scope) {
    std::vector<TKarteiTable*> tables{&katDB_,     &teilnDB_,   &clubDB_,
                                      &teilnStDB_, &spPunchDB_, &posReservDB_};
    if (scope.WithCards) tables.push_back(&chipDB_);
    return tables;
}

TRaceTables::TSource TRaceTables::RefreshSource(const TRaceScope& scope) {
    TSource source{scope, wk_.NullZeit, {}};
    // The caller's time format is overwritten with the competition's. As part of the compared
    // scope, a change of that option alone makes Update read the race again.
    source.Scope.CalcZeitFormat = wk_.ChipOptions.WKCalcZeitFormat;
    for (TKarteiTable* table : TablesOf(scope)) {
        Refresh(*table);
        source.Marks.push_back(ChangeMark(*table));
    }
    return source;
}

TRace TRaceTables::Read(const TRaceScope& scope) {
    return ReadFrom(RefreshSource(scope));
}

void TRaceTables::Update(TRace& race, const TRaceScope& scope) {
    const TSource source = RefreshSource(scope);
    // An empty source_, as after reopening a table or a failed read, differs from every source and
    // so leads to a read. source_ describes the race this object read last, not the argument: pass
    // the same TRace each time, or an outdated one may be left as it is.
    if (source_ != source) race = ReadFrom(source);
}

// If other PCs store changes during the reading, the race may lack them. The change marks in
// `source` are older, so the next update reads the race again.
TRace TRaceTables::ReadFrom(const TSource& source) {
    source_.reset(); // in case reading fails
    for (TKarteiTable* table : TablesOf(source.Scope)) table->PrefetchAll();
    TRace race =
        ReadRace({teilnDB_, teilnStDB_, katDB_, clubDB_, &chipDB_, &spPunchDB_, &posReservDB_},
                 source.Scope);
    if (source.Scope.WithCards) IgnoreTrialReadings(race);
    source_ = source;
    return race;
}

// Resets IsChipRead of runners whose card was only read as a test before the run. IsChipRead makes
// the runner's finish official.
void TRaceTables::IgnoreTrialReadings(TRace& race) {
    const TRaceDay day(wk_);
    bool isFresh = false;
    for (auto& [idNr, team] : race.Teams) {
        for (TRaceRunner& runner : team.Runners) {
            // Without a finish time there is nothing to make official, so the card need not be
            // examined.
            if (!runner.IsChipRead || runner.Ziel >= Zeit::Keine) continue;
            const int start = team.Leg(runner.Leg()).Start;
            // A card read at or after the leg's start can't be a test before the run: with a start
            // at 10:00, a reading at 10:40 stands. Runners without a start time go on to the card
            // check.
            if (start < Zeit::Keine && runner.LeseZeit >= day.MomentAt(start)) continue;
            if (!cards_) cards_.emplace(wk_);
            // std::exchange returns the old value, so the card tables are refreshed once per pass,
            // and only if some runner needs them.
            if (!std::exchange(isFresh, true)) cards_->Refresh();
            const std::optional<TChipSatz> card = cards_->LocateAndLoadCard(runner.IdNr);
            // If no card is found for the runner, the mark is taken away as well.
            runner.IsChipRead = card && !IsTrialReading(*cards_, *card);
        }
    }
}

TRaceKats TRaceTables::ReadKats() {
    RefreshAndPrefetch(katDB_);
    return ::ReadKats(katDB_);
}

std::vector<TRaceControl> TRaceTables::ReadControls() {
    RefreshAndPrefetch(spKatDB_);
    std::vector<TRaceControl> controls;
    for (TRecordReader row(spKatDB_); row.Next();) {
        if (row[SpKat::KatNr].toInt() <= 0) continue; // a station instead of a control
        controls.push_back({row[SpKat::IdNr].toInt(), row[SpKat::KatNr].toInt(),
                            row[SpKat::LNr].toInt(), row[SpKat::PNr].toInt(),
                            row[SpKat::CodeNr].toInt(), row[SpKat::Show].toBool()});
    }
    return controls;
}

std::vector<TRaceControl> TRaceTables::ReadControlsWithoutZiel(int katNr, int lNr) {
    std::vector<TRaceControl> controls = ReadControls();
    std::erase_if(controls, [&](const TRaceControl& control) {
        // With codes 31, 32 and 999 on the chosen leg, 31 and 32 remain; the finish is no radio
        // control here.
        return control.KatNr != katNr || control.LNr != lNr || control.CodeNr == ZielCodeNr;
    });
    return controls;
}

TTeilnStListe TRaceTables::ReadRunnerOrder(int stIdNr) {
    RefreshAndPrefetch(teilnStDB_);
    // Read uses the same table object. A filter left on it would hide the runners of all other
    // teams, hence the guard before the filter is set.
    const TFilterGuard filter(teilnStDB_);
    teilnStDB_.SetFilter(QString("%1=%2").arg(TeilnSt::StIdNr).arg(stIdNr));
    teilnStDB_.SetFiltered(true);
    return SortTeilnstDB(teilnStDB_);
}

bool TRaceTables::HasTeamWithoutAK() {
    RefreshAndPrefetch(teilnDB_);
    for (TRecordReader team(teilnDB_); team.Next();) {
        if (!team[Teiln::AKKen].toBool()) return true;
    }
    return false;
}

// --- Writing ---

void TRaceTables::StoreShownControls(const std::map<int, bool>& showByIdNr) {
    RefreshAndPrefetch(spKatDB_);
    TTableCursor controls(spKatDB_);
    // One transaction covers the whole selection. Controls that no longer exist are skipped, and
    // the others are still stored.
    TTableTransaction transaction({&controls});
    for (const auto& [idNr, show] : showByIdNr) {
        if (!controls.Locate(SpKat::IdNr, idNr)) continue;
        controls.StoreValues({&controls.FieldByName(SpKat::Show)}, {show});
    }
    transaction.Commit();
    controls.FlushBuffers();
}

bool TRaceTables::DeletePunchIfUnchanged(const TRacePunch& punch) {
    RefreshAndPrefetch(spPunchDB_);
    if (!spPunchDB_.Locate(SpPunch::IdNr, punch.IdNr)) return false;
    TRacePunch stored = ReadPunch(spPunchDB_);
    stored.StIdNr = punch.StIdNr; // another runner may have had the card then
    stored.LNr = punch.LNr;
    stored.CodeNr = punch.CodeNr; // the punch may be stored at a spare control
    // After the three fields above are taken from `punch`, the comparison still covers IdNr,
    // opTyp, ChipNr and WKZeit. If another PC has corrected the time meanwhile, the punch stays.
    if (stored != punch) return false;
    spPunchDB_.Delete();
    spPunchDB_.FlushBuffers();
    return true;
}
