#include "data/schema/QVTables.h"

#include "data/competition/OLWKDaten.h"
#include "data/competition/WKFolders.h"
#include "framework/basics/WKZeit.h"
#include "framework/basics/ZNML.h"
#include "framework/tabledb/DBTables.h"
#include "platform/Secrets.h"

static constexpr TIndexOptions Primary = ixPrimary | ixUnique;

using TFields = std::vector<TLayoutField>;

// Fields that exist ten times, all of them for leg 1 first, then for leg 2 …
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
        {"WKApp", ftString, 10, "QV"},
        {"WKDBVersion", ftString, 10, OLDBVersion},
        {"WKBez", ftString, 60},
        {"WKRptZus1", ftString, 60},
        {"WKRptZus2", ftString, 60},
        {"WKRptPrintExtraLine", ftBoolean, 0, false},
        {"WKNzDatum", ftDateTime},
        {"WKNullzeit", ftInteger},
        {"WKChipSystem", ftSmallint},
        {"WKDauerSI", ftSmallint, 0, 0},
        {"WKPunchZielzeit", ftBoolean, 0, true},
        {"WKZielPostenTyp", ftSmallint, 0, 0},
        {"WKCalcZeitFormat", ftSmallint, 0, SSMMSS},
        {"WKDazeZielCodeNr1", ftSmallint},
        {"WKDazeZielCodeNr2", ftSmallint},
        {"WKDazeZielCodeNr3", ftSmallint},
        {"WKChipOptionsOK", ftBoolean, 0, false},
        {"WKMietChipPreis", ftCurrency, 0, 0.0},
    };
    for (int k = 1; k <= 5; ++k) {
        const QString number = QString::number(k);
        Add(fields,
            {{"WKSondergeldName" + number, ftString, 60, MLText("Gebuehr Nr.") + " " + number},
             {"WKSondergeldPreis" + number, ftCurrency, 0, 0.0}});
    }
    Add(fields, {
                    {"WKStlDefVakant", ftSmallint, 0, 10},
                    {"WKStlDefVakantUnit", ftSmallint, 0, 0},
                    {"WKStlStartNr1", ftInteger},
                    {"WKStlVakant", ftSmallint, 0, 2},
                    {"WKStlStartNrKat", ftBoolean, 0, true},
                    {"WKInsCodeList", ftString, 80},
                    {"WKLastInsCode", ftSmallint},
                    {"WKStgAdd", ftCurrency, 0, 50.0},
                    {"WKStgAddUnit", ftSmallint, 0, 0},
                    {"WKMldLateDatum", ftDateTime},
                    {"WKNotstartAmEnde", ftBoolean, 0, false},
                });
    return {fields, {}};
}

