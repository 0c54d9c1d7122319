#include "data/backup/RepairSchema.h"

#include "data/competition/OLWKDaten.h"
#include "data/schema/ArchivTables.h"
#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"

#include <ranges>

bool TRepairSchema::HasCurrentLayout(const QString& tableName, const QString& dbVersion) const {
    if (dbVersion.startsWith(DBVersion)) return true;
    for (const TVersion& version : FormerVersions | std::views::reverse) {
        if (version.ChangedTables.contains(tableName)) return false;
        if (version.DBVersion == dbVersion) return true;
    }
    return false;
}

QString TRepairSchema::LastVersionWithFormerLayouts(const QStringList& tables) const {
    const auto isFormer = [&](const QString& dbVersion) {
        return std::ranges::none_of(
            tables, [&](const QString& name) { return HasCurrentLayout(name, dbVersion); });
    };
    if (tables.isEmpty()) return DBVersion;
    for (const TVersion& version : FormerVersions | std::views::reverse) {
        if (isFormer(version.DBVersion)) return version.DBVersion;
    }
    return DBVersion;
}

TRepairSchema RepairSchemaOfWK() {
    return {.WKApp = "QV",
            .DBVersion = OLDBVersion,
            .Tables = {WKCfg::Table, Teiln::Table, TeilnSt::Table, Adress::Table, Club::Table,
                       Kat::Table, KatTyp::Table, Chip::Table, SIStation::Table, SIPunch::Table,
                       Bahnen::Table, BahnTeil::Table, PosBes::Table, PosReserv::Table,
                       SpKat::Table, SpPunch::Table, FinishLog::Table},
            .CreateNew = CreateNeuenWK,
            .InitRecs =
                {
                    {Teiln::Table, InitTeilnRec},
                    {TeilnSt::Table, InitTeilnStRec},
                    {Adress::Table, InitAdressRec},
                    {Club::Table, InitClubRec},
                    {Kat::Table, InitKatRec},
                    {KatTyp::Table, InitKatTypRec},
                    {Chip::Table, InitChipRec},
                    {SIStation::Table, InitSIStationRec},
                    {SIPunch::Table, InitSIPunchRec},
                    {Bahnen::Table, InitBahnenRec},
                    {BahnTeil::Table, InitBahnTeilRec},
                    {PosBes::Table, InitPosbesRec},
                    {PosReserv::Table, InitPosReservRec},
                    {SpKat::Table, InitSpKatRec},
                    {SpPunch::Table, InitSpPunchRec},
                    {FinishLog::Table, InitFinishLogRec},
                },
            .FormerVersions = {
                {"V110BL",
                 {Kat::Table, KatTyp::Table, Chip::Table, SpPunch::Table, SpKat::Table,
                  Bahnen::Table, BahnTeil::Table, TeilnSt::Table}},
                {"V120AA", {}},
                {"V120AB", {Teiln::Table}},
                {"V120AC", {TeilnSt::Table}},
                {"V120AD", {TeilnSt::Table}},
            }};
}

TRepairSchema RepairSchemaOfArchiv() {
    return {.WKApp = "AM",
            .DBVersion = ArchivDBVersion,
            .Tables = {WKCfg::Table, ArTeiln::Table, ArAdress::Table, ArClub::Table, ArKat::Table,
                       ArKatTyp::Table},
            .CreateNew = CreateNeuesArchiv,
            .InitRecs = {{ArTeiln::Table, InitArTeilnRec}, {ArKat::Table, InitArKatRec}},
            .FormerVersions = {{"V110BE", {}},
                               {"V120AA", {ArKat::Table, ArKatTyp::Table}},
                               {"V120AB", {ArTeiln::Table}}}};
}
