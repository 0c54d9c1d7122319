/*
 * Keeps new punches in a table and passes them to a transfer queue, while two collections in
 * memory track what is still open. StoreAndSend() writes the rows in one transaction, then enters
 * their IdNrs in unsent_ and unreportedPunches_ and queues them. The queue answers through
 * HandleSent(), HandleSendFailed() and HandleQueueDone(), which update both collections and raise
 * the events for the owner. Count() rebuilds the numbers from the table, because other windows may
 * have changed it.
 */
#include "online/client/PunchLog.h"

#include "data/rules/TableChanges.h"
#include "data/schema/FieldNames.h"
#include "data/schema/OLTables.h"
#include "framework/controls/forms/Unattended.h"
#include "platform/system/System.h"
#include "tables/dataset/RecordReader.h"

static constexpr int MaxUncounted = 5; // rows that other windows may add before Count() is called

TPunchLog::TPunchLog(TTransferQueue::TSend send)
    : queue_(Table, EncodeRow,
             [send = std::move(send)](QByteArray record, TRecordSender::TStateHandler report) {
                 // Encrypts only this by-value copy. HandleSent() and HandleSendFailed() decode
                 // the queue's record without decrypting it, so it has to stay plain there.
                 EncryptOnlineStempel(record);
                 send(record, std::move(report));
             }) {
    queue_.OnSent = [this](int idNr, const QByteArray& record) { HandleSent(idNr, record); };
    queue_.OnFailed = [this](const QByteArray& record, const std::set<int>& idNrs) {
        HandleSendFailed(record, idNrs);
    };
    queue_.OnDone = [this] { HandleQueueDone(); };
}

// --- The table ---

void TPunchLog::Open() {
    // An open table is refreshed, so that rows added by other windows are seen.
    Table.Active() ? Table.Refresh() : Table.Open();
}

void TPunchLog::CloseUntilNeeded() noexcept {
    if (Table.Active()) TryChanges(Table, [this] { Table.Close(); });
}

void TPunchLog::Close() noexcept {
    // The queue works on the same table, so it is closed first.
    queue_.Close();
    CloseUntilNeeded();
}

QByteArray TPunchLog::EncodeRow(const TDataSet& row) {
    const auto value = [&](const char* field) { return row.FieldByName(field).AsInteger(); };
    return TOnlineStempelRec{
        ComputerName(),          value(PunchLog::opTyp),          value(PunchLog::ChipStempelP),
        value(PunchLog::ChipNr), value(PunchLog::ChipStempelTag), value(PunchLog::ChipStempel)}
        .ToBytes();
}

// If 5 punches are unsent and 2 of them are still unreported, the result is 3. After a failure
// unreportedPunches_ is empty, so all 5 count.
int TPunchLog::AnzNotTransferred() const {
    return static_cast<int>(std::ranges::count_if(
        unsent_, [this](int idNr) { return !unreportedPunches_.contains(idNr); }));
}

void TPunchLog::Count() {
    Open();
    // Collected in a local set, so that unsent_ keeps its former content if reading throws.
    std::set<int> unsent;
    for (TRecordReader row(Table); row.Next();) {
        if (!row[PunchLog::TransOK].toBool()) unsent.insert(row[PunchLog::IdNr].toInt());
    }
    TTransferQueue::ExcludeSentIdNrs(Table, unsent);
    unsent_ = std::move(unsent);
    // Drops punches that are no longer unsent, for example because another window has sent them.
    // Otherwise a later failure would report them as not sent.
    std::erase_if(unreportedPunches_,
                  [this](const auto& punch) { return !unsent_.contains(punch.first); });
    anzPunches_ = Table.RecordCount();
    OnCounted();
}

// The day is ignored: punches at the same time on two days give one entry.
QSet<int> TPunchLog::TimesAtControl(int codeNr) {
    Open();
    QSet<int> times;
    for (TRecordReader row(Table); row.Next();) {
        if (row[PunchLog::ChipStempelP].toInt() == codeNr)
            times += row[PunchLog::ChipStempel].toInt();
    }
    return times;
}

// Replaces a value that doesn't fit into 16 bits, which would prevent this punch and all later ones
// from being stored.
static int Int16ValueOr(int value, int fallback) {
    return value >= SHRT_MIN && value <= SHRT_MAX ? value : fallback;
}

