// The layout of one type of report line: its columns, in the order of the fields in a line's text.
//
// A line's text has one field for each column, shown or hidden, and a TAB after each field.
#pragma once

#include "framework/controls/ZNControlsBase.h"
#include "reports/model/RptLabel.h"

#include <functional>
#include <vector>

// Returns the size of a font on the screen, printer or page where the line will be drawn.
using TFontMeasure = std::function<TZNFontMetrics(const TZNFont&)>;

class TRptLabelListe {
public:
    QString Name;                // German, for MLText
    bool HeaderAusgeben = false; // shows the captions of these columns above the report
    QString SerienSpalten;       // field ids of the series, each followed by a comma: "23,40,"

    // Height of a line, and distance of its baseline from the lower edge.
    int LineH = 0, LineDist = 0;     // on the screen, in pixels
    int prLineH = 0, prLineDist = 0; // in the units of the current output

    // --- Columns ---

    int Count() const { return static_cast<int>(columns_.size()); }
    bool IsEmpty() const { return columns_.empty(); }
    TRptLabel& operator[](int index) { return columns_.at(index); }
    const TRptLabel& operator[](int index) const { return columns_.at(index); }
    auto begin() { return columns_.begin(); }
    auto end() { return columns_.end(); }
    auto begin() const { return columns_.begin(); }
    auto end() const { return columns_.end(); }

    void Clear() { columns_.clear(); } // keeps the settings
    void Add(TRptLabel column) { columns_.push_back(std::move(column)); }
    void InsertLabel(const QString& text, int feldId, bool showField, int xPos, int breite,
                     int format, const TZNFont* font = nullptr);
    void InsertLeerSpalten(int count); // hidden columns for the user's own texts
    void ClearSerienSpalten() { SerienSpalten.clear(); }
    // Copies the settings without columns and series.
    void CopyListFelder(TRptLabelListe& dest) const;

    // Sets SerienIndex in the columns of all series, and the captions of all columns.
    void ApplySerienSpalten();
    // Closes the gaps between the shown columns.
    void CalculateXPos();

    // Returns the position of the first column with this field id, or -1. `index` is the column's
    // number in its series; 0: any.
    int GetRptColumnIndex(int feldId, int index = 0) const;
    bool IsVisible() const; // true if any column is shown
    int GetAnzReihenFelder(int feldId, bool visibleOnly) const;
    void SetAnzReihenFelder(int feldId, int count); // shows hidden columns until there are `count`

    // --- Texts of lines ---

    QString InitRptZeile() const { return QString(Count(), '\t'); }
    // Does nothing if the line has no such column.
    void WriteRptColumn(QString& zeile, const QString& text, int feldId, int index = 0) const;
    QString GetRptColumnText(const QString& zeile, int feldId, int index = 0) const;

    // --- Captions ---

    QString GetRptColumnHeader(int feldId, int index = 0) const;
    // Changes the caption unless the user has set one. An empty `text` removes any caption.
    void UpdateRptColumnHeader(const QString& text, int feldId, int index = 0);
    // Removes the number from the caption of a series' column: "Posten 3" becomes "Posten".
    void StripRptSerienColumnHeader(int feldId, int index = 0);
    bool IsDefaultHeader(int feldId, int index = 0) const; // also true if the column doesn't exist
    void InsertHTMLLinkHeaderText(const QString& text);    // sets the caption of the last column

    // --- Sizes ---

    int GetGesamtBreite() const;        // pixels on the screen
    int GetPrinterGesamtBreite() const; // tenths of a millimetre
    int GetSpaltenAnz() const;          // characters
    // defH and defDist are the height and descent of the default font.
    void SetLineHeight(const TFontMeasure& measure, int defH, int defDist);
    void SetPrinterLineHeight(const TFontMeasure& measure, int defH, int defDist);

private:
    struct TLineSize {
        int Height = 0;
        int Dist = 0;
    };
    TLineSize MeasureLine(const TFontMeasure& measure, TLineSize standard, bool withLeading) const;
    TRptLabel* Find(int feldId, int index);
    const TRptLabel* Find(int feldId, int index) const;

    std::vector<TRptLabel> columns_;
};
