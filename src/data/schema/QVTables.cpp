#include "data/schema/QVTables.h"

#include "data/competition/OLWKDaten.h"
#include "data/competition/WKFolders.h"
#include "data/schema/FieldNames.h"
#include "framework/basics/WKZeit.h"
#include "framework/basics/ZNML.h"
#include "framework/tabledb/DBTables.h"
#include "platform/system/Secrets.h"

static constexpr TIndexOptions Primary = ixPrimary | ixUnique;

using TFields = std::vector<TLayoutField>;

// Adds fields that exist once per leg: first all of them for leg 1, then for leg 2 …
static void AddLegFields(TFields& fields, const TFields& stems) {
    for (int lNr = 1; lNr <= MaxLegs; ++lNr) {
        for (TLayoutField field : stems) {
            field.Name += QString::number(lNr);
            fields.push_back(field);
        }
    }
}

static void Add(TFields& fields, const TFields& more) {
    fields.insert(fields.end(), more.begin(), more.end());
}

// --- Settings ---

static TTableLayout WKCfgLayout() {
    TFields fields{
        {WKCfg::WKApp, ftString, 10, "QV"},
        {WKCfg::WKDBVersion, ftString, 10, QString(OLDBVersion)},
        {WKCfg::WKBez, ftString, 60},
        {WKCfg::WKRptZus1, ftString, 60},
        {WKCfg::WKRptZus2, ftString, 60},
        {WKCfg::WKRptPrintExtraLine, ftBoolean, 0, false},
        {WKCfg::WKNzDatum, ftDateTime},
        {WKCfg::WKNullzeit, ftInteger},
        {WKCfg::WKChipSystem, ftSmallint},
        {WKCfg::WKDauerSI, ftSmallint, 0, 0},
        {WKCfg::WKPunchZielzeit, ftBoolean, 0, true},
        {WKCfg::WKZielPostenTyp, ftSmallint, 0, 0},
        {WKCfg::WKCalcZeitFormat, ftSmallint, 0, SSMMSS},
        {WKCfg::WKDazeZielCodeNr1, ftSmallint},
        {WKCfg::WKDazeZielCodeNr2, ftSmallint},
        {WKCfg::WKDazeZielCodeNr3, ftSmallint},
        {WKCfg::WKChipOptionsOK, ftBoolean, 0, false},
        {WKCfg::WKMietChipPreis, ftCurrency, 0, 0.0},
    };
    for (int k = 1; k <= 5; ++k) {
        const QString number = QString::number(k);
        Add(fields,
            {{WKCfg::WKSondergeldName(k), ftString, 60, MLText("Gebuehr Nr.") + " " + number},
             {WKCfg::WKSondergeldPreis(k), ftCurrency, 0, 0.0}});
    }
    Add(fields, {
                    {WKCfg::WKStlDefVakant, ftSmallint, 0, 10},
                    {WKCfg::WKStlDefVakantUnit, ftSmallint, 0, 0},
                    {WKCfg::WKStlStartNr1, ftInteger},
                    {WKCfg::WKStlVakant, ftSmallint, 0, 2},
                    {WKCfg::WKStlStartNrKat, ftBoolean, 0, true},
                    {WKCfg::WKInsCodeList, ftString, 80},
                    {WKCfg::WKLastInsCode, ftSmallint},
                    {WKCfg::WKStgAdd, ftCurrency, 0, 50.0},
                    {WKCfg::WKStgAddUnit, ftSmallint, 0, 0},
                    {WKCfg::WKMldLateDatum, ftDateTime},
                    {WKCfg::WKNotstartAmEnde, ftBoolean, 0, false},
                });
    return {fields, {}};
}

void CreateWKCfgDB(const QString& wkVerz, const QString& tableName) {
    const TTableLayout layout = WKCfgLayout();
    CreateOrReplaceLayoutTable(wkVerz, tableName, layout, ReadShippedKey("SettingsTables"));
    TKarteiTable table(wkVerz, tableName);
    OpenTable(table);
    table.Append();
    SetRecordDefaults(table, layout);
    table.Post();
    table.Close();
}

