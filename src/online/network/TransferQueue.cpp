#include "online/network/TransferQueue.h"

#include "data/rules/TableChanges.h"
#include "data/schema/FieldNames.h"
#include "framework/controls/forms/Guard.h"
#include "framework/controls/forms/Unattended.h"

static constexpr int RetryTime = 1000; // ms, if the table can't be used
static constexpr int MarkTime = 1000;  // ms to collect arrived rows before marking them
static constexpr int SendAgainTime = 2000;
static constexpr std::size_t BatchSize = 50;

TTransferQueue::TTransferQueue(TKarteiTable& table, TEncodeRow recordOf, TSend send)
    : table_(table), encodeRow_(std::move(recordOf)), send_(std::move(send)) {
    step_.setSingleShot(true);
    Connect(&step_, &QTimer::timeout, this, [this] { Step(); });
}

TTransferQueue::~TTransferQueue() {
    for (const TClaim& claim : claims_) std::erase(AllClaims(), claim);
}

void TTransferQueue::Add(int idNr, bool resendsTransferred) {
    wanted_[idNr] |= resendsTransferred;
    isBusy_ = true;
    ScheduleStep(0);
}

void TTransferQueue::ResendFailed() {
    for (const int idNr : std::exchange(unsent_, {})) Add(idNr);
}

bool TTransferQueue::RestartRetryTimerIfDue() {
    if (!IsIdle() || !nextTry_.hasExpired()) return false;
    nextTry_.setRemainingTime(SendAgainTime);
    return true;
}

void TTransferQueue::Close() {
    isClosed_ = true;
    MarkArrivedRows();
}

// Keeps an earlier step that is already scheduled.
void TTransferQueue::ScheduleStep(int milliseconds) {
    if (!step_.isActive() || step_.remainingTime() > milliseconds) step_.start(milliseconds);
}

bool TTransferQueue::RunWithTable(const std::function<void()>& work) {
    const TOutcome outcome = RunUnattended(LockWait, [&] {
        table_.Active() ? table_.Refresh() : table_.Open();
        work();
    });
    if (!outcome) TryChanges(table_, [this] { table_.Close(); });
    return outcome.Ok;
}

// --- Claims ---

// Returns the rows that were sent but not yet marked as sent. All queues of the program share this
// list, since several windows may use the same log.
std::vector<TTransferQueue::TClaim>& TTransferQueue::AllClaims() {
    static std::vector<TClaim> claims;
    return claims;
}

TTransferQueue::TClaim TTransferQueue::BuildClaim(const TKarteiTable& table, int idNr,
                                                  const QString& hash) {
    return {table.DatabaseName() + '/' + table.TableName(), idNr, hash};
}

void TTransferQueue::ClaimRowForSending(const TRow& row) {
    claims_.push_back(BuildClaim(table_, row.IdNr, row.Hash));
    AllClaims().push_back(claims_.back());
}

void TTransferQueue::ReleaseClaimedRow(const TRow& row) {
    const auto release = [claim =
                              BuildClaim(table_, row.IdNr, row.Hash)](std::vector<TClaim>& from) {
        const auto place = std::ranges::find(from, claim);
        // A claim marks a row as being sent. If the row is being sent twice, one of its two claims
        // stays.
        if (place != from.end()) from.erase(place);
    };
    release(claims_);
    release(AllClaims());
}

void TTransferQueue::ExcludeSentIdNrs(TKarteiTable& table, std::set<int>& idNrs) {
    for (const TClaim& claim : AllClaims()) {
        if (claim.Table == BuildClaim(table, 0, {}).Table && idNrs.contains(claim.IdNr) &&
            table.Locate(PunchLog::IdNr, claim.IdNr) && table.RecordHash() == claim.Hash) {
            idNrs.erase(claim.IdNr);
        }
    }
}

// --- Sending ---

// Sends one batch at a time, so that no later row arrives after an earlier one has failed.
void TTransferQueue::Step() {
    if (isClosed_) return;
    if (!failed_.empty()) StopAndReportFailed();
    if (inFlight_ > 0) return;
    MarkArrivedRows();
    std::vector<TRow> rows;
    if (!wanted_.empty() && !RunWithTable([&] { rows = ReadNextRows(); }))
        return ScheduleStep(RetryTime);
    if (rows.empty()) {
        if (!arrived_.empty()) ScheduleStep(RetryTime); // they couldn't be marked
        if (std::exchange(isBusy_, false)) OnDone();
        return;
    }
    inFlight_ = static_cast<int>(rows.size());
    for (const TRow& each : rows) {
        ClaimRowForSending(each);
        unsent_.erase(each.IdNr);
        send_(each.Record, [self = QPointer(this),
                            row = std::make_shared<TRow>(each)](TRecordSender::TState state) {
            if (self && !self->isClosed_) self->HandleSendState(row, state);
        });
    }
}

std::vector<TTransferQueue::TRow> TTransferQueue::ReadNextRows() {
    std::vector<TRow> rows;
    auto next = wanted_.begin();
    for (; next != wanted_.end() && rows.size() < BatchSize; ++next) {
        const auto [idNr, again] = *next;
        if (!table_.Locate(PunchLog::IdNr, idNr)) continue;
        const QString hash = table_.RecordHash();
        const bool isClaimed = std::ranges::count(AllClaims(), BuildClaim(table_, idNr, hash)) > 0;
        const bool isDone = isClaimed || table_.FieldByName(PunchLog::TransOK).AsBoolean();
        if (again || !isDone) rows.push_back({idNr, hash, encodeRow_(table_), again});
    }
    wanted_.erase(wanted_.begin(), next);
    return rows;
}

void TTransferQueue::HandleSendState(const TRowPtr& row, TRecordSender::TState state) {
    if (!row->IsWritten && --inFlight_ == 0) ScheduleStep(0);
    const bool isNews = !std::exchange(row->IsWritten, true);
    switch (state) {
    case TRecordSender::Written:
        if (isNews) OnSent(row->IdNr, row->Record);
        break;
    case TRecordSender::Arrived:
        arrived_.push_back(row);
        ScheduleStep(MarkTime);
        break;
    case TRecordSender::Failed:
        failed_.push_back(row);
        ScheduleStep(0);
        break;
    }
}

void TTransferQueue::StopAndReportFailed() {
    const std::vector<TRowPtr> failed = std::exchange(failed_, {});
    std::set<int> idNrs;
    for (const TRowPtr& row : failed) {
        ReleaseClaimedRow(*row);
        if (!row->IsResend) idNrs.insert(row->IdNr);
    }
    for (const auto& [idNr, again] : std::exchange(wanted_, {})) {
        if (!again) idNrs.insert(idNr);
    }
    unsent_.insert(idNrs.begin(), idNrs.end());
    isBusy_ = false;
    OnFailed(failed.front()->Record, idNrs);
}

void TTransferQueue::MarkArrivedRows() {
    if (arrived_.empty()) return;
    const bool isMarked = RunWithTable([this] {
        TTableTransaction transaction(table_);
        table_.Refresh();
        TField& transOK = table_.FieldByName(PunchLog::TransOK);
        for (const TRowPtr& row : arrived_) {
            if (!table_.Locate(PunchLog::IdNr, row->IdNr) || transOK.AsBoolean() ||
                table_.RecordHash() != row->Hash) {
                continue;
            }
            table_.Edit();
            transOK.SetValue(true);
            table_.Post();
        }
        transaction.Commit();
    });
    if (!isMarked) return;
    for (const TRowPtr& row : std::exchange(arrived_, {})) ReleaseClaimedRow(*row);
}
