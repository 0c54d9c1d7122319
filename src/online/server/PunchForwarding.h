// The stored radio punches as a second receiver gets them: with start number and leg, not
// enciphered.
#pragma once

#include "data/competition/QVWKDaten.h"
#include "online/network/OLPunchResendDlg.h"
#include "online/network/TransferQueue.h"

// Where its receivers listen unless people say otherwise. The server itself has 10000, and all may
// run on one PC.
inline constexpr int ForwardingPort = 10001;

class TPunchForwarding {
    const TQVWKDaten& wk_;
    TKarteiTable spPunchDB_, teilnDB_;

public:
    TPunchForwarding(const TQVWKDaten& wk, TTransferQueue::TSend send);

    TTransferQueue Queue; // of rows of SpPunch

    // These raise.
    struct TCounts {
        int Punches = 0, NotTransferred = 0;
    };
    TCounts Count(bool hasReceiver);
    void Resend(TResendChoice choice);
    // What the reconciliation or the keyboard has added since the last call, on whichever PC: all
    // but the server's own rows.
    void AddRowsOfOthers(const std::set<int>& own);

    void Close() noexcept;

private:
    QByteArray EncodeRow(const TDataSet& row);
    int ChipOf(int startNr, int lNr);

    std::optional<int> newest_; // row at the last call of AddRowsOfOthers
};
