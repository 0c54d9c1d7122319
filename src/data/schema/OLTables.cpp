#include "data/schema/OLTables.h"

#include "data/rules/TableChanges.h"
#include "data/schema/FieldNames.h"
#include "framework/basics/WKZeit.h"
#include "framework/basics/ZNML.h"

static constexpr TIndexOptions Primary = ixPrimary | ixUnique;

using TFields = std::vector<TLayoutField>;

// Adds numbered fields, such as "Text1" to "Text3".
static void AddNumbered(TFields& fields, const QString& stem, int count, TFieldType type,
                        int size = 0, const QVariant& defaultValue = {}) {
    for (int i = 1; i <= count; ++i) {
        fields.push_back({stem + QString::number(i), type, size, defaultValue});
    }
}

// --- Competition and archive alike ---

static const TTableLayout KatTypLayout{
    {{KatTyp::IdNr, ftInteger}, {KatTyp::Name, ftString, 60}},
    {{"", KatTyp::IdNr, Primary}},
};

static const TTableLayout AdressLayout{
    {
        {Adress::IdNr, ftInteger},
        {Adress::PLZ, ftString, 10},
        {Adress::Ort, ftString, 30},
        {Adress::Name, ftString, 24},
        {Adress::Vorname, ftString, 16},
        {Adress::Strasse, ftString, 24},
        {Adress::Zus, ftString, 24},
        {Adress::Tel, ftString, 20},
        {Adress::Mobil, ftString, 20},
        {Adress::Fax, ftString, 20},
        {Adress::EMail, ftString, 40},
    },
    {
        {"", Adress::IdNr, Primary},
        {Adress::ByPLZOrt, Keys(Adress::PLZ, Adress::Ort), ixCaseInsensitive},
        {Adress::ByName, Keys(Adress::Name, Adress::Vorname), ixCaseInsensitive},
    },
};

static TTableLayout ClubLayout(bool isArchiv) {
    TFields fields{
        {Club::ClubNr, ftInteger}, {Club::Ort, ftString, 30},     {Club::Abk, ftString, 16},
        {Club::Nat, ftString, 3},  {Club::ClubOrt, ftString, 30}, {Club::Region, ftString, 30},
    };
    if (!isArchiv) {
        AddNumbered(fields, Club::SGAnz.Stem, 5, ftSmallint, 0, 0);
        AddNumbered(fields, Club::SG.Stem, 5, ftCurrency, 0, 0.0);
        fields.push_back({Club::ArchivIdNr, ftInteger});
    }
    AddNumbered(fields, Club::AdressIdNr.Stem, 3, ftInteger);
    AddNumbered(fields, "Num", 2, ftInteger);
    AddNumbered(fields, "Text", 2, ftString, 30);
    if (!isArchiv) AddNumbered(fields, Club::StBlock.Stem, 6, ftSmallint);
    return {fields,
            {{"", Club::ClubNr, Primary},
             {Club::ByOrtAbk, Keys(Club::Ort, Club::Abk), ixUnique | ixCaseInsensitive}}};
}

void CreateKatTypTable(const QString& folder, const QString& tableName) {
    CreateOrReplaceLayoutTable(folder, tableName, KatTypLayout);
}

void CreateAdressTable(const QString& folder, const QString& tableName) {
    CreateOrReplaceLayoutTable(folder, tableName, AdressLayout);
}

void CreateClubTable(const QString& folder, const QString& tableName, bool isArchiv) {
    CreateOrReplaceLayoutTable(folder, tableName, ClubLayout(isArchiv));
}

void InitClubSGFelder(TDataSet& clubDB, bool isArchiv) {
    static const TTableLayout layouts[]{ClubLayout(false), ClubLayout(true)};
    InitRecord(clubDB, layouts[isArchiv]);
}

void InitKatTypDB(TKarteiTable& table) {
    TTableTransaction transaction(table); // flushes the table only once
    for (int n = 1; n <= 10; ++n) {
        const QString name = MLText("Cat_type_" + QString::number(n));
        if (name == QString::number(n)) break; // there are no more types in this language
        table.Append();
        table.FieldByName(KatTyp::IdNr).SetValue(n);
        table.FieldByName(KatTyp::Name).SetValue(name);
        table.Post();
    }
    transaction.Commit();
}

// --- Read cards ---

// Adds the fields of a punch: station code, day and time.
static void AddPunchFields(TFields& fields, const QString& stem, const QString& number = {}) {
    fields.push_back({stem + "P" + number, ftSmallint});
    fields.push_back({stem + "Tag" + number, ftSmallint});
    fields.push_back({stem + number, ftInteger});
}