QVariant GetWKCfgDefault(const QString& fieldName) {
    for (const TLayoutField& field : WKCfgLayout().Fields) {
        if (field.Name == fieldName) return field.Default;
    }
    return {};
}

// --- Teams and runners ---

static TTableLayout BuildTeilnLayout() {
    TFields fields{
        {Teiln::IdNr, ftInteger},
        {Teiln::EntryIdNr, ftInteger},
        {Teiln::StartNr, ftInteger},
        {Teiln::ClubNr, ftInteger},
        {Teiln::KatNr, ftInteger},
        {Teiln::StBez, ftString, 24},
        {Teiln::AKKen, ftBoolean, 0, false},
        {Teiln::StBlock, ftSmallint},
    };
    AddLegFields(fields, {{Teiln::NCKen.Stem, ftSmallint, 0, 0},
                          {Teiln::Start.Stem, ftInteger, 0, Zeit::Keine},
                          {Teiln::Ziel.Stem, ftInteger, 0, Zeit::Keine}});
    Add(fields, {
                    {Teiln::GutZeit, ftInteger, 0, Zeit::Keine},
                    {Teiln::StrafZeit, ftInteger, 0, Zeit::Keine},
                    {Teiln::NCKommentar, ftString, 60},
                    {Teiln::Num1, ftInteger},
                    {Teiln::Num2, ftInteger},
                    {Teiln::Num3, ftInteger},
                    {Teiln::Text1, ftString, 20},
                    {Teiln::Text2, ftString, 20},
                    {Teiln::Text3, ftString, 20},
                    {Teiln::Bezahlt, ftBoolean, 0, false},
                    {Teiln::IstStartgeld, ftCurrency},
                });
    return {fields,
            {
                {"", Teiln::IdNr, Primary},
                {Teiln::ByKatNr, Teiln::KatNr},
                {Teiln::ByStartNr, Teiln::StartNr},
                {Teiln::ByClubNr, Teiln::ClubNr},
                {Teiln::ByEntryIdNr, Teiln::EntryIdNr},
            }};
}
static const TTableLayout TeilnLayout = BuildTeilnLayout();

static const TTableLayout TeilnStLayout{
    {
        {TeilnSt::IdNr, ftInteger},
        {TeilnSt::StIdNr, ftInteger},
        {TeilnSt::LNr, ftSmallint},
        {TeilnSt::Name, ftString, 24},
        {TeilnSt::Vorname, ftString, 16},
        {TeilnSt::Jgg, ftSmallint},
        {TeilnSt::Maennlich, ftBoolean, 0, true},
        {TeilnSt::DBIdNr, ftString, 10},
        {TeilnSt::IOFIdNr, ftString, 10},
        {TeilnSt::Var, ftString, 10},
        {TeilnSt::TbNr, ftInteger},
        {TeilnSt::Xtra, ftBoolean, 0, false},
        {TeilnSt::Start, ftInteger, 0, Zeit::Keine},
        {TeilnSt::Ziel, ftInteger, 0, Zeit::Keine},
        {TeilnSt::Zeit, ftInteger, 0, Zeit::Keine},
        {TeilnSt::NCKen, ftSmallint, 0, 0},
        {TeilnSt::Gesagt, ftString, 10},
        {TeilnSt::MergeText, ftString, 60},
        {TeilnSt::ArchivIdNr, ftInteger},
        {TeilnSt::AdressIdNr, ftInteger},
        {TeilnSt::ChipNr, ftInteger},
        {TeilnSt::ChipNrBck, ftInteger},
        {TeilnSt::MietChip, ftBoolean, 0, false},
        {TeilnSt::Num1, ftInteger},
        {TeilnSt::Num2, ftInteger},
        {TeilnSt::Text1, ftString, 20},
        {TeilnSt::Text2, ftString, 20},
    },
    {
        {"", TeilnSt::IdNr, Primary},
        {TeilnSt::ByName, Keys(TeilnSt::Name, TeilnSt::Vorname), ixCaseInsensitive},
        {TeilnSt::ByStLNr, Keys(TeilnSt::StIdNr, TeilnSt::LNr)},
        {TeilnSt::ByChipNr, TeilnSt::ChipNr},
    },
};

