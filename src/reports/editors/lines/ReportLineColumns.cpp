/*
 * Holds the columns of one line as copies while they are edited: the constructor takes them from a
 * stored list, sorts them by position and derives their pixel widths, the commands change the
 * copies, and CopyTo() writes them back. A column has two widths, the stored Breite in tenths of a
 * millimetre and Width in pixels, and commands that set one must keep the other in step. Positions
 * aren't stored but summed up from the shown widths on each call. Commands that copy from the last
 * clicked column need a SelectByClick() before them.
 */
#include "reports/editors/lines/ReportLineColumns.h"

#include "framework/formats/RptFontStyle.h"
#include "reports/editors/LayoutZoom.h"
#include "reports/model/Rounded.h"
#include "reports/model/StoredParts.h"

#include <algorithm>

namespace {

// Pixels.
constexpr int EdgeZone = 3;
constexpr int LeastWidth = 3;
constexpr int UnknownWidth = 50; // for a shown column without a width

double ToPixels(int tenths) {
    return std::max(0, tenths) * PixPerMM() / 10.0;
}

// Returns "Posten" for "Posten 12".
QString BaseCaption(QString text) {
    while (!text.isEmpty() && text.back().isDigit()) text.chop(1);
    return text.trimmed();
}

} // namespace

TReportLineColumns::TReportLineColumns(const TRptLabelListe& liste, const QString& demoZeile)
    : HeaderAusgeben(liste.HeaderAusgeben),
      selected_(liste.Count()),
      serienIds_(ParseSerienFeldIds(liste.SerienSpalten)) {
    // The sample texts are assigned by their place in the list, so this must happen before the
    // sorting below. If the line has too few texts, value() returns an empty one.
    const QStringList demo = demoZeile.split('\t');
    for (int i = 0; i < liste.Count(); ++i) {
        QString text = demo.value(i);
        ParseRptFontStyle(text);
        columns_.push_back({liste[i], liste[i].GetDescription(), text.trimmed()});
    }
    std::ranges::stable_sort(columns_, {}, [](const auto& column) { return column.Label.XPos; });
    UpdateColWidths();
}

// A column without its own font follows DefaultFont, so a new DefaultFont takes effect without
// touching the columns.
const TZNFont& TReportLineColumns::FontOf(int index) const {
    const auto& own = columns_.at(index).Label.Font;
    return own ? *own : DefaultFont;
}

int TReportLineColumns::GetAnzReihenFelder(int feldId) const {
    return static_cast<int>(std::ranges::count(
        columns_, feldId, [](const auto& column) { return column.Label.FeldId; }));
}

// --- Saving ---

void TReportLineColumns::CopyTo(TRptLabelListe& liste) const {
    liste.Clear();
    for (const TZNReportLineColumnDef& column : columns_) {
        TRptLabel label = column.Label;
        // A plain rank 0, 1, 2 … in the order on the screen, which replaces the old positions
        // before CalculateXPos() runs.
        label.XPos = liste.Count();
        liste.Add(std::move(label));
    }
    liste.CalculateXPos();
}

// --- Series ---

std::vector<std::vector<const TZNReportLineColumnDef*>> TReportLineColumns::ColumnsBySerie() const {
    // The pointers refer to columns_ and become invalid when a column is moved. A series without
    // columns gives an empty group.
    std::vector<std::vector<const TZNReportLineColumnDef*>> serien;
    for (const int feldId : serienIds_) {
        if (feldId == rfLeer) continue;
        auto& serie = serien.emplace_back();
        for (const TZNReportLineColumnDef& column : columns_) {
            if (column.Label.FeldId == feldId) serie.push_back(&column);
        }
    }
    return serien;
}

