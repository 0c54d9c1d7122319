#include "framework/grid/GridView.h"

#include "framework/grid/GridEditing.h"
#include "framework/grid/GridFilterPopup.h"
#include "framework/grid/GridRecords.h"
#include "framework/grid/GridRows.h"
#include "framework/grid/GridTable.h"
#include "framework/grid/ZNGrid.h"

namespace {

int Number(TGridRecord record) {
    return static_cast<int>(record);
}

TGridRecord Record(int number) {
    return static_cast<TGridRecord>(number);
}

} // namespace

TZNGridView::TZNGridView(TZNGrid* grid, const QString& name)
    : TGuarded(grid),
      grid_(*grid),
      records_(std::make_unique<TGridRecords>(source_)),
      rows_(std::make_unique<TGridRows>(*this)),
      table_(new TGridTable(*this)),
      editing_(std::make_unique<TGridEditing>(*this)) {
    setObjectName(name);
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(table_);
    setFocusProxy(table_);

    source_.OnStateChange = [this] { Redraw(); };
    source_.OnDataChange = [this](TDataChange change, TField*) {
        // Several records may have changed while updates were suspended, so all are read again.
        const bool isRecord = change == dcRecord || change == dcField;
        Update(change == dcRecords || (isRecord && updateDepth_ > 0) ? upRecords : upActive);
    };
    source_.OnUpdateData = [this] { CommitCellOrAbort(); };
}

TZNGridView::~TZNGridView() {
    source_.SetDataSet(nullptr);
    editing_.reset();
    delete table_; // deleted first, since it uses the other members
}

// --- Columns ---

TZNGridColumn& TZNGridView::AddColumn(const TGridColumnDef& def) {
    columns_.push_back(std::unique_ptr<TZNGridColumn>(new TZNGridColumn(*this, def)));
    TZNGridColumn& column = *columns_.back();
    positions_.push_back(&column);
    if (DataSet()) Update(upRecords);
    ColumnsChanged();
    EnsureFocusableColumn();
    if (def.Cells.SetProperties) def.Cells.SetProperties(column);
    return column;
}

void TZNGridView::AddColumns(const std::vector<TGridColumnDef>& defs) {
    const TGridUpdate update(*this);
    for (const TGridColumnDef& def : defs) AddColumn(def);
}

void TZNGridView::RemoveColumn(TZNGridColumn& column) {
    column.SetVisible(false);
    const int index = column.Index();
    std::erase(positions_, &column);
    std::erase(sorted_, &column);
    std::erase(grouped_, &column);
    filters_.remove(&column);
    records_->RemoveColumn(index);
    columns_.erase(columns_.begin() + index);
    Update(upRows);
    ColumnsChanged();
}

TZNGridColumn& TZNGridView::Columns(int index) const {
    return *columns_.at(static_cast<std::size_t>(index));
}

TZNGridColumn* TZNGridView::FindColumn(const QString& fieldOrName) const {
    for (const auto& column : columns_) {
        if (column->FieldName().compare(fieldOrName, Qt::CaseInsensitive) == 0) return column.get();
    }
    for (const auto& column : columns_) {
        if (column->Name().compare(fieldOrName, Qt::CaseInsensitive) == 0) return column.get();
    }
    return nullptr;
}

TZNGridColumn& TZNGridView::Column(const QString& fieldOrName) const {
    if (TZNGridColumn* column = FindColumn(fieldOrName)) return *column;
    throw EError((Name() + ": Die Spalte '" + fieldOrName + "' gibt es nicht").toStdString());
}

std::vector<TZNGridColumn*> TZNGridView::VisibleColumns() const {
    std::vector<TZNGridColumn*> visible;
    for (TZNGridColumn* column : positions_) {
        if (column->Visible() && column->GroupIndex() < 0) visible.push_back(column);
    }
    return visible;
}

void TZNGridView::ApplyBestFit() {
    const TGridUpdate update(*this);
    for (TZNGridColumn* column : VisibleColumns()) column->ApplyBestFit();
}

void TZNGridView::ColumnsChanged() {
    table_->LayoutChanged();
}

void TZNGridView::ApplyOptions() {
    table_->LayoutChanged();
    Update(upRows);
    EnsureFocusableColumn();
}

