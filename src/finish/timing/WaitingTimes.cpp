#include "finish/timing/WaitingTimes.h"

#include "data/rules/TableChanges.h"
#include "data/rules/times/RaceDay.h"
#include "data/schema/OLTables.h"
#include "framework/controls/forms/Unattended.h"
#include "framework/tabledb/DBTables.h"

namespace {

constexpr char EntryTable[] = "ZeitLog"; // has the layout of a finish log
constexpr int ByDazetag = 1;             // FCode of a stored punch whose IsDazetag is set

// The entry contains a time of day: the competition's zero time may change while the entry waits.
TLogRow EntryOf(const TMeasuredTime& time, int nullzeit) {
    TLogRow entry{{.StartNr = time.StartNr, .LNr = time.LNr}};
    entry.Zeit = time.Zeit + time.Nullzeit.value_or(nullzeit);
    entry.ChipCnt = time.Flags;
    entry.Lesezeit = time.Lesezeit;
    return entry;
}

TLogRow EntryOf(const TFinishPunch& punch, int) {
    TLogRow entry{{.ChipNr = punch.ChipNr,
                   .CodeNr = punch.CodeNr,
                   .ChipStempel = punch.CodeZeit,
                   .ChipStempelTag = punch.CodeTag}};
    entry.FCode = punch.IsDazetag ? ByDazetag : 0;
    entry.Lesezeit = punch.Lesezeit;
    return entry;
}

TMeasuredTime TimeOf(const TLogRow& entry) {
    return {.Zeit = entry.Zeit,
            .Flags = entry.ChipCnt,
            .StartNr = entry.StartNr,
            .LNr = entry.LNr,
            .Lesezeit = entry.Lesezeit,
            .Nullzeit = 0,
            .MayBeStored = true};
}

TFinishPunch PunchOf(const TLogRow& entry) {
    return {.ChipNr = entry.ChipNr,
            .CodeNr = entry.CodeNr,
            .CodeTag = entry.ChipStempelTag.value_or(-1),
            .CodeZeit = entry.ChipStempel,
            .IsDazetag = entry.FCode == ByDazetag,
            .Lesezeit = entry.Lesezeit};
}

} // namespace

int TWaitingTimes::TimeCount() const {
    return static_cast<int>(std::ranges::count_if(items_, [](const TWaiting& waiting) {
        return std::holds_alternative<TMeasuredTime>(waiting.Item);
    }));
}

// Times that get a bib number here also get new entries on the disk, since the old ones lack it.
void TWaitingTimes::MoveItemsFrom(TWaitingTimes& held,
                                  const std::function<void(TMeasuredTime&)>& assignStartNr) {
    for (TWaiting& waiting : std::exchange(held.items_, {})) {
        TMeasuredTime* const time = std::get_if<TMeasuredTime>(&waiting.Item);
        if (time && time->StartNr <= 0) {
            assignStartNr(*time);
            time->MayBeStored = waiting.EntryNr > 0;
            if (waiting.EntryNr > 0) storedEntryNrs_.push_back(std::exchange(waiting.EntryNr, -1));
        }
        items_.push_back(std::move(waiting));
    }
}

// --- Entries on this PC's disk. Their table is closed between accesses ---

bool TWaitingTimes::AreAllOnDisk() const {
    return std::ranges::all_of(items_, [](const TWaiting& waiting) { return waiting.EntryNr > 0; });
}

bool TWaitingTimes::OpenEntries(TKarteiTable& entries, bool create) const {
    LinkTableToFolder(entries, wk_.GetAktLogVerz());
    entries.SetTableName(EntryTable);
    if (!entries.Exists()) {
        if (!create) return false;
        CreateFinishLogDB(entries.DatabaseName(), EntryTable);
    }
    entries.Open();
    return true;
}

void TWaitingTimes::UpdateDiskCopy() noexcept {
    if (storedEntryNrs_.empty() && AreAllOnDisk()) return;
    const TOutcome outcome = RunUnattended(LockWait, [this] {
        TKarteiTable entries;
        OpenEntries(entries, true);
        TTableTransaction transaction(entries);
        std::vector<int> numbers;
        for (const TWaiting& waiting : items_) {
            numbers.push_back(waiting.EntryNr);
            if (waiting.EntryNr > 0) continue;
            const TLogRow entry = std::visit(
                [this](const auto& item) { return EntryOf(item, wk_.NullZeit); }, waiting.Item);
            entries.Append();
            entry.WriteTo(entries);
            PostWithNewIdNr(entries);
            numbers.back() = entries.FieldByName(FinishLog::IdNr).AsInteger();
        }
        for (const int entryNr : storedEntryNrs_) {
            if (entries.Locate(FinishLog::IdNr, entryNr)) entries.Delete();
        }
        transaction.Commit();
        for (std::size_t i = 0; i < items_.size(); ++i) items_[i].EntryNr = numbers[i];
        storedEntryNrs_.clear();
    });
    if (!outcome) qWarning().noquote() << outcome.Error;
}

void TWaitingTimes::RecoverItemsFromDisk() noexcept {
    const TOutcome outcome = RunUnattended(LockWait, [this] {
        TKarteiTable entries;
        if (!OpenEntries(entries, false)) return;
        const TRaceDay race(wk_);
        for (const TLogRow& entry : TLogRow::ReadAll(entries)) {
            const bool isOwn = std::ranges::count(items_, entry.IdNr, &TWaiting::EntryNr) > 0 ||
                               std::ranges::count(storedEntryNrs_, entry.IdNr) > 0;
            if (isOwn || !race.IsOfRace(entry.Lesezeit)) continue;
            TWaiting waiting{TimeOf(entry), entry.IdNr};
            if (!entry.HasZeit()) waiting.Item = PunchOf(entry);
            items_.push_back(waiting);
        }
    });
    if (!outcome) qWarning().noquote() << outcome.Error;
}

// --- Storing in the finish log ---

void TWaitingTimes::Store(TFinishLog& log, std::vector<TFinishLog::TStored>& stored) {
    // If the folder doesn't answer, the user may kill the program. So the items are saved on this
    // PC first.
    if (!log.IsNotfallModus() && wk_.IsRemote()) UpdateDiskCopy();
    const auto keep = qScopeGuard([this] { UpdateDiskCopy(); });
    StoreItems(log, stored);
}

void TWaitingTimes::StoreItems(TFinishLog& log, std::vector<TFinishLog::TStored>& stored) {
    std::exception_ptr punchFailure;
    for (auto waiting = items_.begin(); waiting != items_.end();) {
        TMeasuredTime* const time = std::get_if<TMeasuredTime>(&waiting->Item);
        if (!time && punchFailure) {
            ++waiting;
            continue;
        }
        // Another window may have found this time on the disk and stored it already.
        if (time) time->MayBeStored |= waiting->EntryNr > 0;
        try {
            stored.push_back(time ? log.AppendFinishLog(*time)
                                  : log.MergeChipPunch(std::get<TFinishPunch>(waiting->Item)));
            if (waiting->EntryNr > 0) storedEntryNrs_.push_back(waiting->EntryNr);
            waiting = items_.erase(waiting);
        } catch (...) {
            if (time) {
                time->MayBeStored = true;
                throw;
            }
            punchFailure = std::current_exception();
        }
    }
    if (punchFailure) std::rethrow_exception(punchFailure);
}
