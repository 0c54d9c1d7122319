// Rows of a table of punches on their way to another PC. The table has IdNr as its primary key and
// the field TransOK, which is set once a row has arrived, unless it has changed meanwhile. Until
// then the row is claimed and counts as sent; whoever restarts the program sends it again.
//
// Rows go out in the order of their IdNr, as they are stored at that moment. When one fails, all
// that wait have failed; the owner tries them again when IsRetryDue says so. Nothing makes the
// caller wait, and no box is shown.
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

    // The table must outlive it. It is moved, opened where it is closed, and closed after a
    // failure.
    TTransferQueue(TKarteiTable& table, TEncodeRow recordOf, TSend send);
    ~TTransferQueue() override;

    // A row that is transferred, or that another queue of this program is sending, is left out,
    // unless it is wanted again.
    void Add(int idNr, bool again = false);
    void ResendFailed(); // again, but for rows that were transferred before
    void DiscardFailed() { unsent_.clear(); }
    bool IsIdle() const { return wanted_.empty() && inFlight_ == 0 && failed_.empty(); }
    bool IsRetryDue(); // idle, and two seconds since it was last true
    bool IsDone() const { return IsIdle() && claims_.empty() && unsent_.empty(); } // all is marked
    void Close(); // marks what has arrived; nothing more is sent or told

    // Takes away those that any queue of the program has sent. The table is moved.
    static void RemoveSentIdNrs(TKarteiTable& table, std::set<int>& idNrs);

    TEvent<int /*idNr*/, const QByteArray& /*record*/> OnSent;
    // Those rows don't count as sent, although OnSent may have been told.
    TEvent<const QByteArray& /*the first record*/, const std::set<int>& /*idNrs*/> OnFailed;
    TEvent<> OnDone; // nothing waits, and nothing has failed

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
    static TClaim ClaimOf(const TKarteiTable& table, int idNr, const QString& hash);
    void AddClaim(const TRow& row);
    void RemoveClaim(const TRow& row);

    void ScheduleStep(int milliseconds);
    void Step();
    bool RunWithTable(const std::function<void()>& work);
    std::vector<TRow> ReadNextRows();
    void HandleSendState(const TRowPtr& row, TRecordSender::TState state);
    void ReportFailed();
    bool MarkArrived();

    TKarteiTable& table_;
    const TEncodeRow encodeRow_;
    const TSend send_;
    std::map<int, bool> wanted_;   // IdNr → again
    int inFlight_ = 0;             // not written yet
    std::vector<TRowPtr> arrived_; // until they are marked
    std::vector<TRowPtr> failed_;  // until that is told
    std::set<int> unsent_;         // of ResendFailed
    std::vector<TClaim> claims_;
    QTimer step_;
    QDeadlineTimer nextTry_;
    bool isBusy_ = false; // the end hasn't been told yet
    bool isClosed_ = false;
};
