/*
 * Finds punches that are on the runners' cards but not among the stored radio punches, and inserts
 * them. The constructor loads the controls, the runners and the stored punches into memory and
 * puts chipDB_ on the first card. Each step moves this cursor on: ProcessCard chooses the cards,
 * UpdateChip looks up their punches, and CollectIfMissing compares these with stored_.
 * StoreMissingPunches then repeats the comparison with the refreshed table, because stored_ stays
 * as it was at the beginning.
 */
#include "online/update/PunchUpdate.h"

#include "chips/punches/OnlineStempel.h"
#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"
#include "tables/dataset/RecordReader.h"

namespace {

constexpr int Overlap = 15 * Zeit::Sekunde;
// In a race of one day, a competition time above this limit is before the zero time. If the zero
// time is 10:00, 9:00 is stored as 23 hours.
constexpr int LastOfOneDay = 20 * Zeit::Stunde;
constexpr int ReadAhead = 200; // cards that a step checks; records that a table reads at once
constexpr std::size_t BatchSize = 100; // rows in a transaction, plus those of one more card

constexpr std::pair<int, TStempelRec TChipSatz::*> StationPunches[]{
    {OpTyp::Start, &TChipSatz::StartStempel},
    {OpTyp::Clear, &TChipSatz::ClearStempel},
    {OpTyp::Check, &TChipSatz::CheckStempel},
    {OpTyp::Finish, &TChipSatz::ZielStempel},
};

} // namespace

int FirstEvaluatedLesezeit(const TChipOptions& options, int typedLesezeit) {
    // With a zero time of 10:00, a typed 9:00 is 23 hours. As a lower limit, it would exclude a
    // card read at 11:00, which is only 1 hour, so all cards are evaluated.
    return typedLesezeit >= Zeit::Keine || (options.WKDauerSI == 0 && typedLesezeit > LastOfOneDay)
               ? 0
               : typedLesezeit;
}

TPunchUpdate::TPunchUpdate(const TQVWKDaten& wk, int firstLesezeit,
                           std::optional<TSeenCards> seenBefore)
    : wk_(wk),
      chipDB_(wk.CreateWKTable(Chip::Table)),
      spPunchDB_(wk.CreateWKTable(SpPunch::Table)),
      chip_(wk),
      counts_{firstLesezeit, firstLesezeit},
      seenBefore_(std::move(seenBefore)) {
    ReadFunkpostenAndXtraLegs();
    // Without radio controls and stations, stand_ stays empty, and the first Step returns false.
    if (stations_.empty() && controls_.empty()) return;
    // The runners are loaded before chipDB_ is refreshed. A card read in between has different
    // readout times in the two, which ProcessCard detects.
    stand_.emplace(wk, 0);
    check_.emplace(wk, *stand_);
    ReadStoredPunches();
    TTableCursor posReservDB(wk.CreateWKTable(PosReserv::Table));
    chip_.AddReservePosten(posReservDB);
    chipDB_.Refresh();
    chipDB_.SetLocalReadSize(ReadAhead);
    chipDB_.First();
}

void TPunchUpdate::ReadFunkpostenAndXtraLegs() {
    TTableCursor spKatDB(wk_.CreateWKTable(SpKat::Table));
    spKatDB.SetLocalReadSize(ReadAhead);
    stations_ = ReadOpTypRows(spKatDB);
    spKatDB.SetIndexName(SpKat::ByKatNr);
    for (TRecordReader row(spKatDB); row.Next();) {
        const int katNr = row[SpKat::KatNr].toInt();
        if (katNr > 0)
            controls_[katNr].push_back({row[SpKat::LNr].toInt(), row[SpKat::CodeNr].toInt()});
    }

    // For the legs collected here, CollectIfMissing accepts a stored punch only if it is from the
    // same chip.
    TTableCursor katDB(wk_.CreateWKTable(Kat::Table));
    for (katDB.First(); !katDB.Eof(); katDB.Next()) {
        for (int leg = 1; leg <= MaxLegs; ++leg) {
            if (!katDB.FieldByName(Kat::Xtra(leg)).AsBoolean()) continue;
            xtraLegs_.insert({katDB.FieldByName(Kat::KatNr).AsInteger(), leg});
        }
    }
}

