// The label layouts of a report: the number of labels on a sheet, and the fields of a label.
#pragma once

#include "data/export/LabelFields.h"
#include "reports/model/LabelFeld.h"
#include "reports/model/ReportLayouts.h"

class TZNLabelLayout : public TReportLayouts, public ILabelFieldDefs {
public:
    explicit TZNLabelLayout(QWidget* reportForm);

    // --- The layout in use ---

    int AnzSpalten = 1, AnzReihen = 1; // labels in a row and in a column of the sheet, 1 to 99
    // Printer margins in millimetres from the edge of the paper.
    int ORandMM = 0, URandMM = 0, LRandMM = 0, RRandMM = 0;
    TLabelFeldListe FeldListe;

    // --- Sizes in pixels of the printer, set by CalcLabelSize ---

    int LRand = 0, RRand = 0, URand = 0, ORand = 0; // from the edge of the printable area
    int LabelBreite = 0, LabelHoehe = 0;            // of one label
    int DruckBreite = 0, Druckhoehe = 0;            // the area inside the margins
    double HorzFaktor = 1, VertFaktor = 1;          // pixels per millimetre

    void CalcLabelSize(); // for the layout's printer

    // --- What this report offers for its labels ---

    struct TFeldDef {
        QString Feldname; // German, for MLText
        int FeldId;
    };
    std::vector<TFeldDef> DefListe;
    void InsertFeldDef(const QString& feldname, int feldId) override;
    void InsertCommonFeldDef(); // competition, text and line

    // --- Files; see TReportLayouts ---

    // Also selects the layout's printer and calculates the sizes for it.
    bool ReadFromFile(const QString& fileName, int layoutId, bool fallsBackToStandard) override;
    bool SaveLayoutSettings(const QString& fileName = {});

    void ClearLayout();

protected:
    bool IsLayoutFile(const IniFile& ini) const override;
    bool ReadLayout(const IniFile& ini) override;
    void WriteLayout(IniFile& ini) override;
    void WritePrinterSettings(IniFile& ini) override;
    void WriteSheetSettings(IniFile& ini) override;

private:
    static const TKind& Kind();
    std::vector<TSetting> SheetSettings();
    std::vector<TSetting> MarginSettings();
};
