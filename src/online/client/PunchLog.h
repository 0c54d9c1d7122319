// A client's table of punches, and their transfer to the server. Several windows of a PC may share
// the table.
//
// A punch is stored as not transferred before it is sent, so a crash can only cause it to be sent
// twice.
#pragma once

#include "chips/punches/OnlineStempelRec.h"
#include "online/network/OLPunchResendDlg.h"
#include "online/network/TransferQueue.h"

#include <QSet>

#include <set>
#include <span>

class TPunchLog {
public:
    explicit TPunchLog(TTransferQueue::TSend send); // `send` gets encrypted records

    TKarteiTable Table; // linked by the owner, opened when needed

    // Called when a punch has been sent, and once for a new punch that can't be sent.
    TEvent<const TOnlineStempelRec&, bool /*isSent*/> OnPunch;
    TEvent<> OnResendAborted;
    TEvent<> OnCounted;

    int AnzPunches() const { return anzPunches_; }
    int AnzNotTransferred() const; // without those being sent for the first time
    bool IsIdle() const { return queue_.IsIdle(); }
    bool RestartRetryTimerIfDue() { return queue_.RestartRetryTimerIfDue(); }
    // Returns whether all sent punches are marked as transferred in the table.
    bool IsDone() const { return queue_.IsDone(); }
    bool IsFailing() const { return isFailing_; } // whether the last transfer failed

    // These functions throw if they fail.
    void Count();
    QSet<int> TimesAtControl(int codeNr); // times of day of the punches at this control
    // Stores all punches or none, then sends them.
    void StoreAndSend(std::span<const TOnlineStempelRec> punches);
    void Resend(const TResendChoice& choice, int nullZeit);

    void SendUnsent();
    void ResendFailed() { queue_.ResendFailed(); } // only those that it has tried to send
    void CloseUntilNeeded() noexcept;
    void Close() noexcept;

private:
    void Open();
    static QByteArray EncodeRow(const TDataSet& row);
    void HandleSent(int idNr, const QByteArray& record);
    void HandleSendFailed(const QByteArray& record, const std::set<int>& idNrs);
    void HandleQueueDone();

    TTransferQueue queue_;
    int anzPunches_ = 0;
    std::set<int> unsent_;                               // IdNrs
    std::map<int, TOnlineStempelRec> unreportedPunches_; // not reported by OnPunch yet
    bool isFailing_ = false;
    bool isResending_ = false;
};
