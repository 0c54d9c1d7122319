// Forwards stored radio punches to another program, unencrypted, with bib number and leg.
#pragma once

#include "data/competition/QVWKDaten.h"
#include "online/network/OLPunchResendDlg.h"
#include "online/network/TransferQueue.h"

// Default port of the receiver. Differs from the server's port, since both may run on the same PC.
inline constexpr int ForwardingPort = 10001;

class TPunchForwarding {
    const TQVWKDaten& wk_;
    TKarteiTable spPunchDB_, teilnDB_;

public:
    TPunchForwarding(const TQVWKDaten& wk, TTransferQueue::TSend send);

    TTransferQueue Queue; // rows of SpPunch

    // Count() and Resend() throw if they can't use the table SpPunch.
    struct TCounts {
        int Punches = 0, NotTransferred = 0;
    };
    TCounts Count(bool hasReceiver);
    void Resend(TResendChoice choice);
    // Adds the rows, except `ownRowIdNrs`, that other windows or PCs have stored since the last
    // call.
    void QueueNewRowsOfOthers(const std::set<int>& ownRowIdNrs);

    void Close() noexcept;

private:
    QByteArray EncodeRow(const TDataSet& row);
    int ChipOf(int startNr, int lNr);

    std::optional<int> newest_; // at the last call of QueueNewRowsOfOthers()
};
