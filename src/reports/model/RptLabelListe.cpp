/*
 * Manages the columns of one line type, and finds a column's text, caption and size by field id
 * and series number. GetRptColumnIndex is the basis of these lookups: its result is the position
 * both in columns_ and among the fields of a line's text. Texts that already exist therefore no
 * longer match if columns are inserted or reordered. Lookups by series number need
 * ApplySerienSpalten first, and the widths in pixels and characters need
 * TZNReportWriter::CalcSizes.
 */
#include "reports/model/RptLabelListe.h"

#include "framework/basics/ZNML.h"
#include "reports/model/StoredParts.h"

#include <algorithm>

namespace {

// Position of a column's field in a line's text. Begin is -1 if there is none.
struct TFieldPlace {
    qsizetype Begin;
    qsizetype Length;
};

// With the fields A and BC, each followed by a TAB, column 1 yields Begin 2 and Length 2. A field
// without its closing TAB counts as missing.
TFieldPlace FindField(const QString& zeile, int column) {
    qsizetype begin = 0;
    for (; column > 0; --column) {
        begin = zeile.indexOf('\t', begin) + 1;
        // indexOf returns -1 if there is no further TAB, so begin becomes 0.
        if (begin == 0) return {-1, 0};
    }
    const qsizetype end = zeile.indexOf('\t', begin);
    return end < 0 ? TFieldPlace{-1, 0} : TFieldPlace{begin, end - begin};
}

} // namespace

// --- Columns ---

void TRptLabelListe::InsertLabel(const QString& text, int feldId, bool showField, int xPos,
                                 int breite, int format, const TZNFont* font) {
    TRptLabel column;
    column.Caption = MLText(text);
    column.OrgText = text;
    column.FeldId = feldId;
    column.ShowField = showField;
    column.XPos = xPos;
    column.Breite = breite;
    column.Format = format;
    if (font) column.Font = *font;
    Add(std::move(column));
}

void TRptLabelListe::InsertLeerSpalten(int count) {
    // Each column is 10 mm wide, and its position stays -1 until it is set elsewhere, for example
    // by CalculateXPos.
    for (; count > 0; --count) InsertLabel({}, rfLeer, false, -1, 100, 0);
}

void TRptLabelListe::CopyListFelder(TRptLabelListe& dest) const {
    dest.Name = Name;
    dest.HeaderAusgeben = HeaderAusgeben;
    dest.LineH = LineH;
    dest.LineDist = LineDist;
    dest.prLineH = prLineH;
    dest.prLineDist = prLineDist;
}

// Without series, returns early and leaves even the captions as they are.
void TRptLabelListe::ApplySerienSpalten() {
    if (SerienSpalten.isEmpty()) return;
    for (const int feldId : ParseSerienFeldIds(SerienSpalten)) {
        for (TRptLabel& column : columns_) {
            if (column.FeldId == feldId) column.SplitSerienText();
        }
    }
    // Replaces captions that UpdateRptColumnHeader or StripRptSerienColumnHeader has set, so those
    // calls must come later.
    for (TRptLabel& column : columns_) column.Caption = column.GetDisplayText();
}

void TRptLabelListe::CalculateXPos() {
    std::vector<TRptLabel*> order;
    for (TRptLabel& column : columns_) order.push_back(&column);
    // Sorts pointers, because the order in columns_ must keep matching the fields in the lines'
    // texts. Columns with equal positions keep their order.
    std::stable_sort(order.begin(), order.end(),
                     [](const auto* a, const auto* b) { return a->XPos < b->XPos; });
    int x = 0;
    int hidden = 0; // hidden columns stay just behind the shown column before them
    for (TRptLabel* column : order) {
        if (column->ShowField) {
            // Shown columns at 0 and 300 with a width of 100, and a hidden one at 50, get the
            // positions 0, 100 and 1. The hidden column thus keeps its place in the order when
            // this runs again.
            column->XPos = hidden = x;
            x += column->Breite;
        } else {
            column->XPos = ++hidden;
        }
    }
}

int TRptLabelListe::GetRptColumnIndex(int feldId, int index) const {
    const auto found = std::find_if(begin(), end(), [&](const TRptLabel& column) {
        // Several columns can share a field id, and without an index the first one is found, even
        // if it is hidden.
        return column.FeldId == feldId && (index <= 0 || column.SerienIndex == index);
    });
    return found == end() ? -1 : static_cast<int>(found - begin());
}

TRptLabel* TRptLabelListe::Find(int feldId, int index) {
    const int column = GetRptColumnIndex(feldId, index);
    return column < 0 ? nullptr : &columns_[column];
}

const TRptLabel* TRptLabelListe::Find(int feldId, int index) const {
    // The cast is harmless because the other Find changes nothing itself, and the result is const
    // again.
    return const_cast<TRptLabelListe*>(this)->Find(feldId, index);
}

bool TRptLabelListe::IsVisible() const {
    return std::any_of(begin(), end(), [](const TRptLabel& column) { return column.ShowField; });
}

int TRptLabelListe::GetAnzReihenFelder(int feldId, bool visibleOnly) const {
    return static_cast<int>(std::count_if(begin(), end(), [&](const TRptLabel& column) {
        return column.FeldId == feldId && (column.ShowField || !visibleOnly);
    }));
}