int TZNGridView::AddBand(const QString& caption, int width) {
    bands_.push_back({caption, width});
    ColumnsChanged();
    return BandCount() - 1;
}

void TZNGridView::SetBand(int index, const TBand& band) {
    bands_.at(static_cast<std::size_t>(index)) = band;
    ColumnsChanged();
}

// --- Records ---

void TZNGridView::SetDataSet(TDataSet* dataSet) {
    if (dataSet == DataSet()) return;
    editing_->Close();
    source_.SetDataSet(dataSet);
    records_->Clear();
    closedRecordId_.clear();
    Update(upRecords);
    isFocusedRecordReplaced_ = false;
}

void TZNGridView::Reload() {
    Update(upRecords);
}

TGridRecord TZNGridView::AddRecord(const QVariantList& values) {
    const int record = records_->Add(values);
    Update(upRows);
    return Record(record);
}

void TZNGridView::SetValue(TGridRecord record, const TZNGridColumn& column, const QVariant& value) {
    if (!Exists(record)) return;
    records_->SetValue(Number(record), column.Index(), value);
    if (!DataSet()) records_->UnfreezePositionIfUnchanged(Number(record));
    if (Number(record) == focusedRecord_) editing_->ShowValue();
    if (AffectsShownRows(column)) {
        Update(upRows);
    } else {
        Redraw();
    }
}

void TZNGridView::DeleteRecord(TGridRecord record) {
    if (!Exists(record)) return;
    const int row = RowOf(record);
    if (Number(record) == focusedRecord_) editing_->Close();
    records_->Delete(Number(record));
    if (Number(record) == focusedRecord_) {
        const int next = rows_->RecordAt(row + 1);
        focusedRecord_ = next >= 0 ? next : rows_->RecordAt(row - 1);
    }
    Update(upRows);
}

void TZNGridView::ClearRecords() {
    editing_->Close();
    records_->Clear();
    focusedRecord_ = focusedGroup_ = -1;
    Update(upRows);
}

int TZNGridView::RecordCount() const {
    return records_->ExistingCount();
}

int TZNGridView::RecordCountWithDeleted() const {
    return records_->Count();
}

bool TZNGridView::Exists(TGridRecord record) const {
    return records_->Exists(Number(record));
}

QVariant TZNGridView::Value(TGridRecord record, const TZNGridColumn& column) const {
    return records_->Value(Number(record), column.Index());
}

QVariant TZNGridView::Value(TGridRecord record, const QString& fieldOrName) const {
    return Value(record, Column(fieldOrName));
}

QVariant TZNGridView::FocusedValue(const QString& fieldOrName) const {
    return Value(FocusedRecord(), fieldOrName);
}

TGridEditProperties& TZNGridView::PropertiesOf(TGridRecord record,
                                               const TZNGridColumn& column) const {
    TGridEditProperties* recordProperties = nullptr;
    if (column.OnGetProperties) recordProperties = column.OnGetProperties(record);
    return recordProperties ? *recordProperties : column.Properties();
}

QString TZNGridView::DisplayText(TGridRecord record, const TZNGridColumn& column) const {
    if (!Exists(record)) return {};
    QString text = PropertiesOf(record, column).DisplayText(Value(record, column));
    if (column.OnGetDisplayText) column.OnGetDisplayText(record, text);
    return text;
}

TGridRecord TZNGridView::FindRecord(const QString& fieldOrName, const QVariant& value) const {
    const int column = Column(fieldOrName).Index();
    for (int i = 0; i < records_->Count(); ++i) {
        if (records_->Exists(i) && records_->Value(i, column) == value) return Record(i);
    }
    return TGridRecord::None;
}

QString TZNGridView::ShortRecordText(TGridRecord record) const {
    constexpr int maxParts = 5;
    QStringList parts;
    for (const TZNGridColumn* column : VisibleColumns()) {
        if (Value(record, *column).typeId() == QMetaType::Bool) continue;
        const QString text = DisplayText(record, *column).trimmed();
        if (!text.isEmpty() && parts.size() < maxParts) parts += text;
    }
    return parts.join("  ");
}

// --- Rows ---

int TZNGridView::RowCount() const {
    return rows_->Count();
}