static TTableLayout ChipLayout(bool isLogDB) {
    TFields fields;
    if (isLogDB) fields.push_back({Chip::RecordIdNr, ftInteger});
    fields.insert(fields.end(), {
                                    {Chip::IdNr, ftInteger},
                                    {Chip::TbNr, ftSmallint},
                                    {Chip::ChipVersion, ftSmallint},
                                    {Chip::ProdDatum, ftDateTime},
                                    {Chip::DazeProdWeek, ftSmallint},
                                    {Chip::DazeProdYear, ftSmallint},
                                    {Chip::ChipNr, ftInteger},
                                    {Chip::ChipLesezeit, ftDateTime},
                                    {Chip::ChipManzeit, ftDateTime},
                                    {Chip::ChipCnt, ftSmallint},
                                });
    for (const char* stem : {Chip::ChipStart, Chip::ChipLastPosten, Chip::ChipZiel, Chip::ChipClear,
                             Chip::ChipCheck}) {
        AddPunchFields(fields, stem);
    }
    for (int i = 1; i <= 64; ++i)
        AddPunchFields(fields, Chip::ChipStempel.Stem, QString::number(i));
    if (!isLogDB)
        return {fields,
                {{"", Keys(Chip::IdNr, Chip::TbNr), Primary}, {Chip::ByChipNr, Chip::ChipNr}}};
    return {fields,
            {{"", Keys(Chip::RecordIdNr, Chip::TbNr), Primary},
             {Chip::ByIdNr, Chip::IdNr},
             {Chip::ByChipNr, Chip::ChipNr}}};
}

// --- Stations and punches ---

static const TTableLayout SIStationLayout{
    {
        {SIStation::IdNr, ftInteger},
        {SIStation::Boardnumber, ftInteger},
        {SIStation::SILesezeit, ftDateTime},
        {SIStation::MCnumber, ftInteger},
        {SIStation::BoardVersion, ftSmallint},
        {SIStation::HWFunction, ftInteger},
        {SIStation::SoftVersion, ftString, 10},
        {SIStation::ProdDate, ftDateTime},
        {SIStation::StationStatus, ftSmallint},
        {SIStation::SCA, ftSmallint},
        {SIStation::BattKap, ftInteger},
        {SIStation::BattVerbrauch, ftInteger},
        {SIStation::BattDatum, ftDateTime},
        {SIStation::CfgValid, ftBoolean, 0, false},
        {SIStation::BMS, ftSmallint},
        {SIStation::Cfg0, ftSmallint},
        {SIStation::Cfg1, ftSmallint},
        {SIStation::ActiveOn, ftBoolean, 0, false},
        {SIStation::RSPower, ftBoolean, 0, false},
        {SIStation::ExtTimer, ftBoolean, 0, false},
        {SIStation::RFModule, ftBoolean, 0, false},
        {SIStation::RTClock, ftBoolean, 0, false},
        {SIStation::SC, ftSmallint},
        {SIStation::SCTraining, ftSmallint},
        {SIStation::ModeId, ftSmallint},
        {SIStation::CodeNr, ftSmallint},
        {SIStation::CPCAutosend, ftBoolean, 0, false},
        {SIStation::WeckZeit, ftDateTime},
        {SIStation::EndeZeit, ftDateTime},
    },
    {{"", SIStation::IdNr, Primary}},
};

static const TTableLayout SIPunchLayout{
    {
        {SIPunch::IdNr, ftInteger},
        {SIPunch::Boardnumber, ftInteger},
        {SIPunch::ChipStempelP, ftSmallint},
        {SIPunch::ChipStempelTag, ftSmallint},
        {SIPunch::ChipStempel, ftInteger, 0, Zeit::Keine},
        {SIPunch::WKZeit, ftInteger, 0, Zeit::Keine},
        {SIPunch::ChipNr, ftInteger},
        {SIPunch::ModeId, ftSmallint},
    },
    {
        {"", SIPunch::IdNr, Primary},
        {SIPunch::ByChipNr,
         Keys(SIPunch::ChipNr, SIPunch::ChipStempel, SIPunch::Boardnumber, SIPunch::ChipStempelP),
         ixCaseInsensitive},
        {SIPunch::ByBoardnumber, Keys(SIPunch::Boardnumber, SIPunch::IdNr), ixCaseInsensitive},
    },
};

