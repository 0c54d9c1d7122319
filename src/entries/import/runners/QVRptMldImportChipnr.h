// Assigns cards and additional cards to runners by their database id or IOF id, from a file of the
// layout "KJ0031_V12". Locks no tables, so other PCs can go on working.
#pragma once

#include "data/schema/FieldNames.h"
#include "imports/OLRptImportBase.h"

class TQVRptMldImportChipnrForm : public TOLRptImportBaseForm {
public:
    explicit TQVRptMldImportChipnrForm(QWidget* owner);

protected:
    void ReadSettings() override;
    void InitImport() override { chips_ = bckChips_ = {}; }
    QString GetFehlerTitel() const override { return "Fehler und weitere Informationen"; }
    void BeforeImport() override;
    void ImportLine(const TImportLine& line) override;
    void WriteTotals() override;

private:
    struct TChipCounts {
        int Neu = 0, Update = 0, None = 0; // set, overwritten, still without a card
    };
    bool IsByDBIdNr() const { return ImportHandler.ImportIdentField == TeilnSt::DBIdNr; }
    const char* IdField() const { return IsByDBIdNr() ? TeilnSt::DBIdNr : TeilnSt::IOFIdNr; }
    void ImportChipNrs(const TImportLine& line);
    void SetOrKeepChip(const char* field, std::optional<int> chipNr, TChipCounts& counts);
    const char* ReasonToKeepChip(const char* field);

    TKarteiTable& TeilnStDB = Tables.Add(TeilnSt::Table, tuShared);
    TKarteiTable& ChipDB = Tables.Add(Chip::Table, tuRead);
    bool OverwriteChipNr = true;

    // State of the import:
    QHash<QString, QList<int>> runners_; // IdNrs by database or IOF id, exactly as stored
    TChipCounts chips_, bckChips_;
};