QStringList TReportLineColumns::CheckSerienSpaltenAnzeige() const {
    QStringList names;
    for (const auto& serie : ColumnsBySerie()) {
        // With this start value, a series that is hidden completely isn't reported. If 1 and 3 are
        // shown, a hidden 2 is reported; if 1 and 2 are shown, a hidden 3 is not.
        int lastShown = INT_MIN;
        for (const auto* column : serie) {
            if (column->Label.ShowField) lastShown = std::max(lastShown, column->Label.SerienIndex);
        }
        for (const auto* column : serie) {
            const TRptLabel& label = column->Label;
            if (!label.ShowField && label.SerienIndex < lastShown) names += column->Feldname;
        }
    }
    return names;
}

QStringList TReportLineColumns::CheckSerienSpaltenReihenfolge() const {
    QStringList names;
    for (const auto& serie : ColumnsBySerie()) {
        std::vector<int> shown;
        for (const auto* column : serie) {
            if (column->Label.ShowField) shown.push_back(column->Label.SerienIndex);
        }
        // Numbers must strictly increase, so 1, 3, 2 is reported and so is 1, 1, while the gap in
        // 1, 3 is fine. A hit needs two shown columns, so front() exists.
        if (std::ranges::adjacent_find(shown, std::greater_equal()) != shown.end()) {
            names += BaseCaption(serie.front()->Feldname);
        }
    }
    return names;
}

// --- Pixels ---

void TReportLineColumns::UpdateColWidths() {
    // Sums up what rounding has cut off or added, and passes whole pixels on to a later column.
    // Three columns of exactly 10.4 pixels leave 0.4, 0.8 and 1.2, so the third gets one pixel
    // more and 0.2 remains. Hidden columns are skipped and keep an outdated Width.
    double error = 0;
    for (TZNReportLineColumnDef& column : columns_) {
        if (!column.Label.ShowField) continue;
        const double exact = ToPixels(column.Label.Breite);
        error += exact - Rounded(exact);
        const int carried = std::abs(error) > 1 ? int(error) : 0;
        error -= carried;
        column.Width = std::max(0, Rounded(exact) + carried - GridLineWidth);
    }
}

int TReportLineColumns::Left(int index) const {
    int left = RowHeaderWidth + GridLineWidth;
    for (int i = 0; i < index; ++i) {
        if (columns_[i].Label.ShowField) left += columns_[i].Width + GridLineWidth;
    }
    return left;
}

// A hidden column has no extent, as Left(i) equals Left(i + 1), so it is never found. The grid
// line counts as part of the column before it.
int TReportLineColumns::ColumnAt(int x) const {
    for (int i = 0; i < Count(); ++i) {
        if (x >= Left(i) && x < Left(i + 1)) return i;
    }
    return -1;
}

int TReportLineColumns::ColumnWithEdgeAt(int x) const {
    int nearest = -1, least = EdgeZone;
    for (int i = 0; i < Count(); ++i) {
        const int distance = std::abs(Left(i + 1) - GridLineWidth - x);
        // At equal distance the later column wins: with edges at 100 and 104, x = 102 returns the
        // second.
        if (!columns_[i].Label.ShowField || distance > least) continue;
        nearest = i;
        least = distance;
    }
    return nearest;
}

void TReportLineColumns::SetWidth(int index, int pixels) {
    TZNReportLineColumnDef& column = columns_.at(index);
    // Without this return, a click on an edge without dragging would replace the stored width by a
    // rounded one.
    if (pixels == column.Width) return;
    column.Width = std::max(LeastWidth, pixels);
    // The stored width includes the grid line, which UpdateColWidths() subtracts again. At 4
    // pixels per millimetre, a Width of 39 is stored as 100 tenths.
    column.Label.Breite = Rounded((column.Width + GridLineWidth) * 10.0 / PixPerMM());
}

void TReportLineColumns::SetColumnVisible(int index, bool visible) {
    TZNReportLineColumnDef& column = columns_.at(index);
    column.Label.ShowField = visible;
    if (!visible) return;
    // Width wasn't kept up to date while the column was hidden. A Breite of 0 gives -1 here, and
    // SetWidth() then stores a usable width too.
    column.Width = Rounded(ToPixels(column.Label.Breite)) - GridLineWidth;
    if (column.Width < 0) SetWidth(index, UnknownWidth - GridLineWidth);
}

