#include "online/network/TransferQueue.h"

#include "data/rules/TableChanges.h"
#include "data/schema/FieldNames.h"
#include "framework/controls/forms/Guard.h"
#include "framework/controls/forms/Unattended.h"

namespace {

constexpr int RetryTime = 1000; // milliseconds, when the table can't be used
constexpr std::size_t BatchSize = 50;

// The rows that any queue has sent and not marked yet: windows share the log of their PC.
QStringList& AllClaims() {
    static QStringList claims;
    return claims;
}

} // namespace

TTransferQueue::TTransferQueue(TKarteiTable& table, TRecordOf recordOf, TSend send)
    : table_(table), recordOf_(std::move(recordOf)), send_(std::move(send)) {
    step_.setSingleShot(true);
    Connect(&step_, &QTimer::timeout, this, [this] { Step(); });
}

TTransferQueue::~TTransferQueue() {
    for (const QString& claim : claims_) AllClaims().removeOne(claim);
}

void TTransferQueue::Add(int idNr, bool again) {
    wanted_[idNr] |= again;
    isBusy_ = true;
    StepAfter(0);
}

void TTransferQueue::Close() {
    isClosed_ = true;
    MarkWritten();
}

void TTransferQueue::StepAfter(int milliseconds) {
    if (!step_.isActive()) step_.start(milliseconds);
}

bool TTransferQueue::WithTable(const std::function<void()>& work) {
    const TOutcome outcome = RunUnattended(LockWait, [&] {
        table_.Active() ? table_.Refresh() : table_.Open();
        work();
    });
    if (!outcome) TryChanges(table_, [this] { table_.Close(); });
    return outcome.Ok;
}

// --- Claims ---

QString TTransferQueue::ClaimOf(const QString& hash) const {
    return table_.DatabaseName() + '/' + table_.TableName() + '/' + hash;
}

void TTransferQueue::Release(const TRow& row) {
    if (claims_.removeOne(ClaimOf(row.Hash))) AllClaims().removeOne(ClaimOf(row.Hash));
}

// --- Sending ---

// One batch at a time: a later row must not get through after an earlier one has failed.
void TTransferQueue::Step() {
    if (isClosed_ || inFlight_ > 0) return;
    const bool isMarked = MarkWritten();
    std::vector<TRow> rows;
    if (!wanted_.empty() && !WithTable([&] { rows = TakeRows(); })) return StepAfter(RetryTime);
    if (rows.empty()) {
        if (!isMarked) StepAfter(RetryTime);
        if (std::exchange(isBusy_, false)) OnDone();
        return;
    }
    inFlight_ = static_cast<int>(rows.size());
    for (const TRow& row : rows) {
        claims_ += ClaimOf(row.Hash);
        AllClaims() += claims_.last();
        send_(row.Record, [self = QPointer(this), row](bool ok) {
            if (self) self->Written(row, ok);
        });
    }
}

std::vector<TTransferQueue::TRow> TTransferQueue::TakeRows() {
    std::vector<TRow> rows;
    auto next = wanted_.begin();
    for (; next != wanted_.end() && rows.size() < BatchSize; ++next) {
        const auto [idNr, again] = *next;
        if (!table_.Locate(PunchLog::IdNr, idNr)) continue;
        const QString hash = table_.RecordHash();
        const bool isDone = table_.FieldByName(PunchLog::TransOK).AsBoolean() ||
                            AllClaims().contains(ClaimOf(hash));
        if (again || !isDone) rows.push_back({idNr, hash, recordOf_(table_)});
    }
    wanted_.erase(wanted_.begin(), next);
    return rows;
}

void TTransferQueue::Written(const TRow& row, bool ok) {
    if (isClosed_) return;
    (ok ? written_ : failed_).push_back(row);
    if (ok) Guarded([&] { OnSent(row.IdNr, row.Record); });
    if (--inFlight_ > 0) return;
    StepAfter(0);
    if (failed_.empty()) return;

    const std::vector<TRow> failed = std::exchange(failed_, {});
    for (const TRow& each : failed) Release(each);
    wanted_.clear();
    isBusy_ = false;
    MarkWritten();
    OnFailed(failed.front().Record);
}

bool TTransferQueue::MarkWritten() {
    if (written_.empty()) return true;
    const bool isMarked = WithTable([this] {
        TTableTransaction transaction(table_);
        table_.Refresh();
        TField& transOK = table_.FieldByName(PunchLog::TransOK);
        for (const TRow& row : written_) {
            if (!table_.Locate(PunchLog::IdNr, row.IdNr) || transOK.AsBoolean() ||
                table_.RecordHash() != row.Hash) {
                continue;
            }
            table_.Edit();
            transOK.SetValue(true);
            table_.Post();
        }
        transaction.Commit();
    });
    if (!isMarked) return false;
    for (const TRow& row : std::exchange(written_, {})) Release(row);
    return true;
}