void TPunchLog::StoreAndSend(std::span<const TOnlineStempelRec> punches) {
    std::map<int, TOnlineStempelRec> stored;
    try {
        Open();
        // With 100 known punches, 105 rows in the table are accepted, but 106 cause a new count.
        // Missing rows count in the same way as added ones.
        if (std::abs(Table.RecordCount() - anzPunches_) > MaxUncounted) Count();
        TTableTransaction transaction(Table);
        for (const TOnlineStempelRec& punch : punches) {
            Table.Append();
            InitPunchLogRec(Table);
            Table.FieldByName(PunchLog::opTyp).SetValue(punch.opTyp);
            Table.FieldByName(PunchLog::ChipStempelP).SetValue(Int16ValueOr(punch.CodeNr, 0));
            Table.FieldByName(PunchLog::ChipStempelTag).SetValue(Int16ValueOr(punch.CodeTag, -1));
            Table.FieldByName(PunchLog::ChipStempel).SetValue(punch.CodeZeit);
            Table.FieldByName(PunchLog::ChipNr).SetValue(punch.ChipNr);
            PostWithNewIdNr(Table);
            // The IdNr can be read only now, since PostWithNewIdNr() assigns it.
            stored.emplace(Table.FieldByName(PunchLog::IdNr).AsInteger(), punch);
        }
        transaction.Commit();
    } catch (...) {
        // The new punches enter the members only after the commit, so the caller can pass the same
        // punches again after a failure.
        TryChanges(Table, [this] { Table.Close(); });
        throw;
    }
    anzPunches_ += static_cast<int>(stored.size());
    for (const auto& [idNr, punch] : stored) unsent_.insert(idNr);
    // merge() moves the entries out of `stored`, so their number and IdNrs must be taken before.
    unreportedPunches_.merge(stored);
    // Also queues older punches that are still unsent, not just the new ones.
    SendUnsent();
    OnCounted();
}

// --- Sending ---

void TPunchLog::SendUnsent() {
    for (const int idNr : unsent_) queue_.Add(idNr);
}

void TPunchLog::Resend(const TResendChoice& choice, int nullZeit) {
    Count();
    if (choice.NurFehlende) {
        SendUnsent();
    } else {
        for (TRecordReader row(Table); row.Next();) {
            // Stations restart their time at midnight.
            const int uhrzeit = row[PunchLog::ChipStempel].toInt();
            // Moves times before nullZeit to the next day. If nullZeit is 18:00, a punch at 01:00
            // is compared as 25:00 and one at 19:00 stays as it is.
            if (choice.Matches(uhrzeit < nullZeit ? uhrzeit + Zeit::Tag : uhrzeit,
                               row[PunchLog::ChipStempelP].toInt(), row[PunchLog::ChipNr].toInt(),
                               nullZeit)) {
                queue_.Add(row[PunchLog::IdNr].toInt(), true);
            }
        }
    }
    // Stays false if nothing was queued. Otherwise the next failure of an ordinary transfer would
    // be taken for an aborted resend.
    isResending_ = !queue_.IsIdle();
}

void TPunchLog::HandleSent(int idNr, const QByteArray& record) {
    isFailing_ = false;
    // A resent punch may be in neither collection. Erasing then does nothing, but the punch is
    // still reported.
    unsent_.erase(idNr);
    unreportedPunches_.erase(idNr);
    OnPunch(TOnlineStempelRec::FromBytes(record), true);
    OnCounted();
}

void TPunchLog::HandleSendFailed(const QByteArray& record, const std::set<int>& idNrs) {
    isFailing_ = true;
    unsent_.insert(idNrs.begin(), idNrs.end());
    // Resets the flag at once, so that one resend is reported as aborted only once.
    if (std::exchange(isResending_, false)) {
        queue_.DiscardFailed();
        OnPunch(TOnlineStempelRec::FromBytes(record), false);
        OnResendAborted();
    }
    // The map is emptied before the first call of OnPunch, so each new punch is reported as unsent
    // once, however often sending fails. From then on AnzNotTransferred() includes it.
    for (const auto& [idNr, punch] : std::exchange(unreportedPunches_, {})) OnPunch(punch, false);
    OnCounted();
}

// If punches are still unsent, counts them again, since another window may have sent some.
void TPunchLog::HandleQueueDone() {
    isResending_ = false;
    unreportedPunches_.clear();
    // The result can be ignored: if counting fails while reading, unsent_ keeps its content.
    if (!unsent_.empty()) (void)RunUnattended(LockWait, [this] { Count(); });
}
