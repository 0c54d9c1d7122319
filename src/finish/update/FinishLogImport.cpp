#include "finish/update/FinishLogImport.h"

#include "data/rules/TableChanges.h"
#include "data/rules/XtraLNr.h"

static constexpr int AnyChip = 0;

TFinishLogImport::TFinishLogImport(const TQVWKDaten& wk)
    : race_(wk),
      teams_(wk),
      logDB_(wk.aktWKVerz, FinishLog::Table),
      teilnDB_(wk.aktWKVerz, Teiln::Table),
      teilnStDB_(wk.aktWKVerz, TeilnSt::Table) {
    for (TKarteiTable* table : {&logDB_, &teilnDB_, &teilnStDB_}) table->Open();
    teams_.Open();
    ReadRows(); // before a transaction, so that no other PC waits
}

// --- What the finish log has ---

// Rows of older versions have no Lesezeit. Their key has the station's code instead.
TFinishLogImport::TKey TFinishLogImport::TimeKey(const TLogRow& row) {
    if (row.Lesezeit.isValid()) return {row.Lesezeit.toMSecsSinceEpoch(), row.Zeit, 0, 0};
    return {0, row.Zeit, 0, row.CodeNr};
}

TFinishLogImport::TKey TFinishLogImport::PunchKey(const TLogRow& row, int chipNr) {
    return {0, Zeit::Keine, chipNr, row.ChipStempel};
}

// A row with only a punch may get its time later, so rows are indexed by time and by punch. A
// corrected row may have another runner's card number, so its punch is also indexed without this
// number.
void TFinishLogImport::IndexRow(const TLogRow& row) {
    if (row.IsMeasured()) stored_.try_emplace(TimeKey(row), row);
    if (row.ChipStempel >= Zeit::Keine) return;
    stored_.try_emplace(PunchKey(row, row.ChipNr), row);
    if (row.ChipCnt & LogFlag::Corrected) stored_.try_emplace(PunchKey(row, AnyChip), row);
}

const TLogRow* TFinishLogImport::FindStored(const TLogRow& logRow) const {
    const std::vector<TKey> keys =
        logRow.IsMeasured()
            ? std::vector{TimeKey(logRow)}
            : std::vector{PunchKey(logRow, logRow.ChipNr), PunchKey(logRow, AnyChip)};
    for (const TKey& key : keys) {
        if (const auto found = stored_.find(key); found != stored_.end()) return &found->second;
    }
    return nullptr;
}

void TFinishLogImport::ReadRows() {
    logDB_.Refresh();
    const TChangeMark mark = ChangeMark(logDB_);
    if (mark_ == mark) return;
    logDB_.PrefetchAll();
    stored_.clear();
    for (const TLogRow& row : TLogRow::ReadAll(logDB_)) IndexRow(row);
    mark_ = mark;
}

// --- One time ---

// Adds the card's owner to a row without a bib number, and the runner's card to any other row.
void TFinishLogImport::CompleteRow(TLogRow& row, bool isOfRace) {
    if (row.StartNr <= 0) {
        if (!isOfRace) return;
        const std::vector<TChipOwner> owners = teams_.FindChipOwners(row.ChipNr);
        const int zeit = row.HasZeit() ? row.Zeit : race_.ZeitAt(row.Lesezeit);
        if (const TChipOwner* const owner = FindOwnerAt(owners, zeit)) {
            row.StartNr = owner->StartNr;
            row.LNr = owner->LNr;
        }
        return;
    }
    teams_.Read(row.StartNr);
    const TRaceTeam* const team = teams_.Find(row.StartNr);
    if (!team) return;
    if (const TLegOfLNr split = SplitLNr(row.LNr); split.XtraNr == 0 && !team->HasXtra(split.Leg)) {
        row.LNr = split.Leg;
    }
    if (teilnStDB_.Locate(Keys(TeilnSt::StIdNr, TeilnSt::LNr), QVariantList{team->IdNr, row.LNr})) {
        const int chipNr = teilnStDB_.FieldByName(TeilnSt::ChipNr).AsInteger();
        if (chipNr > 0) row.ChipNr = chipNr;
    }
}