TGridRecord TZNGridView::RecordAt(int row) const {
    return IsGroupRow(row) ? TGridRecord::None : Record(rows_->RecordAt(row));
}

int TZNGridView::RowOf(TGridRecord record) const {
    return rows_->RowOf(Number(record));
}

bool TZNGridView::IsGroupRow(int row) const {
    return rows_->GroupRowLevel(row) >= 0;
}

QString TZNGridView::GroupText(int row) const {
    if (!IsGroupRow(row)) return {};
    const QScopedValueRollback placed(records_->UseFrozenValues, true);
    const TZNGridColumn& column = *GroupingColumns().at(rows_->GroupRowLevel(row));
    return column.TranslatedCaption() + ": " + DisplayText(Record(rows_->RecordAt(row)), column);
}

bool TZNGridView::IsExpanded(int row) const {
    return rows_->IsExpanded(row);
}

void TZNGridView::SetExpanded(int row, bool expanded) {
    if (!IsGroupRow(row) || expanded == IsExpanded(row)) return;
    const int focusedRow = FocusedRow();
    const bool hidesFocus = !expanded && focusedRow > row;
    rows_->SetExpanded(row, expanded);
    if (hidesFocus && rows_->RowOf(focusedRecord_) < 0) {
        // The focus moves to the group row first. If it can't leave its record, the group stays
        // open.
        rows_->SetExpanded(row, true);
        FocusRow(row);
        rows_->SetExpanded(FocusedRow(), false);
    }
    table_->RowsChanged();
}

int TZNGridView::TopRow() const {
    return table_->TopRow();
}

void TZNGridView::SetTopRow(int row) {
    table_->SetTopRow(row);
}

int TZNGridView::FittingRowCount() const {
    return table_->FittingRowCount();
}

int TZNGridView::HorizontalScrollPos() const {
    return table_->horizontalScrollBar()->value();
}

void TZNGridView::ScrollToRow(int row) {
    table_->ScrollToRow(row);
}

void TZNGridView::SetIndicatorCaption(const QString& caption) {
    indicatorCaption_ = caption;
    Redraw();
}

int TZNGridView::RowHeight() const {
    return table_->RowHeight();
}

void TZNGridView::SetLineHeight(int height) {
    table_->SetLineHeight(height);
}

void TZNGridView::SetIndicatorWidth(int width) {
    indicatorWidth_ = width;
    ColumnsChanged();
}

void TZNGridView::SetScrollBarSize(int size) {
    table_->verticalScrollBar()->setFixedWidth(size);
    table_->horizontalScrollBar()->setFixedHeight(size);
}

// Hidden rows give an empty rectangle.
QRect TZNGridView::MapToView(const QRect& rect) const {
    const QWidget* rows = table_->viewport();
    if (!rows->rect().intersects(rect)) return {};
    return {rows->mapTo(this, rect.topLeft()), rect.size()};
}

QRect TZNGridView::RowRect(int row) const {
    return MapToView(table_->RowRect(row));
}

QRect TZNGridView::CellRect(TGridRecord record, const TZNGridColumn& column) const {
    const int row = RowOf(record);
    return row < 0 ? QRect() : MapToView(table_->CellRect(row, column));
}

TGridHit TZNGridView::HitTest(QPoint place) const {
    return table_->HitTest(table_->mapFrom(this, place));
}

void TZNGridView::ShowInsertMarker(int row) {
    table_->ShowInsertMarker(row);
}

void TZNGridView::HideInsertMarker() {
    table_->ShowInsertMarker(-1);
}

void TZNGridView::Redraw() {
    table_->Redraw();
}

// --- Selection ---

std::vector<TGridRecord> TZNGridView::SelectedRecords() const {
    std::vector<TGridRecord> selected;
    if (!Options.MultiSelect) {
        if (FocusedRecord() != TGridRecord::None) selected.push_back(FocusedRecord());
        return selected;
    }
    for (const int record : rows_->Order()) {
        if (records_->Selected(record)) selected.push_back(Record(record));
    }
    return selected;
}

int TZNGridView::SelectedCount() const {
    return Options.MultiSelect ? records_->SelectedCount()
                               : static_cast<int>(SelectedRecords().size());
}

