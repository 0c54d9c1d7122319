// The run that takes whole teams with their results from a file of the layout "QV0001_V12", as
// another competition has exported it. Clubs and classes go by their numbers, and are made where
// they are missing.
#pragma once

#include "entries/import/QVRptMldImport.h"
#include "entries/import/ResultImport.h"

class TQVRptImportTeilnehmerForm : public TQVRptMldImportForm {
public:
    explicit TQVRptImportTeilnehmerForm(QWidget* owner);

protected:
    void ReadSettings() override;
    void InitImport() override;
    bool DeletesOldData() const override;
    void CheckTeam(const TImportLine& line) override;
    void BeforeImport() override;
    void ImportLine(const TImportLine& line) override;
    void WriteTotals() override;
    void WriteWarnings() override;

private:
    void AppendKat(const TImportLine& line);
    void CheckZeiten(const QStringList& texts);
    void WriteTeam(const TImportLine& line, bool isNew);
    void WriteRunners(const TImportLine& line, bool isNew);
    void CompareGesamtzeit(const TImportLine& line);

    bool ImportKatNeu = true; // all classes are deleted first
    TWKZeitFormat ZeitFormat = SSMMSS;

    // Of the present run.
    std::map<int, TKatLegs> katLegs_; // by KatNr
    TImportCounts ClubCounts;
    int TeilnZeitFehler = 0;
    QStringList ClubAbkFehlerList;
};
