#include "data/schema/OLTables.h"

#include "framework/basics/WKZeit.h"
#include "framework/basics/ZNML.h"
#include "framework/controls/forms/ZNMessageDlg.h"

static constexpr TIndexOptions Primary = ixPrimary | ixUnique;

using TFields = std::vector<TLayoutField>;

// "Text1" to "Text3" and the like.
static void AddNumbered(TFields& fields, const QString& stem, int count, TFieldType type,
                        int size = 0, const QVariant& defaultValue = {}) {
    for (int i = 1; i <= count; ++i) {
        fields.push_back({stem + QString::number(i), type, size, defaultValue});
    }
}

// --- Competition and archive alike ---

static const TTableLayout KatTypLayout{
    {{"IdNr", ftInteger}, {"Name", ftString, 60}},
    {{"", "IdNr", Primary}},
};

static const TTableLayout AdressLayout{
    {
        {"IdNr", ftInteger},
        {"PLZ", ftString, 10},
        {"Ort", ftString, 30},
        {"Name", ftString, 24},
        {"Vorname", ftString, 16},
        {"Strasse", ftString, 24},
        {"Zus", ftString, 24},
        {"Tel", ftString, 20},
        {"Mobil", ftString, 20},
        {"Fax", ftString, 20},
        {"EMail", ftString, 40},
    },
    {
        {"", "IdNr", Primary},
        {"PLZOrt", "PLZ;Ort", ixCaseInsensitive},
        {"Name", "Name;Vorname", ixCaseInsensitive},
    },
};

static TTableLayout ClubLayout(bool isArchiv) {
    TFields fields{
        {"ClubNr", ftInteger}, {"Ort", ftString, 30},     {"Abk", ftString, 16},
        {"Nat", ftString, 3},  {"ClubOrt", ftString, 30}, {"Region", ftString, 30},
    };
    if (!isArchiv) {
        AddNumbered(fields, "SGAnz", 5, ftSmallint, 0, 0);
        AddNumbered(fields, "SG", 5, ftCurrency, 0, 0.0);
        fields.push_back({"ArchivIdNr", ftInteger});
    }
    AddNumbered(fields, "AdressIdNr", 3, ftInteger);
    AddNumbered(fields, "Num", 2, ftInteger);
    AddNumbered(fields, "Text", 2, ftString, 30);
    if (!isArchiv) AddNumbered(fields, "StBlock", 6, ftSmallint);
    return {fields, {{"", "ClubNr", Primary}, {"OrtAbk", "Ort;Abk", ixUnique | ixCaseInsensitive}}};
}

void CreateKatTypTable(const QString& folder, const QString& tableName) {
    CreateLayoutTable(folder, tableName, KatTypLayout);
}

void CreateAdressTable(const QString& folder, const QString& tableName) {
    CreateLayoutTable(folder, tableName, AdressLayout);
}

void CreateClubTable(const QString& folder, const QString& tableName, bool isArchiv) {
    CreateLayoutTable(folder, tableName, ClubLayout(isArchiv));
}

void InitClubSGFelder(TDataSet& clubDB, bool isArchiv) {
    static const TTableLayout layouts[]{ClubLayout(false), ClubLayout(true)};
    InitLayoutRec(clubDB, layouts[isArchiv]);
}

bool InitKatTypDB(TKarteiTable& table) {
    try {
        for (int n = 1; n <= 10; ++n) {
            const QString name = MLText("Cat_type_" + QString::number(n));
            if (name == QString::number(n)) break; // the language has no more of them
            table.Append();
            table.FieldByName("IdNr").SetValue(n);
            table.FieldByName("Name").SetValue(name);
            table.Post();
        }
        return true;
    } catch (const EDatabaseError&) {
        ShowDBFehler(nullptr, "Datenbank inkonsistent", table.TableName());
        return false;
    }
}

// --- Read cards ---

// A punch: code of the station, mark of the day, time.
static void AddPunch(TFields& fields, const QString& stem, const QString& number = {}) {
    fields.push_back({stem + "P" + number, ftSmallint});
    fields.push_back({stem + "Tag" + number, ftSmallint});
    fields.push_back({stem + number, ftInteger});
}

