// The run that imports clubs with their addresses into the archive, from a file of the layout
// "AM0010" or an IOF XML list. The downloads of clubs derive from it.
#pragma once

#include "archive/import/ArchivImport.h"
#include "entries/import/clubs/OLRptImportClubsBase.h"

class TOLRptArchivImportClubsForm : public TArchivReport<TOLRptImportClubsBaseForm> {
public:
    explicit TOLRptArchivImportClubsForm(QWidget* owner);

protected:
    TOLRptArchivImportClubsForm(QWidget* owner, const char* name, const TImportInfo& info);

    void InitImportOptions() override;
    void InitImport() override;
    bool AcceptClub(const TImportLine& line) override;
    void WriteSkippedClubs() override;

    bool DomaxImportClubNr = false; // clubs from the next number on are passed over
    int maxImportClubNr = DefaultMaxImportClubNr;

private:
    int ClubMaxClubNr = 0; // how many they were in the present run
};