// --- Classes ---

static TTableLayout BuildKatLayout() {
    TFields fields{
        {Kat::KatNr, ftInteger},
        {Kat::KatKurz, ftString, 12},
        {Kat::KatLang, ftString, 20},
        {Kat::KatTx, ftString, 80},
        {Kat::SortIdNr, ftInteger},
        {Kat::StartNr1, ftInteger},
        {Kat::StartZ1, ftInteger, 0, Zeit::Keine},
        {Kat::Vakant, ftSmallint},
        {Kat::AnzL, ftSmallint},
        {Kat::Startgeld, ftCurrency},
        {Kat::Startgeld2, ftCurrency},
        {Kat::StartgeldXtra, ftCurrency},
        {Kat::KatTyp1, ftSmallint, 0, 0},
        {Kat::Num1, ftInteger},
        {Kat::Num2, ftInteger},
        {Kat::Num3, ftInteger},
    };
    AddLegFields(fields, {{Kat::BahnNr.Stem, ftInteger}});
    AddLegFields(fields, {{Kat::Xtra.Stem, ftBoolean, 0, false}});
    AddLegFields(fields, {{Kat::NotStartZ1.Stem, ftInteger, 0, Zeit::Keine}});
    AddLegFields(fields, {{Kat::RestartZ.Stem, ftInteger, 0, Zeit::Keine},
                          {Kat::RestartL.Stem, ftInteger, 0, Zeit::Keine}});
    AddLegFields(fields,
                 {{Kat::ErgDr.Stem, ftInteger, 0, 0}, {Kat::ErgDrOW.Stem, ftInteger, 0, 0}});
    return {
        fields,
        {{"", Kat::KatNr, Primary}, {Kat::ByKatKurz, Kat::KatKurz, ixUnique | ixCaseInsensitive}}};
}
static const TTableLayout KatLayout = BuildKatLayout();

// --- Courses ---

static const TTableLayout BahnenLayout{
    {
        {Bahnen::BahnNr, ftInteger},
        {Bahnen::Bez, ftString, 30},
        {Bahnen::ZielStr, ftSmallint},
        {Bahnen::ZielTyp, ftSmallint, 0, 0},
        {Bahnen::StartCodeNr, ftSmallint},
        {Bahnen::SimpleModus, ftBoolean, 0, false},
        {Bahnen::AnzTb, ftSmallint},
        {Bahnen::AnzVar, ftSmallint},
        {Bahnen::AnzKombi, ftInteger},
    },
    {{"", Bahnen::BahnNr, Primary}, {Bahnen::ByBez, Bahnen::Bez, ixUnique | ixCaseInsensitive}},
};

static TTableLayout BuildBahnTeilLayout() {
    TFields fields{
        {BahnTeil::IdNr, ftInteger},         {BahnTeil::BahnNr, ftInteger},
        {BahnTeil::TbNr, ftSmallint},        {BahnTeil::Var, ftString, 1, "A"},
        {BahnTeil::ImportVar, ftString, 10}, {BahnTeil::BahnKm, ftFloat},
        {BahnTeil::BahnHm, ftSmallint},
    };
    for (int i = 1; i <= 64; ++i) fields.push_back({BahnTeil::CodeNr(i), ftSmallint});
    return {fields,
            {{"", BahnTeil::IdNr, Primary},
             {BahnTeil::ByTbNrVar, Keys(BahnTeil::BahnNr, BahnTeil::TbNr, BahnTeil::Var),
              ixCaseInsensitive}}};
}
static const TTableLayout BahnTeilLayout = BuildBahnTeilLayout();

// --- Controls on the way ---

static const TTableLayout SpKatLayout{
    {
        {SpKat::IdNr, ftInteger},
        {SpKat::KatNr, ftInteger},
        {SpKat::LNr, ftSmallint},
        {SpKat::PNr, ftSmallint},
        {SpKat::CodeNr, ftSmallint},
        {SpKat::Show, ftBoolean, 0, true},
        {SpKat::Text, ftString, 30},
    },
    {{"", SpKat::IdNr, Primary},
     {SpKat::ByKatNr, Keys(SpKat::KatNr, SpKat::LNr, SpKat::PNr, SpKat::CodeNr),
      ixCaseInsensitive}},
};