void TReportLineColumns::MoveColumn(int from, int to) {
    const TZNReportLineColumnDef moved = columns_.at(from);
    columns_.erase(columns_.begin() + from);
    // `to` is the index after the removal: moving 1 to 3 turns A B C D into A C D B.
    columns_.insert(columns_.begin() + to, moved);
}

void TReportLineColumns::ScaleLine(int newWidth, bool doScaleFont) {
    // The row header keeps its width, so it is left out on both sides: from 220 to 420 pixels the
    // factor is 400 / 200 = 2. It is calculated before the loop, which changes GetLineWidth().
    const double faktor = double(newWidth - RowHeaderWidth) / (GetLineWidth() - RowHeaderWidth);
    for (int i = 0; i < Count(); ++i) {
        TZNReportLineColumnDef& column = columns_[i];
        if (!column.Label.ShowField) continue;
        SetWidth(i, Rounded(faktor * column.Width));
        if (!doScaleFont) continue;
        TZNFont font = FontOf(i);
        font.Size = std::clamp(Rounded(faktor * font.Size), 1, 999);
        // The column gets its own font here, and no longer follows DefaultFont.
        column.Label.Font = font;
    }
}

// --- Selection ---

int TReportLineColumns::SelectedCount() const {
    return static_cast<int>(std::count(selected_.begin(), selected_.end(), true));
}

void TReportLineColumns::SelectByClick(int index, TClick click) {
    lastClicked_ = index;
    const bool wasSelected = IsSelected(index);
    // clMenu on an unselected column acts like clAlone. clToggle may deselect the clicked column,
    // which still becomes the last clicked one.
    if (click == clAlone || (click == clMenu && !wasSelected)) selected_.assign(Count(), false);
    selected_[index] = click != clToggle || !wasSelected;
}

std::vector<TZNReportLineColumnDef*> TReportLineColumns::SelectedColumns() {
    std::vector<TZNReportLineColumnDef*> selected;
    for (int i = 0; i < Count(); ++i) {
        if (selected_[i]) selected.push_back(&columns_[i]);
    }
    return selected;
}

void TReportLineColumns::SetFormatToSelectedColumns(int format) {
    for (auto* column : SelectedColumns()) column->Label.Format = format;
}

void TReportLineColumns::SetFontToSelectedColumns(const std::optional<TZNFont>& font) {
    for (auto* column : SelectedColumns()) column->Label.Font = font;
}

// If `text` is only the column's field name, stores no text. The column then shows its default
// caption, which is translated.
void TReportLineColumns::SetTextToSelectedColumns(const QString& text) {
    for (auto* column : SelectedColumns()) {
        const bool isCustom = text.compare(column->Feldname, Qt::CaseInsensitive) != 0;
        column->Label.LabelText = isCustom ? text : QString();
        column->Label.Caption = column->Label.GetDisplayText();
    }
}

void TReportLineColumns::AdjustColWidthsOfSelectedColumns() {
    const TZNReportLineColumnDef& model = columns_.at(lastClicked_);
    for (auto* column : SelectedColumns()) {
        // Both widths are copied, so nothing is converted and rounded.
        column->Width = model.Width;
        column->Label.Breite = model.Label.Breite;
    }
}

void TReportLineColumns::CloneLastClickedToSerienColumns() {
    const TZNReportLineColumnDef& model = columns_.at(lastClicked_);
    // Works on the whole series, hidden columns included, whatever is selected. Texts and series
    // numbers stay as they are.
    for (TZNReportLineColumnDef& column : columns_) {
        if (column.Label.FeldId != model.Label.FeldId) continue;
        column.Width = model.Width;
        column.Label.Breite = model.Label.Breite;
        column.Label.Format = model.Label.Format;
        column.Label.Font = model.Label.Font;
    }
}