static TTableLayout ChipLayout(bool isLogDB) {
    TFields fields;
    if (isLogDB) fields.push_back({"RecordIdNr", ftInteger});
    fields.insert(fields.end(), {
                                    {"IdNr", ftInteger},
                                    {"TbNr", ftSmallint},
                                    {"ChipVersion", ftSmallint},
                                    {"ProdDatum", ftDateTime},
                                    {"DazeProdWeek", ftSmallint},
                                    {"DazeProdYear", ftSmallint},
                                    {"ChipNr", ftInteger},
                                    {"ChipLesezeit", ftDateTime},
                                    {"ChipManzeit", ftDateTime},
                                    {"ChipCnt", ftSmallint},
                                });
    for (const char* stem : {"ChipStart", "ChipLastPosten", "ChipZiel", "ChipClear", "ChipCheck"}) {
        AddPunch(fields, stem);
    }
    for (int i = 1; i <= 64; ++i) AddPunch(fields, "ChipStempel", QString::number(i));
    if (!isLogDB) return {fields, {{"", "IdNr;TbNr", Primary}, {"ChipNr", "ChipNr"}}};
    return {fields, {{"", "RecordIdNr;TbNr", Primary}, {"IdNr", "IdNr"}, {"ChipNr", "ChipNr"}}};
}

// --- Stations and punches ---

static const TTableLayout SIStationLayout{
    {
        {"IdNr", ftInteger},
        {"Boardnumber", ftInteger},
        {"SILesezeit", ftDateTime},
        {"MCnumber", ftInteger},
        {"BoardVersion", ftSmallint},
        {"HWFunction", ftInteger},
        {"SoftVersion", ftString, 10},
        {"ProdDate", ftDateTime},
        {"StationStatus", ftSmallint},
        {"SCA", ftSmallint},
        {"BattKap", ftInteger},
        {"BattVerbrauch", ftInteger},
        {"BattDatum", ftDateTime},
        {"CfgValid", ftBoolean, 0, false},
        {"BMS", ftSmallint},
        {"Cfg0", ftSmallint},
        {"Cfg1", ftSmallint},
        {"ActiveOn", ftBoolean, 0, false},
        {"RSPower", ftBoolean, 0, false},
        {"ExtTimer", ftBoolean, 0, false},
        {"RFModule", ftBoolean, 0, false},
        {"RTClock", ftBoolean, 0, false},
        {"SC", ftSmallint},
        {"SCTraining", ftSmallint},
        {"ModeId", ftSmallint},
        {"CodeNr", ftSmallint},
        {"CPCAutosend", ftBoolean, 0, false},
        {"WeckZeit", ftDateTime},
        {"EndeZeit", ftDateTime},
    },
    {{"", "IdNr", Primary}},
};

static const TTableLayout SIPunchLayout{
    {
        {"IdNr", ftInteger},
        {"Boardnumber", ftInteger},
        {"ChipStempelP", ftSmallint},
        {"ChipStempelTag", ftSmallint},
        {"ChipStempel", ftInteger, 0, Zeit::Keine},
        {"WKZeit", ftInteger, 0, Zeit::Keine},
        {"ChipNr", ftInteger},
        {"ModeId", ftSmallint},
    },
    {
        {"", "IdNr", Primary},
        {"ChipNr", "ChipNr;ChipStempel;Boardnumber;ChipStempelP", ixCaseInsensitive},
        {"Boardnumber", "Boardnumber;IdNr", ixCaseInsensitive},
    },
};

static const TTableLayout PunchLogLayout{
    {
        {"IdNr", ftInteger},
        {"TransOK", ftBoolean, 0, false},
        {"opTyp", ftSmallint},
        {"ChipStempelP", ftSmallint},
        {"ChipStempelTag", ftSmallint},
        {"ChipStempel", ftInteger, 0, Zeit::Keine},
        {"ChipNr", ftInteger},
    },
    {{"", "IdNr", Primary}},
};

static const TTableLayout FinishLogLayout{
    {
        {"IdNr", ftAutoInc},
        {"ChipLesezeit", ftDateTime},
        {"ChipManzeit", ftDateTime},
        {"ChipCnt", ftSmallint},
        {"ZTyp", ftSmallint, 0, 9},
        {"CodeNr", ftSmallint},
        {"Zeit", ftInteger, 0, Zeit::Keine},
        {"StartNr", ftInteger},
        {"LNr", ftSmallint},
        {"FCode", ftSmallint},
        {"ChipNr", ftInteger},
        {"ChipStempelTag", ftSmallint, 0, -1},
        {"ChipStempel", ftInteger, 0, Zeit::Keine},
    },
    {
        {"", "IdNr", Primary},
        {"CodeNr", "ZTyp;CodeNr;Zeit", {}, icNone},
        {"Zeit", "Zeit", {}, icNone},
    },
};