// Never hides a column. With 3 shown and a count of 5, the first 2 hidden ones appear; if fewer
// are hidden, all of them do.
void TRptLabelListe::SetAnzReihenFelder(int feldId, int count) {
    int missing = count - GetAnzReihenFelder(feldId, true);
    for (TRptLabel& column : columns_) {
        if (missing <= 0) return;
        if (column.FeldId != feldId || column.ShowField) continue;
        column.ShowField = true;
        --missing;
    }
}

// --- Texts of lines ---

void TRptLabelListe::WriteRptColumn(QString& zeile, const QString& text, int feldId,
                                    int index) const {
    const int column = GetRptColumnIndex(feldId, index);
    if (column < 0) return;
    // Only the text between the TABs is replaced, so the fields after it keep their column
    // numbers.
    const TFieldPlace place = FindField(zeile, column);
    if (place.Begin < 0) return;
    // Replaces TABs that a user has typed, since they would separate fields.
    zeile.replace(place.Begin, place.Length,
                  text.contains('\t') ? QString(text).replace('\t', ' ') : text);
}

QString TRptLabelListe::GetRptColumnText(const QString& zeile, int feldId, int index) const {
    const int column = GetRptColumnIndex(feldId, index);
    if (column < 0) return {};
    const TFieldPlace place = FindField(zeile, column);
    return place.Begin < 0 ? QString() : zeile.mid(place.Begin, place.Length);
}

// --- Captions ---

QString TRptLabelListe::GetRptColumnHeader(int feldId, int index) const {
    const TRptLabel* column = Find(feldId, index);
    return column ? column->Caption : QString();
}

void TRptLabelListe::UpdateRptColumnHeader(const QString& text, int feldId, int index) {
    TRptLabel* column = Find(feldId, index);
    if (!column) return;
    // The two texts differ if the user has set a caption of their own, which then stays. Unlike in
    // IsDefaultDisplaytext, a difference in case counts here.
    if (text.isEmpty() || column->GetDescription() == column->GetDisplayText())
        column->Caption = text;
}

// Needs the OrgTextRoot that SplitSerienText sets. Changes only Caption, so GetDisplayText still
// returns the text with the number.
void TRptLabelListe::StripRptSerienColumnHeader(int feldId, int index) {
    if (TRptLabel* column = Find(feldId, index)) column->Caption = MLText(column->OrgTextRoot);
}

bool TRptLabelListe::IsDefaultHeader(int feldId, int index) const {
    const TRptLabel* column = Find(feldId, index);
    return !column || column->IsDefaultDisplaytext();
}

// Sets LabelText, not Caption, so the text appears in Caption only once that is taken from
// GetDisplayText again.
void TRptLabelListe::InsertHTMLLinkHeaderText(const QString& text) {
    if (!columns_.empty()) columns_.back().LabelText = text;
}

// --- Sizes ---

int TRptLabelListe::GetGesamtBreite() const {
    int width = 0;
    for (const TRptLabel& column : columns_) {
        // Takes the right edge farthest out instead of a sum, since columns may have gaps or
        // overlap: widths of 50 at 0 and 40 at 80 give 120.
        if (column.ShowField) width = std::max(width, column.rgXPos + column.rgBreite);
    }
    return width;
}

int TRptLabelListe::GetPrinterGesamtBreite() const {
    int width = 0;
    for (const TRptLabel& column : columns_) {
        if (column.ShowField) width = std::max(width, column.XPos + column.Breite);
    }
    return width;
}

// Adds up the widths, so unlike the two functions above it ignores gaps between columns.
int TRptLabelListe::GetSpaltenAnz() const {
    int count = 0;
    for (const TRptLabel& column : columns_) {
        if (column.ShowField) count += column.AnzSpalten;
    }
    return count;
}

TRptLabelListe::TLineSize TRptLabelListe::MeasureLine(const TFontMeasure& measure,
                                                      TLineSize standard, bool withLeading) const {
    TLineSize line;
    for (const TRptLabel& column : columns_) {
        if (!column.ShowField) continue;
        TLineSize size = standard;
        if (column.Font) {
            const TZNFontMetrics own = measure(*column.Font);
            // The leading is added only for a column's own font. The standard size is used as
            // passed, so the caller decides what it includes.
            size = {own.Height + (withLeading ? own.ExternalLeading : 0), own.Descent};
        }
        // Height and descent are maximised separately and may come from different columns: 20 with
        // 4 and 16 with 6 give 20 with 6. If no column is shown, both stay 0.
        line = {std::max(line.Height, size.Height), std::max(line.Dist, size.Dist)};
    }
    return line;
}

void TRptLabelListe::SetLineHeight(const TFontMeasure& measure, int defH, int defDist) {
    const TLineSize line = MeasureLine(measure, {defH, defDist}, false);
    LineH = line.Height;
    LineDist = line.Dist;
}

void TRptLabelListe::SetPrinterLineHeight(const TFontMeasure& measure, int defH, int defDist) {
    const TLineSize line = MeasureLine(measure, {defH, defDist}, true);
    prLineH = line.Height;
    prLineDist = line.Dist;
}