static const TTableLayout SpPunchLayout{
    {
        {SpPunch::IdNr, ftAutoInc},
        {SpPunch::StIdNr, ftInteger},
        {SpPunch::LNr, ftSmallint},
        {SpPunch::TransOK, ftBoolean, 0, false},
        {SpPunch::opTyp, ftSmallint},
        {SpPunch::CodeNr, ftSmallint},
        {SpPunch::WKZeit, ftInteger, 0, Zeit::Keine},
        {SpPunch::ChipNr, ftInteger},
    },
    {{"", SpPunch::IdNr, Primary, icNone},
     {SpPunch::ByStLNr, Keys(SpPunch::StIdNr, SpPunch::LNr, SpPunch::opTyp, SpPunch::CodeNr),
      ixCaseInsensitive}},
};

// --- Creators and new records ---

void CreateTeilnDB(const QString& wkVerz, const QString& tableName) {
    CreateOrReplaceLayoutTable(wkVerz, tableName, TeilnLayout);
}

void CreateTeilnStDB(const QString& wkVerz, const QString& tableName) {
    CreateOrReplaceLayoutTable(wkVerz, tableName, TeilnStLayout);
}

void CreateKatDB(const QString& wkVerz, const QString& tableName) {
    CreateOrReplaceLayoutTable(wkVerz, tableName, KatLayout);
}

void CreateBahnenDB(const QString& wkVerz, const QString& tableName) {
    CreateOrReplaceLayoutTable(wkVerz, tableName, BahnenLayout);
}

void CreateBahnTeilDB(const QString& wkVerz, const QString& tableName) {
    CreateOrReplaceLayoutTable(wkVerz, tableName, BahnTeilLayout);
}

void CreateSpKatDB(const QString& wkVerz, const QString& tableName) {
    CreateOrReplaceLayoutTable(wkVerz, tableName, SpKatLayout);
}

void CreateSpPunchDB(const QString& wkVerz, const QString& tableName) {
    CreateOrReplaceLayoutTable(wkVerz, tableName, SpPunchLayout);
}

void InitTeilnRec(TDataSet& table) {
    InitRecord(table, TeilnLayout);
}

void InitTeilnStRec(TDataSet& table) {
    InitRecord(table, TeilnStLayout);
    InitRecord(table, {{{TeilnSt::Name, ftString, 24, MLText("N.N.")}}, {}});
}

void InitKatRec(TDataSet& table) {
    InitRecord(table, KatLayout);
}

void InitBahnenRec(TDataSet& table) {
    InitRecord(table, BahnenLayout);
}

void InitBahnTeilRec(TDataSet& table) {
    InitRecord(table, BahnTeilLayout);
}

void InitSpKatRec(TDataSet& table) {
    InitRecord(table, SpKatLayout);
}

void InitSpPunchRec(TDataSet& table) {
    InitRecord(table, SpPunchLayout);
}

// --- A new competition ---

void CreateNeuenWK(const QString& wkVerz) {
    static constexpr TNewWKTable tables[]{
        {WKCfg::Table, CreateWKCfgDB},         {Teiln::Table, CreateTeilnDB},
        {TeilnSt::Table, CreateTeilnStDB},     {Adress::Table, CreateAdressDB},
        {Club::Table, CreateClubDB},           {Kat::Table, CreateKatDB},
        {KatTyp::Table, CreateKatTypDB},       {Chip::Table, CreateRealChipDB},
        {SIStation::Table, CreateSIStationDB}, {SIPunch::Table, CreateSIPunchDB},
        {Bahnen::Table, CreateBahnenDB},       {BahnTeil::Table, CreateBahnTeilDB},
        {PosBes::Table, CreatePosbesDB},       {PosReserv::Table, CreatePosReservDB},
        {SpKat::Table, CreateSpKatDB},         {SpPunch::Table, CreateSpPunchDB},
        {FinishLog::Table, CreateFinishLogDB},
    };
    CreateWKFolder(wkVerz, tables);
}
