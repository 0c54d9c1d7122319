// Forwards the stored radio punches to a second receiver. The records contain start number and leg,
// and aren't encrypted.
#pragma once

#include "data/competition/QVWKDaten.h"
#include "online/network/OLPunchResendDlg.h"
#include "online/network/TransferQueue.h"

// Default port of the second receiver. It differs from the server's own port 10000, since both may
// run on one PC.
inline constexpr int ForwardingPort = 10001;

class TPunchForwarding {
    const TQVWKDaten& wk_;
    TKarteiTable spPunchDB_, teilnDB_;

public:
    TPunchForwarding(const TQVWKDaten& wk, TTransferQueue::TSend send);

    TTransferQueue Queue; // rows of SpPunch

    // These functions throw.
    struct TCounts {
        int Punches = 0, NotTransferred = 0;
    };
    TCounts Count(bool hasReceiver);
    void Resend(TResendChoice choice);
    // Adds the rows that other windows or PCs have stored since the last call, such as the
    // reconciliation or manual entries. `own` are the server's rows.
    void AddRowsOfOthers(const std::set<int>& ownIdNrs);

    void Close() noexcept;

private:
    QByteArray EncodeRow(const TDataSet& row);
    int ChipOf(int startNr, int lNr);

    std::optional<int> newest_; // the newest row at the last call of AddRowsOfOthers()
};
