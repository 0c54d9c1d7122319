// The columns of one line layout while they are edited, including hidden ones: widths on the
// screen, selection and all commands. Needs no window.
//
// A column keeps its stored width until the user changes it, since converting it back from pixels
// would be inaccurate.
#pragma once

#include "reports/model/RptLabelListe.h"

constexpr int RowHeaderWidth = 20; // pixels, before the first column
constexpr int GridLineWidth = 1;   // after each column

struct TZNReportLineColumnDef {
    TRptLabel Label;
    QString Feldname; // the name shown to users
    QString DemoText;
    int Width = 0; // pixels without the grid line; only valid for shown columns
};

class TReportLineColumns {
public:
    // demoZeile is a report line with the sample texts of the columns.
    TReportLineColumns(const TRptLabelListe& liste, const QString& demoZeile);

    TZNFont DefaultFont;
    const bool HeaderAusgeben;

    int Count() const { return static_cast<int>(columns_.size()); }
    const TZNReportLineColumnDef& operator[](int index) const { return columns_.at(index); }
    const TZNFont& FontOf(int index) const;
    int GetAnzReihenFelder(int feldId) const; // includes hidden ones

    // --- Saving ---

    void CopyTo(TRptLabelListe& liste) const; // closes the gaps between shown columns

    // Returns the hidden columns of series ("Posten 1", "Posten 2" …) that come before a shown one.
    QStringList CheckSerienSpaltenAnzeige() const;
    // Returns the series whose shown columns aren't in the order of their numbers.
    QStringList CheckSerienSpaltenReihenfolge() const;

    // --- Positions in pixels at the current zoom, from the left edge of the row header ---

    void UpdateColWidths(); // from the stored widths, without accumulating rounding errors
    int Left(int index) const;
    int GetLineWidth() const { return Left(Count()); }
    int ColumnAt(int x) const; // -1 if there is none
    // Returns the column whose right edge is at x, or -1.
    int ColumnWithEdgeAt(int x) const;

    void SetWidth(int index, int pixels);
    void SetColumnVisible(int index, bool visible);
    void MoveColumn(int from, int to);
    void ScaleLine(int newWidth, bool doScaleFont);

    // --- Selection. It belongs to positions, and doesn't move with columns ---

    int LastClickedCol() const { return lastClicked_; } // -1 if there is none
    bool IsSelected(int index) const { return selected_.at(index); }
    int SelectedCount() const;
    // clMenu, for a click that opens the menu, keeps the selection if it includes the clicked
    // column.
    enum TClick { clAlone, clToggle, clMenu };
    void SelectByClick(int index, TClick click);

    void SetFormatToSelectedColumns(int format);
    void SetFontToSelectedColumns(const std::optional<TZNFont>& font);
    // An empty text restores the default caption.
    void SetTextToSelectedColumns(const QString& text);
    // Copy settings of the last clicked column to other columns.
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
