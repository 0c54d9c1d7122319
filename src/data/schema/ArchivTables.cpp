#include "data/schema/ArchivTables.h"

#include "data/competition/WKFolders.h"

const QString ArchivDBVersion = "V120AC";

static constexpr TIndexOptions Primary = ixPrimary | ixUnique;

static const TTableLayout WKCfgLayout{
    {
        {"WKApp", ftString, 10, "AM"},
        {"WKDBVersion", ftString, 10, ArchivDBVersion},
        {"WKBez", ftString, 60},
        {"WKNzDatum", ftDateTime},
    },
    {},
};

static const TTableLayout TeilnLayout{
    {
        {"IdNr", ftInteger},
        {"DBIdNr", ftString, 10},
        {"IOFIdNr", ftString, 10},
        {"ClubNr", ftInteger},
        {"KatNr", ftInteger},
        {"ChipNr", ftInteger},
        {"ChipNrDaze", ftInteger},
        {"Name", ftString, 24},
        {"Vorname", ftString, 16},
        {"Jgg", ftSmallint},
        {"Maennlich", ftBoolean, 0, true},
        {"AdressIdNr", ftInteger},
        {"Rang", ftInteger},
        {"RangPunkte", ftFloat},
        {"Num1", ftInteger},
        {"Num2", ftInteger},
        {"Num3", ftInteger},
        {"Text1", ftString, 20},
        {"Text2", ftString, 20},
        {"Text3", ftString, 20},
        {"MietChip", ftBoolean, 0, false},
    },
    {
        {"", "IdNr", Primary},
        {"KatNr", "KatNr"},
        {"Name", "Name;Vorname", ixCaseInsensitive},
        {"DBIdNr", "DBIdNr"},
        {"IOFIdNr", "IOFIdNr"},
        {"ClubNr", "ClubNr"},
        {"ChipNr", "ChipNr"},
        {"ChipNrDaze", "ChipNrDaze"},
    },
};

static const TTableLayout KatLayout{
    {
        {"KatNr", ftInteger},
        {"KatKurz", ftString, 12},
        {"KatLang", ftString, 20},
        {"SortIdNr", ftInteger},
        {"KatDoResult", ftBoolean, 0, true},
        {"Startgeld", ftCurrency},
        {"Startgeld2", ftCurrency},
        {"AlterVon", ftSmallint},
        {"AlterBis", ftSmallint},
        {"Maennlich", ftBoolean, 0, true},
        {"KatTyp1", ftSmallint},
        {"Num1", ftInteger},
        {"Num2", ftInteger},
        {"Num3", ftInteger},
    },
    {{"", "KatNr", Primary}, {"KatKurz", "KatKurz", ixUnique | ixCaseInsensitive}},
};

void CreateArWKCfgDB(const QString& wkVerz, const QString& tableName) {
    CreateLayoutTable(wkVerz, tableName, WKCfgLayout);
    TKarteiTable table(wkVerz, tableName);
    table.Open();
    table.Append();
    SetLayoutDefaults(table, WKCfgLayout);
    table.Post();
}

void CreateArTeilnDB(const QString& wkVerz, const QString& tableName) {
    CreateLayoutTable(wkVerz, tableName, TeilnLayout);
}

void CreateArKatDB(const QString& wkVerz, const QString& tableName) {
    CreateLayoutTable(wkVerz, tableName, KatLayout);
}

void CreateArAdressDB(const QString& wkVerz, const QString& tableName) {
    CreateAdressTable(wkVerz, tableName);
}

void CreateArClubDB(const QString& wkVerz, const QString& tableName) {
    CreateClubTable(wkVerz, tableName, true);
}

void CreateArKatTypDB(const QString& wkVerz, const QString& tableName) {
    CreateKatTypTable(wkVerz, tableName);
}

void InitArTeilnRec(TDataSet& table) {
    InitLayoutRec(table, TeilnLayout);
}

void InitArKatRec(TDataSet& table) {
    InitLayoutRec(table, KatLayout);
}

void CreateNeuesArchiv(const QString& wkVerz) {
    static constexpr TNewWKTable tables[]{
        {"WKCfg", CreateArWKCfgDB}, {"ArTeiln", CreateArTeilnDB}, {"ArAdress", CreateArAdressDB},
        {"ArClub", CreateArClubDB}, {"ArKat", CreateArKatDB},     {"ArKatTyp", CreateArKatTypDB},
    };
    CreateWKFolder(wkVerz, tables);
}
