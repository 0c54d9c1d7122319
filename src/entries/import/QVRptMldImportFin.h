// The run of the entry import for the Finnish format (FinEntries.h).
#pragma once

#include "entries/import/FinEntries.h"
#include "entries/import/QVRptMldImport.h"

class TQVRptMldImportFinForm : public TQVRptMldImportForm {
public:
    explicit TQVRptMldImportFinForm(QWidget* owner);

protected:
    bool HasData() override { return !ReadFinBlocks(Zeilen).empty(); }
    std::vector<TImportLine> TeamLines() const override;
    void CheckTeam(const TImportLine& line) override;
    std::vector<std::pair<int, TTeamSigns>> KnownSigns() override;
    void ImportCSVFile() override;

private:
    void ImportBlock(const TFinBlock& block);
    void WriteTeam(const TImportLine& line, bool isNew);
    std::vector<TRunnerFields> Runners(const TFinBlock& block); // KatDB stands on their class
};
