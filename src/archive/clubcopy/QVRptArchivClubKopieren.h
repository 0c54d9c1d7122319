// Copies the current archive's clubs with their addresses into the competition, like an import.
// Existing clubs are found by name, and keep their numbers and payments. Nothing is deleted.
#pragma once

#include "data/competition/ArchivDaten.h"
#include "data/schema/FieldNames.h"
#include "entries/import/clubs/QVRptImportClubs.h"

class TQVRptArchivClubKopierenForm : public TQVRptImportClubsForm {
public:
    explicit TQVRptArchivClubKopierenForm(QWidget* owner);

    void OpenTables() override;
    void CloseTables() override;

protected:
    void LinkTables() override;
    void InitImportOptions() override { ImportHandler.ImportAction = iaAddUpdate; }

    void RunImport() override;
    bool AcceptClub(const TImportLine& line) override;

private:
    void WriteSourceAndTarget();
    QStringList CSVLinesOfArchivClubs();

    TArchivDaten ArchivDaten;
    TImportTables archivTables_;
    TKarteiTable& ArClubDB = archivTables_.Add(ArClub::Table, tuRead);
    TKarteiTable& ArAdressDB = archivTables_.Add(ArAdress::Table, tuRead);
};
