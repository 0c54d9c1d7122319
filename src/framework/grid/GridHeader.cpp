#include "framework/grid/GridHeader.h"

#include "framework/basics/ZNML.h"

namespace {

constexpr int HeadHeight = 22;
constexpr int Margin = 4;
constexpr int ButtonWidth = 15;
constexpr int EdgeZone = 3; // pixels beside an edge where the mouse can drag it

std::vector<TZNGridColumn*> ColumnsOfLine(const TZNGridView& view, int band, int line) {
    std::vector<TZNGridColumn*> columns = view.VisibleColumns();
    std::erase_if(columns, [&](const TZNGridColumn* column) {
        return column->BandIndex() != band || column->BandLine() != line;
    });
    return columns;
}

// Returns widths that fill `room` and keep their proportions.
std::vector<int> DistributeWidth(const std::vector<TZNGridColumn*>& columns, int room) {
    int wanted = 0;
    for (const TZNGridColumn* column : columns) wanted += column->Width();
    std::vector<int> widths;
    for (const TZNGridColumn* column : columns) {
        const int width = wanted > 0 ? room * column->Width() / wanted : 0;
        widths.push_back(width);
        wanted -= column->Width();
        room -= width;
    }
    return widths;
}

} // namespace

TGridHeader::TGridHeader(TZNGridView& view, QWidget* parent)
    : TGuardedArea(Qt::Horizontal, parent), view_(view) {
    setModel(&sections_);
    setSectionsClickable(true);
    setMouseTracking(true);
    setFocusPolicy(Qt::NoFocus);
    setMinimumSectionSize(10);
    setFrameShape(NoFrame);
    Connect(this, &QHeaderView::sectionResized, this,
            [this](int section, int, int width) { HandleSectionResized(section, width); });
    Connect(this, &QHeaderView::sectionMoved, this,
            [this](int section, int, int place) { HandleSectionMoved(section, place); });
    Connect(this, &QHeaderView::sectionClicked, this, [this](int) {
        if (TZNGridColumn* column = ColumnAt(pressed_)) OnClick(*column);
    });
}

// --- Following the columns ---

void TGridHeader::SetSectionCount(int count) {
    if (sections_.columnCount() != count) sections_.setColumnCount(count);
}

void TGridHeader::UpdateSection(int section, int width) {
    const bool canSize =
        view_.Options.ColumnSizing && (IsBanded() || view_.Columns(section).Sizing);
    setSectionResizeMode(section, canSize ? Interactive : Fixed);
    setSectionHidden(section, width == 0);
    if (width > 0) resizeSection(section, width);
}

void TGridHeader::UpdateSections() {
    if (isUpdating_) return;
    const QScopedValueRollback following(isUpdating_, true);

    if (IsBanded()) {
        UpdateBandSections();
    } else {
        UpdateColumnSections();
    }
    viewport()->update();
}

void TGridHeader::UpdateColumnSections() {
    SetSectionCount(view_.ColumnCount());
    int place = 0;
    for (const TZNGridColumn* column : view_.ColumnsByPosition()) {
        moveSection(visualIndex(column->Index()), place++);
    }
    const std::vector<TZNGridColumn*> shown = view_.VisibleColumns();
    std::vector<int> widths(static_cast<std::size_t>(view_.ColumnCount()));
    const std::vector<int> filled = DistributeWidth(shown, width());
    for (std::size_t i = 0; i < shown.size(); ++i) {
        widths[static_cast<std::size_t>(shown[i]->Index())] =
            view_.Options.ColumnAutoWidth ? filled[i] : shown[i]->Width();
    }
    for (int i = 0; i < view_.ColumnCount(); ++i) {
        UpdateSection(i, widths[static_cast<std::size_t>(i)]);
    }
}

void TGridHeader::UpdateBandSections() {
    SetSectionCount(view_.BandCount());
    for (int i = 0; i < view_.BandCount(); ++i) {
        UpdateSection(i, view_.Band(i).Visible ? view_.Band(i).Width : 0);
    }
}

void TGridHeader::HandleSectionResized(int section, int width) {
    if (isUpdating_ || width == 0) return;
    if (IsBanded()) {
        TZNGridView::TBand band = view_.Band(section);
        band.Width = width;
        view_.SetBand(section, band);
    } else {
        view_.Columns(section).SetWidth(width);
    }
    view_.OnColumnsChanged();
}