// The stored finish has priority if people have typed or corrected it, or if the imported time was
// only computed.
bool TFinishLogImport::KeepsStoredFinish(const TLogRow& row) const {
    if (!row.HasZeit() || teams_.StoredZielOf(row) == Zeit::Keine) return false;
    if (teams_.MatchesStoredZiel(row)) return false;
    return !row.IsMeasured() || std::ranges::none_of(stored_, [&](const auto& entry) {
        const TLogRow& other = entry.second;
        const bool isBefore = !row.Lesezeit.isValid() || other.Lesezeit <= row.Lesezeit ||
                              other.AssignedBy() == TAssignedBy::Guess;
        return isBefore && other.IsOfRunner(row) && !(other.ChipCnt & LogFlag::Corrected) &&
               teams_.MatchesStoredZiel(other);
    });
}

// Null and 0 count as equal, and so do legs 200 and 2: 200 means that the runner of leg 2 isn't
// known yet.
bool TFinishLogImport::WasRunnerOrLegFinishChanged(const TLogRow& stored, const TLogRow& logRow) {
    const auto runner = [](const TLogRow& row) {
        return std::pair(std::max(row.StartNr, 0), SortLNr(std::max(row.LNr, 0)));
    };
    if (runner(stored) != runner(logRow)) return true;
    if (!stored.HasZeit() || stored.FCode != LogFehler::None) return false;
    return std::ranges::none_of(stored_, [&](const auto& entry) {
        return entry.second.IsOfRunner(stored) && teams_.MatchesStoredZiel(entry.second);
    });
}

TFinishLogImport::TImported TFinishLogImport::ImportLogZeit(TDataSet& notfallLogDB) {
    TLogRow row = TLogRow::ReadFrom(notfallLogDB);
    const TLogRow* const found = FindStored(row);
    const bool isOfRace = race_.IsOfRace(row.Lesezeit);
    CompleteRow(row, isOfRace);
    if (found) {
        teams_.Read(found->StartNr);
        return {*found, WasRunnerOrLegFinishChanged(*found, row) ? stChanged : stFound};
    }
    teams_.Read(row.StartNr);
    if (!isOfRace && teams_.StoredZielOf(row) != Zeit::Keine) return {row, stOtherDay};

    const bool keepsFinish = KeepsStoredFinish(row);
    keepsFinish ? teams_.CheckAndCompleteRow(row) : teams_.ApplyLegResult(row);
    // The log may already have a row with the runner's finish punch, from his card. Then adds the
    // measured time to this row.
    const auto punch = row.IsMeasured() ? stored_.find(PunchKey(row, row.ChipNr)) : stored_.end();
    const bool hasPunchRow = punch != stored_.end() && !punch->second.IsMeasured() &&
                             logDB_.Locate(FinishLog::IdNr, punch->second.IdNr);
    hasPunchRow ? logDB_.Edit() : logDB_.Append();
    row.WriteTo(logDB_);
    hasPunchRow ? logDB_.Post() : PostWithNewIdNr(logDB_);
    if (hasPunchRow) stored_.erase(punch);
    row = TLogRow::ReadFrom(logDB_);
    IndexRow(row);
    return {row, keepsFinish ? stKeepsFinish : stInserted};
}

std::vector<TFinishLogImport::TImported>
TFinishLogImport::ImportRecords(TDataSet& notfallLogDB, std::span<const int> idNrs) {
    TTableCursor log(logDB_), teams(teilnDB_), runners(teilnStDB_), cards(teams_.Cards());
    TTableTransaction transaction({&log, &teams, &runners, &cards});
    teams_.Open();
    teilnDB_.Refresh();
    teilnStDB_.Refresh();
    ReadRows();
    std::vector<TImported> imported;
    try {
        for (const int idNr : idNrs) {
            if (notfallLogDB.Locate(FinishLog::IdNr, idNr)) {
                imported.push_back(ImportLogZeit(notfallLogDB));
            }
        }
    } catch (...) {
        TryChanges(logDB_, [this] { logDB_.Cancel(); });
        throw;
    }
    transaction.Commit();
    return imported;
}
