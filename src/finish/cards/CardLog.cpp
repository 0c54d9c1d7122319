#include "finish/cards/CardLog.h"

#include "data/competition/QVWKDaten.h"
#include "data/rules/TableChanges.h"
#include "data/schema/FieldNames.h"
#include "finish/cards/SameCard.h"
#include "tables/dataset/RecordReader.h"

std::set<int> FindLogRecordIdNrs(TKarteiTable& log, const char* index, int value) {
    std::set<int> entries;
    log.SetIndexName(index);
    log.SetRange({value}, {value});
    for (TRecordReader entry(log); entry.Next();) {
        entries.insert(entry[Chip::RecordIdNr].toInt());
    }
    log.SetIndexName({});
    return entries;
}

// Finds the log entry with the same card and run as `card`, and makes it the current record.
// Returns false if there is none.
static bool LocateLogEntryOfRun(const TQVWKDaten& wk, TKarteiTable& log, const TChipSatz& card) {
    for (const int recordIdNr : FindLogRecordIdNrs(log, Chip::ByChipNr, card.ChipNr)) {
        TChipSatz entry(wk, recordIdNr);
        if (entry.ReadFromDB(log) && IsSameRun(entry, card) && IsSameRun(card, entry) &&
            IsRepeat(entry, card)) {
            return true;
        }
    }
    return false;
}

// --- The runners ---

void WriteRunnersToChipLog(TKarteiTable& log, const std::vector<TLogEntryRunner>& cards) {
    // The index lacks the card number, so the loop compares it after Locate().
    const QString key = Keys(Chip::RecordIdNr, Chip::TbNr);
    for (const TLogEntryRunner& card : cards) {
        TryChanges(log, [&] {
            for (int tbNr = 1; log.Locate(key, QVariantList{card.RecordIdNr, tbNr}); ++tbNr) {
                if (log.FieldByName(Chip::ChipNr).AsInteger() != card.ChipNr) break;
                log.Edit();
                log.FieldByName(Chip::IdNr).SetValue(card.IdNr);
                log.Post();
            }
        });
    }
}

TOutcome WriteRunnersToChipLog(TQVWKDaten& wk, const std::vector<TLogEntryRunner>& cards) {
    if (cards.empty()) return {};
    return RunUnattended(LockWait, [&] {
        TKarteiTable log;
        wk.CheckChipLogDB(0, log);
        log.Open();
        TTableTransaction transaction(log);
        WriteRunnersToChipLog(log, cards);
        transaction.Commit();
    });
}

// --- The memory of a reader ---

void TMemoryCards::WriteMissingTo(TKarteiTable& log, const std::vector<TChipSatz>& cards) {
    log.Open();
    TTableTransaction transaction(log);
    std::map<int, TLogEntryRunner> entries;
    for (const TChipSatz& card : cards) {
        if (!LocateLogEntryOfRun(wk_, log, card)) {
            TChipSatz entry = card;
            entry.IdNr = LogIdNr::Nobody;
            entry.WriteToDB(log, true);
        }
        if (log.FieldByName(Chip::IdNr).AsInteger() == LogIdNr::Nobody) {
            const int recordIdNr = log.FieldByName(Chip::RecordIdNr).AsInteger();
            entries[card.IdNr] = {recordIdNr, card.ChipNr, LogIdNr::Nobody};
        }
    }
    transaction.Commit();
    entries_ = std::move(entries);
}

void TMemoryCards::Log(const std::vector<TChipSatz>& cards) {
    const TOutcome outcome = RunUnattended(LockWait, [&] {
        TKarteiTable log;
        wk_.CheckChipLogDB(0, log);
        WriteMissingTo(log, cards);
    });
    if (outcome) return;
    qWarning() << outcome.Error;
    TKarteiTable log;
    wk_.CheckNotfallChipLogDB(0, log);
    WriteMissingTo(log, cards);
    entries_.clear(); // no runners are written to the emergency log
}

void TMemoryCards::QueueRunnerToLog(int cardIdNr, int runnerIdNr) {
    const auto entry = entries_.find(cardIdNr);
    if (entry == entries_.end()) return;
    runnersToLog_.push_back(entry->second);
    runnersToLog_.back().IdNr = runnerIdNr;
}