void TGridHeader::HandleSectionMoved(int section, int place) {
    if (isUpdating_) return;
    view_.Columns(section).SetPosition(place);
    view_.OnColumnsChanged();
}

// --- Places ---

int TGridHeader::LinesPerRecord() const {
    int lines = 1;
    if (!IsBanded()) return lines;
    for (const TZNGridColumn* column : view_.VisibleColumns()) {
        lines = std::max(lines, column->BandLine() + 1);
    }
    return lines;
}

int TGridHeader::Height() const {
    return HeadHeight * (LinesPerRecord() + (IsBanded() ? 1 : 0));
}

std::vector<TGridHeader::TColumnRect> TGridHeader::ColumnRects(int lineHeight) const {
    std::vector<TColumnRect> places;
    if (!IsBanded()) {
        for (TZNGridColumn* column : view_.VisibleColumns()) {
            const int section = column->Index();
            places.push_back(
                {column, {sectionPosition(section), 0, sectionSize(section), lineHeight}});
        }
        return places;
    }
    const int lines = LinesPerRecord();
    for (int band = 0; band < view_.BandCount(); ++band) {
        if (isSectionHidden(band)) continue;
        for (int line = 0; line < lines; ++line) {
            const auto columns = ColumnsOfLine(view_, band, line);
            // A column with no other column below it extends to the bottom of the record.
            const bool isLast = ColumnsOfLine(view_, band, line + 1).empty();
            const int height = lineHeight * (isLast ? lines - line : 1);
            const std::vector<int> widths = DistributeWidth(columns, sectionSize(band));
            int left = sectionPosition(band);
            for (std::size_t i = 0; i < columns.size(); ++i) {
                places.push_back({columns[i], {left, line * lineHeight, widths[i], height}});
                left += widths[i];
            }
        }
    }
    return places;
}

QRect TGridHeader::HeadRect(const TZNGridColumn& column) const {
    const int bandHeight = IsBanded() ? HeadHeight : 0;
    for (const TColumnRect& place : ColumnRects(HeadHeight)) {
        if (place.Column == &column) return place.Rect.translated(-offset(), bandHeight);
    }
    return {};
}

TZNGridColumn* TGridHeader::ColumnAt(QPoint at) const {
    const int bandHeight = IsBanded() ? HeadHeight : 0;
    for (const TColumnRect& place : ColumnRects(HeadHeight)) {
        if (place.Rect.translated(-offset(), bandHeight).contains(at)) return place.Column;
    }
    return nullptr;
}

// --- Mouse ---

QRect TGridHeader::FilterButtonRect(const QRect& head) const {
    return head.adjusted(head.width() - ButtonWidth - 2, 3, -4, -3);
}

TZNGridColumn* TGridHeader::FindColumnAtInnerEdge(QPoint place) const {
    if (!IsBanded() || !view_.Options.ColumnSizing) return nullptr;
    TZNGridColumn* left = ColumnAt(place - QPoint(EdgeZone, 0));
    const TZNGridColumn* right = ColumnAt(place + QPoint(EdgeZone, 0));
    const bool isEdge = left && right && left != right && left->BandIndex() == right->BandIndex();
    return isEdge && left->Sizing ? left : nullptr;
}

void TGridHeader::MoveInnerEdge(TZNGridColumn& column, int x) {
    const auto line = ColumnsOfLine(view_, column.BandIndex(), column.BandLine());
    const std::size_t i = std::ranges::find(line, &column) - line.begin();
    if (i + 1 >= line.size()) return;
    std::vector<int> widths = DistributeWidth(line, sectionSize(column.BandIndex()));
    const int widthOfBoth = widths[i] + widths[i + 1];
    const int wanted = x - HeadRect(column).left();
    widths[i] = std::max(column.MinWidth, std::min(wanted, widthOfBoth - line[i + 1]->MinWidth));
    widths[i + 1] = widthOfBoth - widths[i];
    for (std::size_t k = 0; k < line.size(); ++k) line[k]->SetWidth(widths[k]);
    view_.OnColumnsChanged();
}

void TGridHeader::MousePressEvent(QMouseEvent* e) {
    pressed_ = e->position().toPoint();
    resizedColumn_ = e->button() == Qt::LeftButton ? FindColumnAtInnerEdge(pressed_) : nullptr;
    if (resizedColumn_) return;
    TZNGridColumn* column = ColumnAt(pressed_);
    setSectionsMovable(!IsBanded() && view_.Options.ColumnMoving && column && column->Moving);
    const bool hasButton = column && view_.Options.ColumnFiltering && column->Filtering;
    // The filter button ends before the header's edge, with which the user resizes the column.
    if (hasButton && FilterButtonRect(HeadRect(*column)).contains(pressed_)) {
        OnFilterClick(*column);
        return;
    }
    TGuardedArea::MousePressEvent(e);
}

