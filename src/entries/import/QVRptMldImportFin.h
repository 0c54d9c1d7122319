// The run of the entry import for the Finnish format (FinEntries.h). Each block is taken as the
// line of a team.
#pragma once

#include "entries/import/FinEntries.h"
#include "entries/import/QVRptMldImport.h"

class TQVRptMldImportFinForm : public TQVRptMldImportForm {
public:
    static constexpr int Command = 2180001;
    explicit TQVRptMldImportFinForm(QWidget* owner);

protected:
    bool HasData() override { return !ParseFinBlocks(Zeilen).empty(); }
    bool IsOwnExport() const override { return false; }
    std::vector<TImportLine> TeamLines() override;
    void ImportCSVFile() override;
};
