#include "archive/import/OLRptArchivImportClubs.h"

#include "data/schema/ArchivTables.h"
#include "data/schema/FieldNames.h"
#include "entries/import/QVMldImport.h"
#include "platform/files/IniFile.h"

TOLRptArchivImportClubsForm::TOLRptArchivImportClubsForm(QWidget* owner)
    : TOLRptArchivImportClubsForm(owner, "OLRptArchivImportClubsForm",
                                  {"Vereine in das Archiv importieren", 8120001, 8120}) {}

TOLRptArchivImportClubsForm::TOLRptArchivImportClubsForm(QWidget* owner, const char* name,
                                                         const TImportInfo& info)
    : TArchivReport(owner, name, info,
                    {ArClub::Table, ArAdress::Table, ArTeiln::Table, InitArClubRec}) {}

void TOLRptArchivImportClubsForm::InitImportOptions() {
    using namespace ArchivImportKey;
    const IniFile ini(ImportHandler.IniFilename);
    maxImportClubNr = ini.ReadInteger(MldImportKey::Section, MaxClubNr, DefaultMaxImportClubNr);
    DomaxImportClubNr = ini.ReadBool(MldImportKey::Section, DoMaxClubNr, false);
}

void TOLRptArchivImportClubsForm::InitImport() {
    TOLRptImportClubsBaseForm::InitImport();
    ClubMaxClubNr = 0;
}

bool TOLRptArchivImportClubsForm::AcceptClub(const TImportLine& line) {
    if (!DomaxImportClubNr || line.Int(ClubFeld::ClubNr) < maxImportClubNr) return true;
    ++ClubMaxClubNr;
    return false;
}

void TOLRptArchivImportClubsForm::WriteSkippedClubCount() {
    WriteCountLine("Nicht importierte Vereine (Clubnummer)", ClubMaxClubNr);
}
