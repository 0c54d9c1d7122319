// The window "Berichts-Layout Editor" for the columns of the group header and of the five line
// layouts. It also edits default font, printer settings and pictures.
#pragma once

#include "reports/editors/LayoutEditorForm.h"
#include "reports/editors/lines/ReportLineColumnsMenu.h"
#include "reports/editors/lines/ZNReportLineEditor.h"

#include <map>

class TZNReportWriter;

class TZNReportEditorForm : public TLayoutEditorForm {
public:
    TZNReportEditorForm(QWidget* owner, TZNReportWriter& report);

    TZNMenuItem* miDrucker;
    TZNMenuItem* miReportGrafik;
    TZNMenuItem* miSelectDefaultFont;

    // The editors by the number of their layout; 0 is the group header. Layouts without columns
    // have none.
    std::map<int, TZNReportLineEditor*> ReportLines;
    TZNStyledPanel* pnDruckerRand; // marks the right end of the space for columns

    TZNSubMenu* smReportLine;
    TZNMenuItem* miFont;
    TZNMenuItem* miText;
    TZNMenuItem* miSetStandardText;
    TZNMenuItem* miCloneColumns;
    TZNMenuItem* miAdjustColWidths;
    TZNCheckbox* miSeitenbreiteFont;
    TReportLineColumnsMenu* smReportLineColumns;

protected:
    void LoadLayout() override;
    bool SaveLayout() override;
    void RereadLayoutFile() override;
    void UpdateMenuState() override; // also updates the lines
    void FocusLayout() override;

private:
    void BuildColumnFormatMenu();
    void BuildColumnsMenu();
    void CreateLineEditor(int n);
    void UpdatePrinterMarker();
    TRptLabelListe& LabelListeOf(int n) const;
    TReportLineColumns& ActiveColumns() const { return ActiveLine->Columns; }

    void ConfirmSerienFehler(const QStringList& names, const char* one, const char* several);

    void ShowLayoutMenu(TZNReportLineEditor& line);
    void ShowColumnsMenu(TZNReportLineEditor& line);
    void miFontClick();
    void miTextClick();
    void ScaleLineToPageWidth();
    void miDruckerClick();
    void miReportGrafikClick();
    void miSelectDefaultFontClick();

    TZNReportWriter& OrgReportWriter;
    TZNFont DefaultFont;
    QWidget* pnSize; // contains the lines, with the width that can be scrolled
    QVBoxLayout* lines_;
    QPointer<TZNReportLineEditor> ActiveLine; // the line to which the menus apply
};