static const TTableLayout PunchLogLayout{
    {
        {PunchLog::IdNr, ftInteger},
        {PunchLog::TransOK, ftBoolean, 0, false},
        {PunchLog::opTyp, ftSmallint},
        {PunchLog::ChipStempelP, ftSmallint},
        {PunchLog::ChipStempelTag, ftSmallint},
        {PunchLog::ChipStempel, ftInteger, 0, Zeit::Keine},
        {PunchLog::ChipNr, ftInteger},
    },
    {{"", PunchLog::IdNr, Primary}},
};

static const TTableLayout FinishLogLayout{
    {
        {FinishLog::IdNr, ftAutoInc},
        {FinishLog::ChipLesezeit, ftDateTime},
        {FinishLog::ChipManzeit, ftDateTime},
        {FinishLog::ChipCnt, ftSmallint},
        {FinishLog::ZTyp, ftSmallint, 0, 9},
        {FinishLog::CodeNr, ftSmallint},
        {FinishLog::Zeit, ftInteger, 0, Zeit::Keine},
        {FinishLog::StartNr, ftInteger},
        {FinishLog::LNr, ftSmallint},
        {FinishLog::FCode, ftSmallint},
        {FinishLog::ChipNr, ftInteger},
        {FinishLog::ChipStempelTag, ftSmallint, 0, -1},
        {FinishLog::ChipStempel, ftInteger, 0, Zeit::Keine},
    },
    {
        {"", FinishLog::IdNr, Primary},
        {FinishLog::ByCodeNr,
         Keys(FinishLog::ZTyp, FinishLog::CodeNr, FinishLog::Zeit),
         {},
         icNone},
        {FinishLog::ByZeit, FinishLog::Zeit, {}, icNone},
    },
};

// --- Controls ---

static const TTableLayout PosbesLayout{
    {
        {PosBes::CodeNr, ftSmallint},
        {PosBes::PTyp, ftSmallint, 0, 0},
        {PosBes::PBes, ftString, 24},
        {PosBes::IOFSymWert, ftString, 10},
        {PosBes::IOFSymC, ftString, 1},
        {PosBes::IOFSymD, ftString, 1},
        {PosBes::IOFSymE, ftString, 1},
        {PosBes::IOFSymF, ftString, 1},
        {PosBes::IOFSymG, ftString, 1},
        {PosBes::IOFSymH, ftString, 1},
    },
    {{"", PosBes::CodeNr, Primary}},
};

static const TTableLayout PosReservLayout{
    {{PosReserv::IdNr, ftInteger},
     {PosReserv::CodeNr, ftSmallint},
     {PosReserv::ReserveCodeNr, ftSmallint}},
    {{"", PosReserv::IdNr, Primary}},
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
    CreateOrReplaceLayoutTable(wkVerz, tableName, ChipLayout(isLogDB));
}

void CreateRealChipDB(const QString& wkVerz, const QString& tableName) {
    CreateChipDB(wkVerz, tableName, false);
}

void CreateChipLogDB(const QString& wkVerz, const QString& tableName) {
    CreateChipDB(wkVerz, tableName, true);
}

void CreateSIStationDB(const QString& wkVerz, const QString& tableName) {
    CreateOrReplaceLayoutTable(wkVerz, tableName, SIStationLayout);
}

void CreateSIPunchDB(const QString& wkVerz, const QString& tableName) {
    CreateOrReplaceLayoutTable(wkVerz, tableName, SIPunchLayout);
}

void CreatePunchLogDB(const QString& wkVerz, const QString& tableName) {
    CreateOrReplaceLayoutTable(wkVerz, tableName, PunchLogLayout);
}

void CreatePosbesDB(const QString& wkVerz, const QString& tableName) {
    CreateOrReplaceLayoutTable(wkVerz, tableName, PosbesLayout);
}

void CreatePosReservDB(const QString& wkVerz, const QString& tableName) {
    CreateOrReplaceLayoutTable(wkVerz, tableName, PosReservLayout);
}

void CreateFinishLogDB(const QString& wkVerz, const QString& tableName) {
    CreateOrReplaceLayoutTable(wkVerz, tableName, FinishLogLayout);
}

void InitClubRec(TDataSet& table) {
    InitClubSGFelder(table, false);
}

void InitSIStationRec(TDataSet& table) {
    InitRecord(table, SIStationLayout);
}

void InitSIPunchRec(TDataSet& table) {
    InitRecord(table, SIPunchLayout);
}

void InitPunchLogRec(TDataSet& table) {
    InitRecord(table, PunchLogLayout);
}

void InitPosbesRec(TDataSet& table) {
    InitRecord(table, PosbesLayout);
}

void InitFinishLogRec(TDataSet& table) {
    InitRecord(table, FinishLogLayout);
}
