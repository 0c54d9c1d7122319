#include "data/schema/ArchivTables.h"

#include "data/competition/WKFolders.h"
#include "data/schema/FieldNames.h"

static constexpr TIndexOptions Primary = ixPrimary | ixUnique;

static const TTableLayout WKCfgLayout{
    {
        {WKCfg::WKApp, ftString, 10, "AM"},
        {WKCfg::WKDBVersion, ftString, 10, QString(ArchivDBVersion)},
        {WKCfg::WKBez, ftString, 60},
        {WKCfg::WKNzDatum, ftDateTime},
    },
    {},
};

static const TTableLayout TeilnLayout{
    {
        {ArTeiln::IdNr, ftInteger},
        {ArTeiln::DBIdNr, ftString, 10},
        {ArTeiln::IOFIdNr, ftString, 10},
        {ArTeiln::ClubNr, ftInteger},
        {ArTeiln::KatNr, ftInteger},
        {ArTeiln::ChipNr, ftInteger},
        {ArTeiln::ChipNrDaze, ftInteger},
        {ArTeiln::Name, ftString, 24},
        {ArTeiln::Vorname, ftString, 16},
        {ArTeiln::Jgg, ftSmallint},
        {ArTeiln::Maennlich, ftBoolean, 0, true},
        {ArTeiln::AdressIdNr, ftInteger},
        {ArTeiln::Rang, ftInteger},
        {ArTeiln::RangPunkte, ftFloat},
        {ArTeiln::Num1, ftInteger},
        {ArTeiln::Num2, ftInteger},
        {ArTeiln::Num3, ftInteger},
        {ArTeiln::Text1, ftString, 20},
        {ArTeiln::Text2, ftString, 20},
        {ArTeiln::Text3, ftString, 20},
        {ArTeiln::MietChip, ftBoolean, 0, false},
    },
    {
        {"", ArTeiln::IdNr, Primary},
        {ArTeiln::ByKatNr, ArTeiln::KatNr},
        {ArTeiln::ByName, Keys(ArTeiln::Name, ArTeiln::Vorname), ixCaseInsensitive},
        {ArTeiln::ByDBIdNr, ArTeiln::DBIdNr},
        {ArTeiln::ByIOFIdNr, ArTeiln::IOFIdNr},
        {ArTeiln::ByClubNr, ArTeiln::ClubNr},
        {ArTeiln::ByChipNr, ArTeiln::ChipNr},
        {ArTeiln::ByChipNrDaze, ArTeiln::ChipNrDaze},
    },
};

static const TTableLayout KatLayout{
    {
        {ArKat::KatNr, ftInteger},
        {ArKat::KatKurz, ftString, 12},
        {ArKat::KatLang, ftString, 20},
        {ArKat::SortIdNr, ftInteger},
        {ArKat::KatDoResult, ftBoolean, 0, true},
        {ArKat::Startgeld, ftCurrency},
        {ArKat::Startgeld2, ftCurrency},
        {ArKat::AlterVon, ftSmallint},
        {ArKat::AlterBis, ftSmallint},
        {ArKat::Maennlich, ftBoolean, 0, true},
        {ArKat::KatTyp1, ftSmallint},
        {ArKat::Num1, ftInteger},
        {ArKat::Num2, ftInteger},
        {ArKat::Num3, ftInteger},
    },
    {{"", ArKat::KatNr, Primary}, {ArKat::ByKatKurz, ArKat::KatKurz, ixUnique | ixCaseInsensitive}},
};

void CreateArWKCfgDB(const QString& wkVerz, const QString& tableName) {
    CreateOrReplaceLayoutTable(wkVerz, tableName, WKCfgLayout);
    TKarteiTable table(wkVerz, tableName);
    table.Open();
    table.Append();
    SetRecordDefaults(table, WKCfgLayout);
    table.Post();
}

void CreateArTeilnDB(const QString& wkVerz, const QString& tableName) {
    CreateOrReplaceLayoutTable(wkVerz, tableName, TeilnLayout);
}

void CreateArKatDB(const QString& wkVerz, const QString& tableName) {
    CreateOrReplaceLayoutTable(wkVerz, tableName, KatLayout);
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
    InitRecord(table, TeilnLayout);
}

void InitArKatRec(TDataSet& table) {
    InitRecord(table, KatLayout);
}

void CreateNeuesArchiv(const QString& wkVerz) {
    static constexpr TNewWKTable tables[]{
        {"WKCfg", CreateArWKCfgDB}, {"ArTeiln", CreateArTeilnDB}, {"ArAdress", CreateArAdressDB},
        {"ArClub", CreateArClubDB}, {"ArKat", CreateArKatDB},     {"ArKatTyp", CreateArKatTypDB},
    };
    CreateWKFolder(wkVerz, tables);
}
