// The run that replaces the competition's clubs and their addresses by those of the current
// archive, under the archive's numbers. It is the import of clubs, with the archive in place of a
// file.
//
// Teams keep their club numbers; the protocol names those that no club has afterwards. It runs only
// while nobody else uses the competition, and asks before every run.
#pragma once

#include "data/competition/ArchivDaten.h"
#include "data/schema/FieldNames.h"
#include "entries/import/QVRptImportClubs.h"

class TQVRptArchivClubKopierenForm : public TQVRptImportClubsForm {
public:
    explicit TQVRptArchivClubKopierenForm(QWidget* owner);

    void OpenTables() override;
    void CloseTables() override;

protected:
    void LinkTables() override;
    void InitImportOptions() override { ImportHandler.ImportAction = iaNeu; }
    bool CanLockTables() override;
    void DoRefresh() override;

    void Run() override;
    void EmptyClubs() override;

private:
    void WriteSource();
    void CopyClubs(const QVariantList& clubNrs);

    TArchivDaten ArchivDaten;
    TImportTables archivTables_;
    TKarteiTable& ArClubDB = archivTables_.Add(ArClub::Table, tuRead);
    TKarteiTable& ArAdressDB = archivTables_.Add(ArAdress::Table, tuRead);
    bool hasRun_ = false;
};
