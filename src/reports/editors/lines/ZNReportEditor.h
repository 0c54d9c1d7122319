// "Berichts-Layout Editor": the columns of the group header and of the five kinds of lines, one
// below the other against the width of the page; with them default font, printer and pictures.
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

    // By the number of the layout, 0 being the header. One without columns has none.
    std::map<int, TZNReportLineEditor*> ReportLines;
    TZNStyledPanel* pnDruckerRand; // where the room for columns ends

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
    void ResetLayout() override;
    void UpdateMenuState() override; // shows the lines anew too
    void FocusLayout() override;

private:
    void BuildLineMenu();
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
    void miSeitenBreiteClick();
    void miDruckerClick();
    void miReportGrafikClick();
    void miSelectDefaultFontClick();

    TZNReportWriter& OrgReportWriter;
    TZNFont DefaultFont;
    QWidget* pnSize; // holds the lines, and is as wide as can be scrolled
    QVBoxLayout* lines_;
    QPointer<TZNReportLineEditor> ActiveLine; // the menus act on it
};
