// Imports teams with their results from a file of the layout "QV0001_V12" that another competition
// has exported. Creates missing clubs and classes.
#pragma once

#include "data/race/RaceLegs.h"
#include "entries/import/QVRptMldImport.h"
#include "entries/import/ResultImport.h"

class TQVRptImportTeilnehmerForm : public TQVRptMldImportForm {
public:
    explicit TQVRptImportTeilnehmerForm(QWidget* owner);

protected:
    void ReadSettings() override;
    void InitImportOptions() override;
    TVerluste CountRecordsToDelete() override;
    void DisableDeletion() override;
    void InitImport() override;
    void CheckTeam(const TImportLine& line) override;
    void BeforeImport() override;
    void DeleteOldData() override;
    void ImportLine(const TImportLine& line) override;
    void WriteTotals() override;
    void WriteWarnings() override;

private:
    void AppendKat(const TImportLine& line, int katNr, const QString& katKurz);
    void CheckZeiten(const QStringList& texts);
    void ImportTeam(const TImportLine& line, bool isNew);
    void ImportRunner(TRunnerWriter& writer, const TRunnerFields& runner) override;
    void LogReplacedTime(const char* kind, const TRaceZeit& former, const TRaceZeit& current);
    QString ResultText(const TRaceZeit& ziel) const;
    void CheckGesamtzeit(const TImportLine& line);

    TKarteiTable& SpKatDB = Tables.Add(SpKat::Table, tuShared, SpKat::ByKatNr);

    bool ImportKatNeu = false; // also delete all classes
    TWKZeitFormat ZeitFormat = SSMMSS;

    // State of the import:
    std::map<int, TKatLegs> katLegs_; // by the class numbers in the file
    TImportCounts ClubCounts;
    int TeilnZeitFehler = 0;
};