void TGridHeader::MouseMoveEvent(QMouseEvent* e) {
    const QPoint place = e->position().toPoint();
    if (resizedColumn_) return MoveInnerEdge(*resizedColumn_, place.x());
    const TZNGridColumn* column = ColumnAt(place);
    if (std::exchange(hoveredColumn_, column) != column) viewport()->update();
    TGuardedArea::MouseMoveEvent(e); // resets the cursor if the mouse has left an edge
    if (!e->buttons() && FindColumnAtInnerEdge(place)) setCursor(Qt::SplitHCursor);
}

void TGridHeader::MouseReleaseEvent(QMouseEvent* e) {
    if (!std::exchange(resizedColumn_, nullptr)) TGuardedArea::MouseReleaseEvent(e);
}

void TGridHeader::LeaveEvent(QEvent* e) {
    hoveredColumn_ = nullptr;
    viewport()->update();
    TGuardedArea::LeaveEvent(e);
}

// --- Drawing ---

void TGridHeader::PaintEvent(QPaintEvent* e) {
    TGuardedArea::PaintEvent(e);
    QPainter canvas(viewport());
    const QRect rest = viewport()->rect().adjusted(length() - offset(), 0, 0, 0);
    if (rest.isEmpty()) return;
    FillHeader(canvas, rest, true, false, csNormal);
    DrawFrame(canvas, rest, Look::Frame, 1, Qt::BottomEdge);
}

void TGridHeader::paintSection(QPainter* canvas, const QRect& rect, int section) const {
    canvas->save();
    Guarded([&] {
        if (!IsBanded()) {
            DrawHead(*canvas, rect, view_.Columns(section));
            return;
        }
        const QRect band(rect.topLeft(), QSize(rect.width(), HeadHeight));
        FillHeader(*canvas, band, false, true, csNormal);
        QFont bold = font();
        bold.setBold(true);
        canvas->setFont(bold);
        canvas->drawText(band, Qt::AlignCenter, MLText(view_.Band(section).Caption));
        for (const TColumnRect& place : ColumnRects(HeadHeight)) {
            if (place.Column->BandIndex() != section) continue;
            DrawHead(*canvas, HeadRect(*place.Column), *place.Column);
        }
    });
    canvas->restore();
}

void TGridHeader::DrawHead(QPainter& canvas, const QRect& rect, const TZNGridColumn& column) const {
    const bool isHot = hoveredColumn_ == &column;
    FillHeader(canvas, rect, true, false, isHot ? csHot : csNormal);
    DrawFrame(canvas, rect, Look::Frame, 1, Qt::RightEdge | Qt::BottomEdge);

    QRect room = rect.adjusted(Margin, 0, -Margin, 0);
    const bool isFiltered = !view_.ColumnFilter(column).isEmpty();
    const bool canFilter = view_.Options.ColumnFiltering && column.Filtering;
    if (isFiltered || (isHot && canFilter)) {
        const QRect button = FilterButtonRect(rect);
        canvas.fillRect(button, isFiltered ? GetButtonStateColor(csPressed) : QColor(Qt::white));
        DrawStateFrame(canvas, button, csNormal);
        DrawArrow(canvas, button, true, SmallArrowSize - 2, adDown);
        room.setRight(button.left() - 2);
    }
    if (column.SortOrder() != soNone) {
        const QRect arrow(room.right() - SmallArrowSize, room.top(), SmallArrowSize, room.height());
        DrawArrow(canvas, arrow, true, SmallArrowSize,
                  column.SortOrder() == soAscending ? adUp : adDown);
        room.setRight(arrow.left() - 2);
    }
    QFont font = this->font();
    font.setBold(column.HeaderBold);
    canvas.setFont(font);
    const QColor& color = column.HeaderColor;
    canvas.setPen(color.isValid() ? color : palette().color(QPalette::Text));
    canvas.drawText(
        room, column.HeaderAlignment | Qt::AlignVCenter,
        QFontMetrics(font).elidedText(column.TranslatedCaption(), Qt::ElideRight, room.width()));
}
