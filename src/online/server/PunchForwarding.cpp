#include "online/server/PunchForwarding.h"

#include "data/rules/TableChanges.h"
#include "data/schema/FieldNames.h"
#include "online/server/PunchIntake.h"
#include "platform/system/System.h"
#include "tables/dataset/RecordReader.h"

// Closes the table after an error, since files open during a network failure can't be used again.
static void OpenOrRefresh(TKarteiTable& table) {
    try {
        table.Active() ? table.Refresh() : table.Open();
    } catch (...) {
        TryChanges(table, [&] { table.Close(); });
        throw;
    }
}

TPunchForwarding::TPunchForwarding(const TQVWKDaten& wk, TTransferQueue::TSend send)
    : wk_(wk),
      spPunchDB_(wk.aktWKVerz, SpPunch::Table),
      teilnDB_(wk.aktWKVerz, Teiln::Table),
      Queue(
          spPunchDB_, [this](const TDataSet& row) { return EncodeRow(row); }, std::move(send)) {}

void TPunchForwarding::Close() noexcept {
    Queue.Close();
    for (TKarteiTable* table : {&spPunchDB_, &teilnDB_}) {
        TryChanges(*table, [table] { table->Close(); });
    }
}

QByteArray TPunchForwarding::EncodeRow(const TDataSet& row) {
    const auto value = [&](const char* field) { return row.FieldByName(field).AsInteger(); };
    OpenOrRefresh(teilnDB_);
    const int startNr =
        teilnDB_.Lookup(Teiln::IdNr, value(SpPunch::StIdNr), Teiln::StartNr).toInt();
    int zeit = value(SpPunch::WKZeit);
    if (zeit < Zeit::Keine) zeit = ((zeit + wk_.NullZeit) % Zeit::Tag + Zeit::Tag) % Zeit::Tag;
    return TOnlineStempelRecExt{.ClientName = ComputerName(),
                                .opTyp = value(SpPunch::opTyp),
                                .CodeNr = value(SpPunch::CodeNr),
                                .ChipNr = value(SpPunch::ChipNr),
                                .StartNr = startNr > 0 && startNr <= SHRT_MAX ? startNr : 0,
                                .LNr = std::max(value(SpPunch::LNr), 0),
                                .CodeZeit = zeit}
        .ToBytes();
}

TPunchForwarding::TCounts TPunchForwarding::Count(bool hasReceiver) {
    OpenOrRefresh(spPunchDB_);
    TCounts counts{spPunchDB_.RecordCount()};
    if (!hasReceiver) return counts;
    std::set<int> notTransferred;
    for (TRecordReader row(spPunchDB_); row.Next();) {
        if (!row[SpPunch::TransOK].toBool() && IsForwardedOpTyp(row[SpPunch::opTyp].toInt())) {
            notTransferred.insert(row[SpPunch::IdNr].toInt());
        }
    }
    TTransferQueue::ExcludeSentIdNrs(spPunchDB_, notTransferred);
    counts.NotTransferred = static_cast<int>(notTransferred.size());
    return counts;
}

void TPunchForwarding::QueueNewRowsOfOthers(const std::set<int>& ownRowIdNrs) {
    OpenOrRefresh(spPunchDB_);
    TRecordReader row(spPunchDB_);
    row.ToEnd();
    bool hasRow = row.Prior();
    const int newest = hasRow ? row[SpPunch::IdNr].toInt() : 0;
    const int former = std::exchange(newest_, newest).value_or(newest);
    for (; hasRow && row[SpPunch::IdNr].toInt() > former; hasRow = row.Prior()) {
        const int idNr = row[SpPunch::IdNr].toInt();
        if (!ownRowIdNrs.contains(idNr) && IsForwardedOpTyp(row[SpPunch::opTyp].toInt()))
            Queue.Add(idNr);
    }
}

int TPunchForwarding::ChipOf(int startNr, int lNr) {
    OpenOrRefresh(teilnDB_);
    if (!teilnDB_.Locate(Teiln::StartNr, startNr)) return 0;
    TKarteiTable teilnStDB(wk_.aktWKVerz, TeilnSt::Table);
    teilnStDB.Open();
    const QVariantList key{teilnDB_.FieldByName(Teiln::IdNr).Value(), lNr};
    return teilnStDB.Lookup(Keys(TeilnSt::StIdNr, TeilnSt::LNr), key, TeilnSt::ChipNr).toInt();
}

void TPunchForwarding::Resend(TResendChoice choice) {
    if (!choice.NurFehlende && choice.ChipNr <= 0 && choice.StartNr > 0) {
        choice.ChipNr = ChipOf(choice.StartNr, choice.LNr);
        if (choice.ChipNr <= 0) return;
    }
    OpenOrRefresh(spPunchDB_);
    for (TRecordReader row(spPunchDB_); row.Next();) {
        const bool isWanted = choice.NurFehlende
                                  ? !row[SpPunch::TransOK].toBool()
                                  : choice.Matches(row[SpPunch::WKZeit].toLongLong() + wk_.NullZeit,
                                                   row[SpPunch::CodeNr].toInt(),
                                                   row[SpPunch::ChipNr].toInt(), wk_.NullZeit);
        if (isWanted && IsForwardedOpTyp(row[SpPunch::opTyp].toInt())) {
            Queue.Add(row[SpPunch::IdNr].toInt(), !choice.NurFehlende);
        }
    }
}