void TPunchUpdate::ReadStoredPunches() {
    spPunchDB_.SetLocalReadSize(ReadAhead);
    TRecordReader row(spPunchDB_, QStringList{SpPunch::StIdNr, SpPunch::LNr, SpPunch::opTyp,
                                              SpPunch::CodeNr, SpPunch::ChipNr, SpPunch::WKZeit});
    while (row.Next()) {
        TRowKey key;
        // The first five fields must be in the order of TRowKey, since they are copied by
        // position. The competition time follows them.
        for (int i = 0; i < std::ssize(key); ++i) key[i] = row.Value(i).toInt();
        const QVariant wkZeit = row.Value(static_cast<int>(key.size()));
        int& last = stored_.try_emplace(key, INT_MIN).first->second;
        // Of several rows with the same key, the latest time remains: 1000 and 1200 leave 1200. A
        // row without a time counts as Zeit::Keine, which is later than any valid time.
        last = std::max(last, wkZeit.isNull() ? Zeit::Keine : wkZeit.toInt());
    }
    spPunchDB_.SetLocalReadSize(1);
}

// --- The cards ---

bool TPunchUpdate::Step() {
    if (!stand_) return false;
    for (int i = 0; i < ReadAhead && missing_.size() < BatchSize && !chipDB_.Eof(); ++i) {
        ProcessCard();
        chipDB_.Next();
    }
    StoreMissingPunches();
    return !chipDB_.Eof();
}

// Returns the field's time of day as a competition time.
int TPunchUpdate::ZeitOf(const char* field) const {
    const QTime uhrzeit = chipDB_.FieldByName(field).AsDateTime().time();
    // A missing time becomes 0, so it doesn't win when ProcessCard takes the later of two times.
    return uhrzeit.isValid() ? TWKZeit().Init(uhrzeit, SSMMSS, wk_.NullZeit).Wert : 0;
}

void TPunchUpdate::ProcessCard() {
    if (chipDB_.FieldByName(Chip::TbNr).AsInteger() != 1) return;
    const TZielLaeufer* const laeufer =
        stand_->FindLaeufer(chipDB_.FieldByName(Chip::IdNr).AsInteger());
    if (!laeufer || !check_->IsCardReadAfterRun(*laeufer) || !laeufer->Staffel->Kat ||
        laeufer->Staffel->IsReserve()) {
        return;
    }
    // If the card was read again since this update began, leaves the card to the next update.
    const std::pair times{chipDB_.FieldByName(Chip::ChipLesezeit).AsDateTime(),
                          chipDB_.FieldByName(Chip::ChipManzeit).AsDateTime()};
    if (times.first != laeufer->LeseZeit) return;
    // Remembers the card even if it is too old to be evaluated below. Otherwise, the next update
    // would take it for a new one. A card skipped above isn't remembered, so the next update does
    // see it as new.
    seen_.insert(laeufer->IdNr, times);
    // For an unknown runner, value() returns a pair of invalid times, which differs from the times
    // of a card that was read. Without seenBefore_, the time alone decides.
    const bool isNew = seenBefore_ && seenBefore_->value(laeufer->IdNr) != times;
    const int zeit = std::max(ZeitOf(Chip::ChipLesezeit), ZeitOf(Chip::ChipManzeit));
    // With a FirstLesezeit of 1:00:00, cards from 0:59:45 on are checked. Checking a card twice
    // does no harm, since punches already stored aren't added again.
    if (!isNew && zeit < counts_.FirstLesezeit - Overlap) return;
    ++counts_.AnzChips;
    counts_.LastLesezeit = std::max(counts_.LastLesezeit, zeit);
    UpdateChip(*laeufer);
}

