// Rows of a table of punches on their way to another PC. The table has IdNr as its primary key and
// the field TransOK, which is set once a row has been written, unless it has changed meanwhile.
//
// Rows go out in the order of their IdNr, as they are stored at that moment. When one fails, all
// that wait are given up. Nothing makes the caller wait, and no box is shown.
#pragma once

#include "finish/transfer/RecordSender.h"
#include "tables/engine/KarteiTable.h"

#include <map>

class TTransferQueue : public QObject {
public:
    using TRecordOf = std::function<QByteArray(const TDataSet& row)>;
    using TSend = std::function<void(const QByteArray& record, TRecordSender::TDone done)>;

    // The table must outlive it. It is moved, opened where it is closed, and closed after a
    // failure.
    TTransferQueue(TKarteiTable& table, TRecordOf recordOf, TSend send);
    ~TTransferQueue() override;

    // A row that is transferred, or that another queue of this program is sending, is left out,
    // unless it is wanted again.
    void Add(int idNr, bool again = false);
    bool IsIdle() const { return wanted_.empty() && inFlight_ == 0; }
    void Close(); // marks what has been written; nothing more is sent or told

    TEvent<int /*idNr*/, const QByteArray& /*record*/> OnSent;
    TEvent<const QByteArray& /*the first of them*/> OnFailed;
    TEvent<> OnDone; // nothing waits, and nothing has failed

private:
    struct TRow {
        int IdNr;
        QString Hash;
        QByteArray Record;
    };

    void StepAfter(int milliseconds);
    void Step();
    bool WithTable(const std::function<void()>& work);
    std::vector<TRow> TakeRows();
    void Written(const TRow& row, bool ok);
    bool MarkWritten();
    QString ClaimOf(const QString& hash) const;
    void Release(const TRow& row);

    TKarteiTable& table_;
    const TRecordOf recordOf_;
    const TSend send_;
    std::map<int, bool> wanted_; // IdNr → again
    int inFlight_ = 0;
    std::vector<TRow> written_, failed_; // of those in flight; the former until they are marked
    QStringList claims_;
    QTimer step_;
    bool isBusy_ = false; // the end hasn't been told yet
    bool isClosed_ = false;
};
