// Imports entries in the Finnish format (FinEntries.h). Converts each block to a line of the layout
// "QV0001_V12".
#pragma once

#include "entries/import/FinEntries.h"
#include "entries/import/QVRptMldImport.h"

class TQVRptMldImportFinForm : public TQVRptMldImportForm {
public:
    static constexpr int Command = 2180001;
    explicit TQVRptMldImportFinForm(QWidget* owner);

protected:
    bool HasValidRecordsOrLogErrors() override { return !ParseFinBlocks(Zeilen).empty(); }
    bool IsOwnExport() const override { return false; }
    std::vector<TImportLine> TeamLines() override;
    void ImportCSVFile() override;
};