void CreateWKCfgDB(const QString& wkVerz, const QString& tableName) {
    const TTableLayout layout = WKCfgLayout();
    CreateLayoutTable(wkVerz, tableName, layout, FixedKey("SettingsTables"));
    TKarteiTable table(wkVerz, tableName);
    OpenTable(table);
    table.Append();
    SetLayoutDefaults(table, layout);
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

static TTableLayout MakeTeilnLayout() {
    TFields fields{
        {"IdNr", ftInteger},
        {"EntryIdNr", ftInteger},
        {"StartNr", ftInteger},
        {"ClubNr", ftInteger},
        {"KatNr", ftInteger},
        {"StBez", ftString, 24},
        {"AKKen", ftBoolean, 0, false},
        {"StBlock", ftSmallint},
    };
    AddLegFields(fields, {{"NCKen", ftSmallint, 0, 0},
                          {"Start", ftInteger, 0, Zeit::Keine},
                          {"Ziel", ftInteger, 0, Zeit::Keine}});
    Add(fields, {
                    {"GutZeit", ftInteger, 0, Zeit::Keine},
                    {"StrafZeit", ftInteger, 0, Zeit::Keine},
                    {"NCKommentar", ftString, 60},
                    {"Num1", ftInteger},
                    {"Num2", ftInteger},
                    {"Num3", ftInteger},
                    {"Text1", ftString, 20},
                    {"Text2", ftString, 20},
                    {"Text3", ftString, 20},
                    {"Bezahlt", ftBoolean, 0, false},
                    {"IstStartgeld", ftCurrency},
                });
    return {fields,
            {
                {"", "IdNr", Primary},
                {"KatNr", "KatNr"},
                {"StartNr", "StartNr"},
                {"ClubNr", "ClubNr"},
                {"EntryIdNr", "EntryIdNr"},
            }};
}
static const TTableLayout TeilnLayout = MakeTeilnLayout();

static const TTableLayout TeilnStLayout{
    {
        {"IdNr", ftInteger},
        {"StIdNr", ftInteger},
        {"LNr", ftSmallint},
        {"Name", ftString, 24},
        {"Vorname", ftString, 16},
        {"Jgg", ftSmallint},
        {"Maennlich", ftBoolean, 0, true},
        {"DBIdNr", ftString, 10},
        {"IOFIdNr", ftString, 10},
        {"Var", ftString, 10},
        {"TbNr", ftInteger},
        {"Xtra", ftBoolean, 0, false},
        {"Start", ftInteger, 0, Zeit::Keine},
        {"Ziel", ftInteger, 0, Zeit::Keine},
        {"Zeit", ftInteger, 0, Zeit::Keine},
        {"NCKen", ftSmallint, 0, 0},
        {"MergeText", ftString, 60},
        {"ArchivIdNr", ftInteger},
        {"AdressIdNr", ftInteger},
        {"ChipNr", ftInteger},
        {"ChipNrBck", ftInteger},
        {"MietChip", ftBoolean, 0, false},
        {"Num1", ftInteger},
        {"Num2", ftInteger},
        {"Text1", ftString, 20},
        {"Text2", ftString, 20},
    },
    {
        {"", "IdNr", Primary},
        {"Name", "Name;Vorname", ixCaseInsensitive},
        {"StLNr", "StIdNr;LNr"},
        {"ChipNr", "ChipNr"},
    },
};

// --- Classes ---

static TTableLayout MakeKatLayout() {
    TFields fields{
        {"KatNr", ftInteger},
        {"KatKurz", ftString, 12},
        {"KatLang", ftString, 20},
        {"KatTx", ftString, 80},
        {"SortIdNr", ftInteger},
        {"StartNr1", ftInteger},
        {"StartZ1", ftInteger, 0, Zeit::Keine},
        {"Vakant", ftSmallint},
        {"AnzL", ftSmallint},
        {"Startgeld", ftCurrency},
        {"Startgeld2", ftCurrency},
        {"StartgeldXtra", ftCurrency},
        {"KatTyp1", ftSmallint, 0, 0},
        {"Num1", ftInteger},
        {"Num2", ftInteger},
        {"Num3", ftInteger},
    };
    AddLegFields(fields, {{"BahnNr", ftInteger}});
    AddLegFields(fields, {{"Xtra", ftBoolean, 0, false}});
    AddLegFields(fields, {{"NotStartZ1", ftInteger, 0, Zeit::Keine}});
    AddLegFields(
        fields, {{"RestartZ", ftInteger, 0, Zeit::Keine}, {"RestartL", ftInteger, 0, Zeit::Keine}});
    AddLegFields(fields, {{"ErgDr", ftInteger, 0, 0}, {"ErgDrOW", ftInteger, 0, 0}});
    return {fields, {{"", "KatNr", Primary}, {"KatKurz", "KatKurz", ixUnique | ixCaseInsensitive}}};
}
static const TTableLayout KatLayout = MakeKatLayout();

// --- Courses ---

static const TTableLayout BahnenLayout{
    {
        {"BahnNr", ftInteger},
        {"Bez", ftString, 30},
        {"ZielStr", ftSmallint},
        {"ZielTyp", ftSmallint, 0, 0},
        {"StartCodeNr", ftSmallint},
        {"SimpleModus", ftBoolean, 0, false},
        {"AnzTb", ftSmallint},
        {"AnzVar", ftSmallint},
        {"AnzKombi", ftInteger},
    },
    {{"", "BahnNr", Primary}, {"Bez", "Bez", ixUnique | ixCaseInsensitive}},
};

static TTableLayout MakeBahnTeilLayout() {
    TFields fields{
        {"IdNr", ftInteger},       {"BahnNr", ftInteger},       {"TbNr", ftSmallint},
        {"Var", ftString, 1, "A"}, {"ImportVar", ftString, 10}, {"BahnKm", ftFloat},
        {"BahnHm", ftSmallint},
    };
    for (int i = 1; i <= 64; ++i) fields.push_back({"CodeNr" + QString::number(i), ftSmallint});
    return {fields, {{"", "IdNr", Primary}, {"TbNrVar", "BahnNr;TbNr;Var", ixCaseInsensitive}}};
}
static const TTableLayout BahnTeilLayout = MakeBahnTeilLayout();

// --- Controls on the way ---

static const TTableLayout SpKatLayout{
    {
        {"IdNr", ftInteger},
        {"KatNr", ftInteger},
        {"LNr", ftSmallint},
        {"PNr", ftSmallint},
        {"CodeNr", ftSmallint},
        {"Show", ftBoolean, 0, true},
        {"Text", ftString, 30},
    },
    {{"", "IdNr", Primary}, {"KatNr", "KatNr;LNr;PNr;CodeNr", ixCaseInsensitive}},
};

static const TTableLayout SpPunchLayout{
    {
        {"IdNr", ftAutoInc},
        {"StIdNr", ftInteger},
        {"LNr", ftSmallint},
        {"TransOK", ftBoolean, 0, false},
        {"opTyp", ftSmallint},
        {"CodeNr", ftSmallint},
        {"WKZeit", ftInteger, 0, Zeit::Keine},
        {"ChipNr", ftInteger},
    },
    {{"", "IdNr", Primary, icNone}, {"StLNr", "StIdNr;LNr;opTyp;CodeNr", ixCaseInsensitive}},
};

// --- Creators and new records ---

void CreateTeilnDB(const QString& wkVerz, const QString& tableName) {
    CreateLayoutTable(wkVerz, tableName, TeilnLayout);
}

void CreateTeilnStDB(const QString& wkVerz, const QString& tableName) {
    CreateLayoutTable(wkVerz, tableName, TeilnStLayout);
}

void CreateKatDB(const QString& wkVerz, const QString& tableName) {
    CreateLayoutTable(wkVerz, tableName, KatLayout);
}

void CreateBahnenDB(const QString& wkVerz, const QString& tableName) {
    CreateLayoutTable(wkVerz, tableName, BahnenLayout);
}

void CreateBahnTeilDB(const QString& wkVerz, const QString& tableName) {
    CreateLayoutTable(wkVerz, tableName, BahnTeilLayout);
}

void CreateSpKatDB(const QString& wkVerz, const QString& tableName) {
    CreateLayoutTable(wkVerz, tableName, SpKatLayout);
}

void CreateSpPunchDB(const QString& wkVerz, const QString& tableName) {
    CreateLayoutTable(wkVerz, tableName, SpPunchLayout);
}

void InitTeilnRec(TDataSet& table) {
    InitLayoutRec(table, TeilnLayout);
}

void InitTeilnStRec(TDataSet& table) {
    InitLayoutRec(table, TeilnStLayout);
    InitLayoutRec(table, {{{"Name", ftString, 24, MLText("N.N.")}}, {}});
}

void InitKatRec(TDataSet& table) {
    InitLayoutRec(table, KatLayout);
}

void InitBAhnenRec(TDataSet& table) {
    InitLayoutRec(table, BahnenLayout);
}

void InitBAhnTeilRec(TDataSet& table) {
    InitLayoutRec(table, BahnTeilLayout);
}

void InitSpKatRec(TDataSet& table) {
    InitLayoutRec(table, SpKatLayout);
}

void InitSpPunchRec(TDataSet& table) {
    InitLayoutRec(table, SpPunchLayout);
}

// --- A new competition ---

void CreateNeuenWK(const QString& wkVerz) {
    static constexpr TNewWKTable tables[]{
        {"WKCfg", CreateWKCfgDB},         {"Teiln", CreateTeilnDB},
        {"TeilnSt", CreateTeilnStDB},     {"Adress", CreateAdressDB},
        {"Club", CreateClubDB},           {"Kat", CreateKatDB},
        {"KatTyp", CreateKatTypDB},       {"Chip", CreateRealChipDB},
        {"SIStation", CreateSIStationDB}, {"SIPunch", CreateSIPunchDB},
        {"Bahnen", CreateBahnenDB},       {"BahnTeil", CreateBahnTeilDB},
        {"PosBes", CreatePosbesDB},       {"PosReserv", CreatePosReservDB},
        {"SpKat", CreateSpKatDB},         {"SpPunch", CreateSpPunchDB},
        {"FinishLog", CreateFinishLogDB},
    };
    CreateWKFolder(wkVerz, tables);
}