void TPunchUpdate::UpdateChip(const TZielLaeufer& laeufer) {
    // For a class without radio controls, this adds an empty list to the map.
    const std::vector<TControl>& controls = controls_[laeufer.Staffel->KatNr];
    if (stations_.empty() && controls.empty()) return;
    chip_.IdNr = laeufer.IdNr;
    // chip_ is reused for each card. It must hold the current one before punches are collected,
    // since CollectIfMissing takes the chip number from it.
    chip_.ReadFromRecords(chipDB_);
    chip_.Check({laeufer.Bahn->Sollposten, laeufer.Start, laeufer.Ziel});

    counts_.AnzStempel += static_cast<int>(stations_.size() + controls.size());
    for (const TOpTypRow& station : stations_) {
        for (const auto& [opTyp, member] : StationPunches) {
            const TStempelRec& punch = chip_.*member;
            if (opTyp != station.opTyp || punch.CodeNr != station.CodeNr) continue;
            CollectIfMissing(laeufer, opTyp, punch.CodeNr, punch.CodeZeit);
        }
    }
    for (const TControl& control : controls) {
        if (control.LNr != laeufer.Leg()) continue;
        CollectIfMissing(laeufer, OpTyp::Control, control.CodeNr,
                         chip_.GetCodeNrZeit(control.CodeNr));
    }
}

// --- The rows ---

// Returns false if the stored time is from a test before the start, and wkZeit from the run.
static bool MayBeOfSameRun(int storedZeit, int wkZeit, int start) {
    // With a start at 3600, a stored 3000 doesn't stand for a punch at 4000, which is therefore
    // added. A stored 3700 does, and so does 3000 for a punch at 3100. If the start is unknown,
    // any stored time will do.
    return start >= Zeit::Keine || storedZeit > start || wkZeit <= start;
}

void TPunchUpdate::CollectIfMissing(const TZielLaeufer& laeufer, int opTyp, int codeNr,
                                    int wkZeit) {
    if (wkZeit >= Zeit::Keine) return;
    const TSpPunch punch{laeufer.Staffel->IdNr, laeufer.Leg(), opTyp, codeNr, chip_.ChipNr, wkZeit};
    const bool byChip = xtraLegs_.contains({laeufer.Staffel->KatNr, punch.LNr});
    // The chip is the last part of the key, so the bounds INT_MIN and INT_MAX cover the rows of
    // all chips for this team, leg, type and code. In an extra leg, both bounds are the same key.
    const TRowKey first{punch.StIdNr, punch.LNr, opTyp, codeNr, byChip ? punch.ChipNr : INT_MIN};
    TRowKey last = first;
    last.back() = byChip ? punch.ChipNr : INT_MAX;
    const bool isStored =
        std::any_of(stored_.lower_bound(first), stored_.upper_bound(last), [&](const auto& row) {
            return MayBeOfSameRun(row.second, wkZeit, laeufer.Start);
        });
    if (!isStored) missing_.push_back({punch, byChip, laeufer.Start});
}

// Stores the missing punches, except those that the server has received meanwhile.
void TPunchUpdate::StoreMissingPunches() {
    if (missing_.empty()) return;
    int inserted = 0;
    TTableTransaction transaction(spPunchDB_);
    spPunchDB_.Refresh();
    // This empties missing_ before the first insert, and chipDB_ has already moved on. So another
    // Step can't make up for a failure in this loop.
    for (const auto& [punch, byChip, start] : std::exchange(missing_, {})) {
        const std::optional<int> last = LastSpPunchZeit(spPunchDB_, punch, byChip);
        if (last && MayBeOfSameRun(*last, punch.WKZeit, start)) continue;
        AppendUnpostedSpPunch(spPunchDB_, punch);
        PostWithNewIdNr(spPunchDB_);
        ++inserted;
    }
    transaction.Commit();
    // Rows count only after the commit, so a failed transaction leaves the number unchanged.
    counts_.AnzStempelUpdates += inserted;
}
