// The layout of one kind of report line: its columns, in the order of the fields in a line's text.
//
// A line's text holds one field for each column, shown or not, and each field ends with one TAB.
// Columns are found by field id; of a series by field id and number.
#pragma once

#include "framework/controls/ZNControlsBase.h"
#include "reports/model/RptLabel.h"

#include <functional>
#include <vector>

// Measures a font where the line is going to be drawn.
using TFontMeasure = std::function<TZNFontMetrics(const TZNFont&)>;

class TRptLabelListe {
public:
    QString Name;                // translated where it is shown
    bool HeaderAusgeben = false; // shows the captions of its columns above the report
    QString SerienSpalten;       // field ids of the series, each followed by a comma: "23,40,"

    // Height of a line and the largest descent of its fonts, on which all texts stand.
    int LineH = 0, LineDist = 0;     // on the screen, in pixels
    int prLineH = 0, prLineDist = 0; // in the units of the output that runs

    // --- Columns ---

    int Count() const { return static_cast<int>(columns_.size()); }
    bool IsEmpty() const { return columns_.empty(); }
    TRptLabel& operator[](int index) { return columns_.at(index); }
    const TRptLabel& operator[](int index) const { return columns_.at(index); }
    auto begin() { return columns_.begin(); }
    auto end() { return columns_.end(); }
    auto begin() const { return columns_.begin(); }
    auto end() const { return columns_.end(); }

    void Clear() { columns_.clear(); } // only the columns
    void Add(TRptLabel column) { columns_.push_back(std::move(column)); }
    void InsertLabel(const QString& text, int feldId, bool showField, int xPos, int breite,
                     int format, const TZNFont* font = nullptr);
    void InsertLeerSpalten(int count); // hidden ones, for the user's own texts
    void ClearSerienSpalten() { SerienSpalten.clear(); }
    void CopyListFelder(TRptLabelListe& dest) const; // all but columns and series

    // The columns that SerienSpalten names get their numbers.
    void ApplySerienSpalten();
    // Moves the shown columns together, in the order in which they stand.
    void CalculateXPos();

    // AIndex above 0 is the number in a series; without one the first column counts. -1: none.
    int GetRptColumnIndex(int feldId, int index = 0) const;
    bool IsVisible() const; // some column is shown
    int GetAnzReihenFelder(int feldId, bool visibleOnly) const;
    void SetAnzReihenFelder(int feldId, int count); // shows at least so many

    // --- Texts of lines ---

    QString InitRptZeile() const { return QString(Count(), '\t'); }
    // A line without that column stays as it is.
    void WriteRptColumn(QString& zeile, const QString& text, int feldId, int index = 0) const;
    QString GetRptColumnText(const QString& zeile, int feldId, int index = 0) const;

    // --- Captions ---

    QString GetRptColumnHeader(int feldId, int index = 0) const;
    // A caption that the user has given only gives way to an empty one.
    void UpdateRptColumnHeader(const QString& text, int feldId, int index = 0);
    void StripRptSerienColumnHeader(int feldId, int index = 0); // without the number
    bool IsDefaultHeader(int feldId, int index = 0) const;      // also when there is no such column
    void InsertHTMLLinkHeaderText(const QString& text);         // of the last column

    // --- Sizes ---

    int GetGesamtBreite() const;        // pixels on the screen
    int GetPrinterGesamtBreite() const; // tenths of a millimetre
    int GetSpaltenAnz() const;          // characters
    // Columns without a font of their own have the default font's height and descent.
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
