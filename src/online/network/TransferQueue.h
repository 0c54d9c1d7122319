// Sends rows of a punch table to another PC. The table needs the primary key IdNr and the field
// TransOK. When a row has arrived, the queue sets TransOK, unless the row has changed meanwhile. If
// the program ends before that, the row is sent again later. While a queue sends a row, the
// program's other queues skip it.
//
// Rows are sent in the order of their IdNr. If a row fails, all waiting rows count as failed, and
// the owner retries them when RestartRetryTimerIfDue() returns true. No function blocks or shows a
// message box.
#pragma once

#include "finish/transfer/RecordSender.h"
#include "tables/engine/KarteiTable.h"

#include <map>
#include <set>

class TTransferQueue : public QObject {
public:
    using TEncodeRow = std::function<QByteArray(const TDataSet& row)>;
    using TSend =
        std::function<void(const QByteArray& record, TRecordSender::TStateHandler report)>;

    // The table must outlive the queue, which changes its current record, and opens and closes it.
    TTransferQueue(TKarteiTable& table, TEncodeRow recordOf, TSend send);
    ~TTransferQueue() override;

    // Ignores rows that are already transferred or being sent by another queue, unless
    // `resendsTransferred` is set.
    void Add(int idNr, bool resendsTransferred = false);
    void ResendFailed(); // except rows that were already transferred before
    void DiscardFailed() { unsent_.clear(); }
    bool IsIdle() const { return wanted_.empty() && inFlight_ == 0 && failed_.empty(); }
    bool RestartRetryTimerIfDue(); // two seconds after the last retry, if the queue is idle
    // Returns whether all rows are marked as transferred.
    bool IsDone() const { return IsIdle() && claims_.empty() && unsent_.empty(); }
    void Close(); // marks the arrived rows; sends and reports nothing more

    // Removes from `idNrs` the rows that a queue of this program has sent. Moves the table to
    // another record.
    static void ExcludeSentIdNrs(TKarteiTable& table, std::set<int>& idNrs);

    TEvent<int /*idNr*/, const QByteArray& /*record*/> OnSent;
    // Called if rows haven't arrived, even if OnSent was called for them.
    TEvent<const QByteArray& /*the first record*/, const std::set<int>& /*idNrs*/> OnFailed;
    TEvent<> OnDone; // no row is waiting or has failed

private:
    struct TRow {
        int IdNr;
        QString Hash;
        QByteArray Record;
        bool IsResend = false;
        bool IsWritten = false;
    };
    using TRowPtr = std::shared_ptr<TRow>;
    struct TClaim {
        QString Table;
        int IdNr;
        QString Hash;
        bool operator==(const TClaim&) const = default;
    };

    static std::vector<TClaim>& AllClaims();
    static TClaim BuildClaim(const TKarteiTable& table, int idNr, const QString& hash);
    void ClaimRowForSending(const TRow& row);
    void ReleaseClaimedRow(const TRow& row);

    void ScheduleStep(int milliseconds);
    void Step();
    bool RunWithTable(const std::function<void()>& work);
    std::vector<TRow> ReadNextRows();
    void HandleSendState(const TRowPtr& row, TRecordSender::TState state);
    void StopAndReportFailed();
    void MarkArrivedRows();

    TKarteiTable& table_;
    const TEncodeRow encodeRow_;
    const TSend send_;
    std::map<int, bool> wanted_;   // IdNrs to send; true: even if already transferred
    int inFlight_ = 0;             // rows not written yet
    std::vector<TRowPtr> arrived_; // rows to be marked as transferred
    std::vector<TRowPtr> failed_;  // rows to be reported by OnFailed
    std::set<int> unsent_;         // rows for ResendFailed()
    std::vector<TClaim> claims_;
    QTimer step_;
    QDeadlineTimer nextTry_;
    bool isBusy_ = false; // OnDone hasn't been called yet
    bool isClosed_ = false;
};
