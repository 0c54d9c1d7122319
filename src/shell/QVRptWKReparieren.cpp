#include "shell/QVRptWKReparieren.h"

#include "data/competition/DamagedData.h"
#include "data/competition/QVWKDaten.h"
#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"
#include "framework/basics/AllgemeinFiles.h"

TQVRptWKReparierenForm::TQVRptWKReparierenForm(QWidget* owner)
    : TOLRptWKReparierenBaseForm(owner, "QVRptWKReparierenForm") {}

void TQVRptWKReparierenForm::OpenRepairWK() {
    WKDaten = std::make_unique<TRepairDaten<TQVWKDaten>>();
    WKDaten->Create(WKVerzToRepair());
}

void TQVRptWKReparierenForm::CreateTempWK() {
    TempWKVerz = GetTempVerz(WKDaten->aktWKVerz);
    CreateNeuenWK(TempWKVerz);
}

void TQVRptWKReparierenForm::InitRepairRec(TDataSet& table, const QString& tableName) {
    static const QHash<QString, void (*)(TDataSet&)> initRecs{
        {Teiln::Table, InitTeilnRec},
        {TeilnSt::Table, InitTeilnStRec},
        {Adress::Table, InitAdressRec},
        {Club::Table, InitClubRec},
        {Kat::Table, InitKatRec},
        {KatTyp::Table, InitKatTypRec},
        {Chip::Table, InitChipRec},
        {SIStation::Table, InitSIStationRec},
        {SIPunch::Table, InitSIPunchRec},
        {Bahnen::Table, InitBAhnenRec},
        {BahnTeil::Table, InitBAhnTeilRec},
        {PosBes::Table, InitPosbesRec},
        {PosReserv::Table, InitPosReservRec},
        {SpKat::Table, InitSpKatRec},
        {SpPunch::Table, InitSpPunchRec},
        {FinishLog::Table, InitFinishLogRec},
    };
    if (const auto initRec = initRecs.value(tableName)) initRec(table);
}

void TQVRptWKReparierenForm::AfterRepair() {
    if (!AktWK()) SendMsg(MainForm(), TWKRepairedMsg());
}
