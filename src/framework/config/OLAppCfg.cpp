#include "framework/config/OLAppCfg.h"

TOLAppCfg::TOLAppCfg() {
    // clang-format off
    AddSettings({
        {"General", "QuickEnterMode", &MldQuickEnter, sgGeneral, true},
        {"General", "AutoArchive", &MldAutoArchiv, sgGeneral},
        {"General", "EOD", &MldEOD, sgGeneral},
        {"General", "EntryCalcStart", &MldCalcStart, sgGeneral},
        {"General", "EntryCalcStartBefore", &MldCalcStartVorn, sgGeneral, true},
        {"General", "EntryAutoLabels", &MldAutoLabels, sgGeneral},
        {"General", "EntryNAmeFromChip", &MldNameVomChip, sgGeneral},
        {"General", "ArchiveChipNo", &MldArchivChipNr, sgGeneral},
        {"General", "ArchiveCopyCat", &UseArchivKat, sgGeneral, true},
        {"General", "ArchiveCopyClubno", &UseArchivClubNr, sgGeneral, true},
        {"General", "CDescType", &PosBesTyp, sgGeneral},
        {"General", "SheetMode", &SchnellwModus, sgGeneral, 1},
        {"General", "ViewMode", &ZielSIEingabeModus, sgGeneral},
        {"General", "EvImportClubNew", &WKImportClubNeu, sgGeneral, true},
        {"General", "EvImportKatNew", &WKImportKatNeu, sgGeneral, true},
        {"General", "EvImportSITeilnNew", &WKImportSITeilnNeu, sgGeneral, true},
        {"General", "EvImportTeilnAction", &WKImportTeilnAction, sgGeneral},
        {"General", "EvImportTeilnIdentField", &WKImportTeilnIdentField, sgGeneral, "StartNr"},
        {"General", "EvImportCourseAction", &ImportBahnAction, sgGeneral},
        {"General", "EvImportCourseFormat", &ImportBahnFormat, sgGeneral},
        {"General", "CoursesImportControlsNew", &ImportPostenNeu, sgGeneral, true},
        {"General", "LiveResultCount", &ErgLiveAnzFenster, sgLiveResults},

        {"Eventor", "TimeShiftISO8601Hour", &TimeShiftIso8601Hour, sgEventor},
        {"Eventor", "TimeShiftISO8601Min", &TimeShiftIso8601Min, sgEventor},
        {"Eventor", "TimeShiftISO8601HourZT", &TimeShiftIso8601HourNZ, sgEventor},
        {"Eventor", "TimeShiftISO8601MinZT", &TimeShiftIso8601MinNZ, sgEventor},
        {"Eventor", "LastInstallId", EnumField(LastEvInstallId, eviAUS), sgEventor, 1},
        {"Eventor", "LastOrganisationId", &LastEvOrganisationId, sgEventor, -1},
        {"Eventor", "LastClub", &LastEvClub, sgEventor},
        {"Eventor", "Username_IOF", &EvUsername[eviIOF], sgEventor, {}, sfSecret},
        {"Eventor", "Username_Sverige", &EvUsername[eviSWE], sgEventor, {}, sfSecret},
        {"Eventor", "Username_Australia", &EvUsername[eviAUS], sgEventor, {}, sfSecret},
        {"Eventor", "Password_IOF", &EvPassword[eviIOF], sgEventor, {}, sfSecret},
        {"Eventor", "Password_Sverige", &EvPassword[eviSWE], sgEventor, {}, sfSecret},
        {"Eventor", "Password_Australia", &EvPassword[eviAUS], sgEventor, {}, sfSecret},

        {"ORIS", "LastOrganisationId", &LastOrisOrganisationId, sgOris, -1},
        {"ORIS", "LastClub", &LastOrisClub, sgOris},
        {"ORIS", "LastClubShort", &LastOrisClubShort, sgOris},
    });
    // clang-format on
}