bool TZNGridView::IsSelected(TGridRecord record) const {
    if (!Options.MultiSelect) return record != TGridRecord::None && record == FocusedRecord();
    return Exists(record) && records_->Selected(Number(record));
}

void TZNGridView::SetSelected(TGridRecord record, bool selected) {
    if (!Options.MultiSelect || IsSelected(record) == selected) return;
    if (!Exists(record)) return;
    records_->SetSelected(Number(record), selected);
    if (selected && record == FocusedRecord()) table_->SetAnchor(record);
    Redraw();
    OnSelectionChanged();
}

void TZNGridView::SelectAll() {
    if (!Options.MultiSelect) return;
    for (const int record : rows_->Order()) records_->SetSelected(record, true);
    Redraw();
    OnSelectionChanged();
}

void TZNGridView::ClearSelection() {
    if (!Options.MultiSelect || records_->SelectedCount() == 0) return;
    records_->ClearSelection();
    Redraw();
    OnSelectionChanged();
}

// --- Order ---

std::vector<TZNGridColumn*> TZNGridView::SortingColumns() const {
    std::vector<TZNGridColumn*> sorted = sorted_;
    std::erase_if(sorted, [](const TZNGridColumn* column) { return column->GroupIndex() >= 0; });
    return sorted;
}

void TZNGridView::ClearSorting() {
    const TGridUpdate update(*this);
    for (TZNGridColumn* column : SortingColumns()) column->SetSortOrder(soNone);
}

void TZNGridView::ClearGrouping() {
    const TGridUpdate update(*this);
    for (TZNGridColumn* column : GroupingColumns()) column->SetGroupIndex(-1);
}

void TZNGridView::ReapplyOrder() {
    records_->UnfreezePositions();
    Update(upRows);
}

void TZNGridView::OrderChanged() {
    records_->UnfreezePositions();
    table_->LayoutChanged();
    Update(upRows);
    EnsureFocusableColumn();
    OnSortingChanged();
}

bool TZNGridView::FocusRowByText(const TZNGridColumn& column, const QString& text, bool fromStart) {
    const std::vector<int>& order = rows_->Order();
    auto next = order.begin();
    if (!fromStart) {
        next = std::find(order.begin(), order.end(), focusedRecord_);
        if (next != order.end()) ++next;
    }
    const auto found = std::find_if(next, order.end(), [&](int record) {
        return DisplayText(Record(record), column).startsWith(text, Qt::CaseInsensitive);
    });
    if (found == order.end()) return false;
    FocusRecord(Record(*found));
    return true;
}

// --- Filter ---

bool TZNGridView::PassesFilter(TGridRecord record) const {
    if (!Exists(record)) return false;
    if (Options.GridMode) return true;
    const QScopedValueRollback placed(records_->UseFrozenValues, true);
    for (auto filter = filters_.begin(); filter != filters_.end(); ++filter) {
        if (!filter->contains(DisplayText(record, *filter.key()))) return false;
    }
    return !OnFilterRecord || OnFilterRecord(record);
}

void TZNGridView::CommitAndSetColumnFilter(const TZNGridColumn& column, const QStringList& texts) {
    if (ColumnFilter(column) == texts) return;
    CommitRecordOrAbort();
    if (texts.isEmpty()) {
        filters_.remove(&column);
    } else {
        filters_.insert(&column, texts);
    }
    FilterChanged();
}

QStringList TZNGridView::ColumnFilter(const TZNGridColumn& column) const {
    return filters_.value(&column);
}

void TZNGridView::CommitAndClearFilter() {
    if (filters_.isEmpty()) return;
    CommitRecordOrAbort();
    filters_.clear();
    FilterChanged();
}

QString TZNGridView::FilterBarText() const {
    QStringList parts;
    for (const TZNGridColumn* column : positions_) {
        QStringList texts = ColumnFilter(*column);
        if (texts.isEmpty()) continue;
        for (QString& text : texts) text = FilterEntryText(text);
        parts += column->TranslatedCaption() + " = " + texts.join(", ");
    }
    return parts.join("; ");
}

bool TZNGridView::SelectOnlyInOpenFilter(const QString& text) {
    return table_->SelectOnlyInOpenFilter(text);
}