// --- Controls ---

static const TTableLayout PosbesLayout{
    {
        {"CodeNr", ftSmallint},
        {"PTyp", ftSmallint, 0, 0},
        {"PBes", ftString, 24},
        {"IOFSymWert", ftString, 10},
        {"IOFSymC", ftString, 1},
        {"IOFSymD", ftString, 1},
        {"IOFSymE", ftString, 1},
        {"IOFSymF", ftString, 1},
        {"IOFSymG", ftString, 1},
        {"IOFSymH", ftString, 1},
    },
    {{"", "CodeNr", Primary}},
};

static const TTableLayout PosReservLayout{
    {{"IdNr", ftInteger}, {"CodeNr", ftSmallint}, {"ReserveCodeNr", ftSmallint}},
    {{"", "IdNr", Primary}},
};

static const TTableLayout VoidLegLayout{
    {
        {"IdNr", ftInteger},
        {"CodeNr1", ftInteger},
        {"CodeNr2", ftInteger},
        {"AllVoided", ftBoolean, 0, true},
        {"VoidedLimit", ftInteger, 0, Zeit::Keine},
        {"KatNr1", ftInteger},
        {"KatNr2", ftInteger},
        {"KatNr3", ftInteger},
        {"KatNr4", ftInteger},
        {"KatNr5", ftInteger},
    },
    {{"", "IdNr", Primary}, {"CodeNr", "CodeNr1;CodeNr2", {}, icNone}},
};

// --- The tables of a competition ---

void CreateKatTypDB(const QString& wkVerz, const QString& tableName) {
    CreateKatTypTable(wkVerz, tableName);
}

void CreateAdressDB(const QString& wkVerz, const QString& tableName) {
    CreateAdressTable(wkVerz, tableName);
}

void CreateClubDB(const QString& wkVerz, const QString& tableName) {
    CreateClubTable(wkVerz, tableName, false);
}

void CreateChipDB(const QString& wkVerz, const QString& tableName, bool isLogDB) {
    CreateLayoutTable(wkVerz, tableName, ChipLayout(isLogDB));
}

void CreateRealChipDB(const QString& wkVerz, const QString& tableName) {
    CreateChipDB(wkVerz, tableName, false);
}

void CreateChipLogDB(const QString& wkVerz, const QString& tableName) {
    CreateChipDB(wkVerz, tableName, true);
}

void CreateSIStationDB(const QString& wkVerz, const QString& tableName) {
    CreateLayoutTable(wkVerz, tableName, SIStationLayout);
}

void CreateSIPunchDB(const QString& wkVerz, const QString& tableName) {
    CreateLayoutTable(wkVerz, tableName, SIPunchLayout);
}

void CreatePunchLogDB(const QString& wkVerz, const QString& tableName) {
    CreateLayoutTable(wkVerz, tableName, PunchLogLayout);
}

void CreatePosbesDB(const QString& wkVerz, const QString& tableName) {
    CreateLayoutTable(wkVerz, tableName, PosbesLayout);
}

void CreatePosReservDB(const QString& wkVerz, const QString& tableName) {
    CreateLayoutTable(wkVerz, tableName, PosReservLayout);
}

void CreateFinishLogDB(const QString& wkVerz, const QString& tableName) {
    CreateLayoutTable(wkVerz, tableName, FinishLogLayout);
}

void CreateVoidLegDB(const QString& wkVerz, const QString& tableName) {
    CreateLayoutTable(wkVerz, tableName, VoidLegLayout);
}

void InitClubRec(TDataSet& table) {
    InitClubSGFelder(table, false);
}

void InitSIStationRec(TDataSet& table) {
    InitLayoutRec(table, SIStationLayout);
}

void InitSIPunchRec(TDataSet& table) {
    InitLayoutRec(table, SIPunchLayout);
}

void InitPunchLogRec(TDataSet& table) {
    InitLayoutRec(table, PunchLogLayout);
}

void InitPosbesRec(TDataSet& table) {
    InitLayoutRec(table, PosbesLayout);
}

void InitFinishLogRec(TDataSet& table) {
    InitLayoutRec(table, FinishLogLayout);
}

void InitVoidLegRec(TDataSet& table) {
    InitLayoutRec(table, VoidLegLayout);
}
