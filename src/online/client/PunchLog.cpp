#include "online/client/PunchLog.h"

#include "data/rules/TableChanges.h"
#include "data/schema/FieldNames.h"
#include "data/schema/OLTables.h"
#include "framework/controls/forms/Unattended.h"
#include "platform/system/System.h"
#include "tables/dataset/RecordReader.h"

static constexpr int MostUncounted = 5; // rows of other windows

TPunchLog::TPunchLog(TTransferQueue::TSend send)
    : queue_(Table, RecordOf,
             [send = std::move(send)](QByteArray record, TRecordSender::TReport report) {
                 EncryptOnlineStempel(record);
                 send(record, std::move(report));
             }) {
    queue_.OnSent = [this](int idNr, const QByteArray& record) { Sent(idNr, record); };
    queue_.OnFailed = [this](const QByteArray& record, const std::set<int>& idNrs) {
        Failed(record, idNrs);
    };
    queue_.OnDone = [this] { Done(); };
}

// --- The table ---

void TPunchLog::Open() {
    Table.Active() ? Table.Refresh() : Table.Open();
}

void TPunchLog::Rest() noexcept {
    if (Table.Active()) TryChanges(Table, [this] { Table.Close(); });
}

void TPunchLog::Close() noexcept {
    queue_.Close();
    Rest();
}

QByteArray TPunchLog::RecordOf(const TDataSet& row) {
    const auto value = [&](const char* field) { return row.FieldByName(field).AsInteger(); };
    return TOnlineStempelRec{
        ComputerName(),          value(PunchLog::opTyp),          value(PunchLog::ChipStempelP),
        value(PunchLog::ChipNr), value(PunchLog::ChipStempelTag), value(PunchLog::ChipStempel)}
        .ToBytes();
}

int TPunchLog::AnzNotTransferred() const {
    return static_cast<int>(
        std::ranges::count_if(unsent_, [this](int idNr) { return !untried_.contains(idNr); }));
}

void TPunchLog::Count() {
    Open();
    std::set<int> unsent;
    for (TRecordReader row(Table, QStringList{PunchLog::IdNr, PunchLog::TransOK}); row.Next();) {
        if (!row.Value(1).toBool()) unsent.insert(row.Value(0).toInt());
    }
    TTransferQueue::RemoveSent(Table, unsent);
    unsent_ = std::move(unsent);
    std::erase_if(untried_, [this](const auto& punch) { return !unsent_.contains(punch.first); });
    anzPunches_ = Table.RecordCount();
    OnCounted();
}

QSet<int> TPunchLog::TimesAt(int codeNr) {
    Open();
    QSet<int> times;
    TRecordReader row(Table, QStringList{PunchLog::ChipStempelP, PunchLog::ChipStempel});
    while (row.Next()) {
        if (row.Value(0).toInt() == codeNr) times += row.Value(1).toInt();
    }
    return times;
}

// What doesn't fit into its 16 bits must not keep the punch, and all behind it, out.
static int Small(int value, int otherwise) {
    return value >= SHRT_MIN && value <= SHRT_MAX ? value : otherwise;
}

void TPunchLog::Store(std::span<const TOnlineStempelRec> punches) {
    std::map<int, TOnlineStempelRec> stored;
    try {
        Open();
        if (std::abs(Table.RecordCount() - anzPunches_) > MostUncounted) Count();
        TTableTransaction transaction(Table);
        for (const TOnlineStempelRec& punch : punches) {
            Table.Append();
            InitPunchLogRec(Table);
            Table.FieldByName(PunchLog::opTyp).SetValue(punch.opTyp);
            Table.FieldByName(PunchLog::ChipStempelP).SetValue(Small(punch.CodeNr, 0));
            Table.FieldByName(PunchLog::ChipStempelTag).SetValue(Small(punch.CodeTag, -1));
            Table.FieldByName(PunchLog::ChipStempel).SetValue(punch.CodeZeit);
            Table.FieldByName(PunchLog::ChipNr).SetValue(punch.ChipNr);
            PostNumbered(Table);
            stored.emplace(Table.FieldByName(PunchLog::IdNr).AsInteger(), punch);
        }
        transaction.Commit();
    } catch (...) {
        TryChanges(Table, [this] { Table.Close(); });
        throw;
    }
    anzPunches_ += static_cast<int>(stored.size());
    for (const auto& [idNr, punch] : stored) unsent_.insert(idNr);
    untried_.merge(stored);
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
        TRecordReader row(Table, QStringList{PunchLog::IdNr, PunchLog::ChipStempel,
                                             PunchLog::ChipStempelP, PunchLog::ChipNr});
        while (row.Next()) {
            const int uhrzeit = row.Value(1).toInt(); // stations begin anew at midnight
            if (choice.Fits(uhrzeit < nullZeit ? uhrzeit + Zeit::Tag : uhrzeit,
                            row.Value(2).toInt(), row.Value(3).toInt(), nullZeit)) {
                queue_.Add(row.Value(0).toInt(), true);
            }
        }
    }
    isResending_ = !queue_.IsIdle();
}

void TPunchLog::Sent(int idNr, const QByteArray& record) {
    isFailing_ = false;
    unsent_.erase(idNr);
    untried_.erase(idNr);
    OnPunch(TOnlineStempelRec::FromBytes(record), true);
    OnCounted();
}

void TPunchLog::Failed(const QByteArray& record, const std::set<int>& idNrs) {
    isFailing_ = true;
    unsent_.insert(idNrs.begin(), idNrs.end());
    if (std::exchange(isResending_, false)) {
        queue_.GiveUpFailed();
        OnPunch(TOnlineStempelRec::FromBytes(record), false);
        OnResendAborted();
    }
    for (const auto& [idNr, punch] : std::exchange(untried_, {})) OnPunch(punch, false);
    OnCounted();
}

// What is left has been taken by another window, or wasn't chosen.
void TPunchLog::Done() {
    isResending_ = false;
    untried_.clear();
    if (!unsent_.empty()) (void)RunUnattended(LockWait, [this] { Count(); });
}
