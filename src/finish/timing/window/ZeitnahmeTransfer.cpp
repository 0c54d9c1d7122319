// Sends valid finishes to another PC, as finish punches.
#include "chips/punches/OnlineStempelRec.h"
#include "data/race/OpTyp.h"
#include "finish/timing/window/QVZielZeitnahmeBase.h"
#include "platform/system/System.h"

static QByteArray EncodeFinishPunch(int chipNr, int codeTag, int codeZeit) {
    return TOnlineStempelRec{ComputerName(), OpTyp::Finish, ZielCodeNr, chipNr, codeTag, codeZeit}
        .ToBytes();
}

// Beeps once for all records that a broken connection has lost.
static void BeepNotSent() {
    static QDeadlineTimer next;
    if (!next.hasExpired()) return;
    next.setRemainingTime(500);
    SystemBeep();
    SystemBeep();
}

QByteArray TQVZielZeitnahmeBaseForm::RecordToSend(const TLogRow& row) const {
    const int uhrzeit = ((row.Zeit + AktWK()->NullZeit) % Zeit::Tag + Zeit::Tag) % Zeit::Tag;
    return EncodeFinishPunch(row.ChipNr, row.ChipStempelTag.value_or(0), uhrzeit);
}

// A row counts as sent even before it arrives. Until then, only sentRecords_ has it.
bool TQVZielZeitnahmeBaseForm::IsSent(const TLogRow& row) const {
    if (row.ChipCnt & LogFlag::Sent) return true;
    return sentRecords_.contains(row.IdNr) && sentRecords_[row.IdNr] == RecordToSend(row);
}

void TQVZielZeitnahmeBaseForm::SendZeitExt(int idNr) {
    const TLogRow* const row = log_.FindRow(idNr);
    if (!row || gb_Server->Servername().isEmpty()) return;
    if (!log_.IsSendable(*row)) return BeepNotSent();
    const QByteArray record = RecordToSend(*row);
    gb_Server->Send(record, [this, idNr, record](TRecordSender::TState state) {
        if (ChipTreiber) HandleSendState(idNr, record, state); // else the window has closed
    });
}

void TQVZielZeitnahmeBaseForm::HandleSendState(int idNr, const QByteArray& record,
                                               TRecordSender::TState state) {
    if (state == TRecordSender::Written) sentRecords_[idNr] = record;
    if (state == TRecordSender::Failed) {
        if (sentRecords_.value(idNr) == record) sentRecords_.remove(idNr);
        BeepNotSent();
    }
    const TLogRow* const row = log_.FindRow(idNr);
    if (!row) return;
    if (state == TRecordSender::Arrived && RecordToSend(*row) == record) {
        (void)RunUnattended(LockWait, [&] { log_.StoreSent(idNr, true); });
    } else {
        FillFinishLogRow(*row);
    }
}

void TQVZielZeitnahmeBaseForm::UpdateSentColumn() {
    if (!isLogShown_) return;
    const TFinishLog::TTimedRunners timed = log_.RunnersWithFinishFromLog();
    for (const auto& [idNr, row] : log_.Rows()) FillFinishLogRow(row, &timed);
}

void TQVZielZeitnahmeBaseForm::SendDeleteExt(int chipNr) {
    if (!gb_Server->Servername().isEmpty())
        gb_Server->Send(EncodeFinishPunch(chipNr, 0, Zeit::Keine));
}

void TQVZielZeitnahmeBaseForm::btn_ResendTimeClick() {
    const TLogRow* const row = FocusedLogRow();
    if (!row) return SystemBeep();
    const int idNr = row->IdNr, startNr = row->StartNr;
    (void)RunUnattended(LockWait, [&] {
        log_.ReadTeamIfReachable(startNr);
        log_.StoreSent(idNr, false);
    });
    SendZeitExt(idNr);
}
