// A table of punches that a client has taken, and their way to the server.
//
// A punch is on the disk as not transferred before it is sent, and is marked afterwards: a crash
// in between sends it twice at worst. A new one never overtakes those that wait. Several windows of
// a PC may have the same table.
#pragma once

#include "chips/punches/OnlineStempelRec.h"
#include "online/network/OLPunchResendDlg.h"
#include "online/network/TransferQueue.h"

#include <QSet>

#include <set>
#include <span>

class TPunchLog {
public:
    explicit TPunchLog(TTransferQueue::TSend send); // gets the records enciphered

    TKarteiTable Table; // the owner links it; it is opened when it is needed

    // When a punch is written, and once for a new one that can't be.
    TEvent<const TOnlineStempelRec&, bool /*isSent*/> OnPunch;
    TEvent<> OnResendAborted;
    TEvent<> OnCounted;

    int AnzPunches() const { return anzPunches_; }
    int AnzNotTransferred() const; // without those that are on their way for the first time
    bool IsIdle() const { return queue_.IsIdle(); }
    bool IsRetryDue() { return queue_.IsRetryDue(); } // time to send again
    bool IsDone() const { return queue_.IsDone(); } // what it has sent is marked in the table
    bool IsFailing() const { return isFailing_; }   // the last sending

    // These raise.
    void Count();
    QSet<int> TimesAtControl(int codeNr); // of day, of the punches at that control
    void Store(std::span<const TOnlineStempelRec> punches); // all or none, and sends
    void Resend(const TResendChoice& choice, int nullZeit);

    void SendUnsent();
    void ResendFailed() { queue_.ResendFailed(); } // only what it has tried to send
    void CloseUntilNeeded() noexcept;              // closes the table until it is needed
    void Close() noexcept;

private:
    void Open();
    static QByteArray EncodeRow(const TDataSet& row);
    void HandleSent(int idNr, const QByteArray& record);
    void HandleFailed(const QByteArray& record, const std::set<int>& idNrs);
    void HandleDone();

    TTransferQueue queue_;
    int anzPunches_ = 0;
    std::set<int> unsent_;
    std::map<int, TOnlineStempelRec>
        unreportedPunches_; // those of them that no line has told of yet
    bool isFailing_ = false;
    bool isResending_ = false;
};
