// The label layouts of a report: how many labels a sheet has, and what stands on one of them.
#pragma once

#include "data/export/LabelFields.h"
#include "reports/model/LabelFeld.h"
#include "reports/model/ReportLayouts.h"

class TZNLabelLayout : public TReportLayouts, public ILabelFieldDefs {
public:
    explicit TZNLabelLayout(QWidget* reportForm);

    // --- The layout in use ---

    int AnzSpalten = 1, AnzReihen = 1; // labels side by side and one below the other, 1 to 99
    // Printer margins in millimetres from the edge of the paper.
    int ORandMM = 0, URandMM = 0, LRandMM = 0, RRandMM = 0;
    TLabelFeldListe FeldListe;

    // --- The same in the printer's pixels, by CalcLabelSize ---

    int LRand = 0, RRand = 0, URand = 0, ORand = 0; // from the edge of what it can print on
    int LabelBreite = 0, LabelHoehe = 0;            // of one label
    int DruckBreite = 0, Druckhoehe = 0;            // inside the margins
    double HorzFaktor = 1, VertFaktor = 1;          // pixels in a millimetre

    void CalcLabelSize(); // for the printer in use

    // --- What this report offers for its labels ---

    struct TFeldDef {
        QString Feldname; // translated where it is shown
        int FeldId;
    };
    std::vector<TFeldDef> DefListe;
    void InsertFeldDef(const QString& feldname, int feldId) override;
    void InsertCommonFeldDef(); // competition, text and line

    // --- Files; see TReportLayouts ---

    // Also takes the layout's printer into use and calculates the sizes.
    bool ReadFromFile(const QString& fileName, int layoutId, bool autoreset) override;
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
