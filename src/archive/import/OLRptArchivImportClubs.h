// Imports clubs with their addresses into the archive, from a file of the layout "AM0010" or an IOF
// XML list.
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
    void WriteSkippedClubCount() override;

    bool DomaxImportClubNr = false; // skip clubs whose number is maxImportClubNr or higher
    int maxImportClubNr = DefaultMaxImportClubNr;

private:
    int ClubMaxClubNr = 0; // clubs skipped because of DomaxImportClubNr
};
