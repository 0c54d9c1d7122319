// The columns of one line layout while they are edited, from left to right, hidden ones included:
// their widths on the screen, the selection, and all that changes them. It needs no window.
//
// A column keeps the width it was stored with until it is given another one; pixels are too coarse
// to carry it.
#pragma once

#include "reports/model/RptLabelListe.h"

constexpr int RowHeaderWidth = 20; // pixels in front of the first column
constexpr int GridLineWidth = 1;   // behind each column

struct TZNReportLineColumnDef {
    TRptLabel Label;
    QString Feldname; // its name for people
    QString DemoText;
    int Width = 0; // pixels, without the grid line; only of a column that is shown
};

class TReportLineColumns {
public:
    // The sample texts are the fields of one of the report's lines.
    TReportLineColumns(const TRptLabelListe& liste, const QString& demoZeile);

    TZNFont DefaultFont;
    const bool HeaderAusgeben;

    int Count() const { return static_cast<int>(columns_.size()); }
    const TZNReportLineColumnDef& operator[](int index) const { return columns_.at(index); }
    const TZNFont& FontOf(int index) const;
    int GetAnzReihenFelder(int feldId) const; // hidden ones too

    // --- Saving ---

    void CopyTo(TRptLabelListe& liste) const; // with the shown columns moved together

    // The names of what is wrong with series such as "Posten 1", "Posten 2" …
    QStringList CheckSerienSpaltenAnzeige() const;     // columns hidden before a shown one
    QStringList CheckSerienSpaltenReihenfolge() const; // series that are out of order

    // --- Pixels at the present zoom, from the left end of the row header ---

    void UpdateColWidths(); // from the stored ones; their errors never add up
    int Left(int index) const;
    int GetLineWidth() const { return Left(Count()); }
    int ColumnAt(int x) const; // -1: none
    int ColumnWithEdgeAt(int x) const; // the column whose right edge the mouse gets hold of there

    void SetWidth(int index, int pixels);
    void SetColumnVisible(int index, bool visible);
    void MoveColumn(int from, int to);
    void ScaleLine(int newWidth, bool doScaleFont);

    // --- Selection. Its marks stay at their places when columns move ---

    int LastClickedCol() const { return lastClicked_; } // -1: none
    bool IsSelected(int index) const { return selected_.at(index); }
    int SelectedCount() const;
    enum TClick { clAlone, clToggle, clMenu }; // the last keeps a selection that it is part of
    void SelectByClick(int index, TClick click);

    void SetFormatToSelectedColumns(int format);
    void SetFontToSelectedColumns(const std::optional<TZNFont>& font);
    void SetTextToSelectedColumns(const QString& text); // empty: the default caption
    // These give others what the last clicked column has.
    void AdjustColWidthsOfSelectedColumns();
    void CloneLastClickedToSerienColumns();

private:
    std::vector<TZNReportLineColumnDef*> SelectedColumns();
    std::vector<std::vector<const TZNReportLineColumnDef*>> ColumnsBySerie() const;

    std::vector<TZNReportLineColumnDef> columns_;
    std::vector<bool> selected_;
    std::vector<int> serienIds_;
    int lastClicked_ = -1;
};
