// Times that count go on to another PC, as punches of the finish.
#include "chips/punches/OnlineStempelRec.h"
#include "finish/timing/window/QVZielZeitnahmeBase.h"
#include "platform/System.h"

static constexpr int FinishCode = 999;

static QByteArray FinishRecord(int chipNr, int codeTag, int codeZeit) {
    return TOnlineStempelRec{ComputerName(), OpTyp::Finish, FinishCode, chipNr, codeTag, codeZeit}
        .ToBytes();
}

static void BeepNotSent() {
    SystemBeep();
    SystemBeep();
}

void TQVZielZeitnahmeBaseForm::SendZeitExt(int idNr) {
    const TLogRow* const row = log_.Row(idNr);
    if (!row || gb_Server->Servername().isEmpty()) return;
    if (!log_.IsSendable(*row)) return BeepNotSent();
    const int uhrzeit = ((row->Zeit + AktWK()->NullZeit) % Zeit::Tag + Zeit::Tag) % Zeit::Tag;
    gb_Server->Send(FinishRecord(row->ChipNr, row->ChipStempelTag.value_or(0), uhrzeit),
                    [this, idNr](bool ok) {
                        if (!ChipTreiber) return; // the window has closed
                        (void)RunUnattended(LockWait, [&] { log_.SetSent(idNr, ok); });
                        if (!ok) BeepNotSent();
                    });
}

void TQVZielZeitnahmeBaseForm::SendDeleteExt(int chipNr) {
    if (!gb_Server->Servername().isEmpty()) gb_Server->Send(FinishRecord(chipNr, 0, Zeit::Keine));
}

void TQVZielZeitnahmeBaseForm::btn_ResendTimeClick() {
    const TLogRow* const row = FocusedLogRow();
    if (!row) return SystemBeep();
    const int idNr = row->IdNr;
    (void)RunUnattended(LockWait, [&] { log_.CatchUp(); });
    SendZeitExt(idNr);
}
