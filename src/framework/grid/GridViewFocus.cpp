// Makes a view follow its dataset, and moves the focus between cells.
#include "base/Abort.h"
#include "framework/grid/GridEditing.h"
#include "framework/grid/GridRecords.h"
#include "framework/grid/GridRows.h"
#include "framework/grid/GridTable.h"
#include "framework/grid/RowsOutdated.h"
#include "framework/tabledb/DBErrors.h"

// --- Following the dataset ---

bool TZNGridView::IsEditingRecord() const {
    const TDataSet* dataSet = DataSet();
    return dataSet && (dataSet->State() == dsEdit || dataSet->State() == dsInsert);
}

void TZNGridView::ReadRecords() {
    if (!DataSet()) return;
    if (!DataSet()->Active()) {
        records_->Clear();
        return;
    }
    std::vector<TField*> fields;
    for (const auto& column : columns_) {
        fields.push_back(column->FindField());
        column->Bind(fields.back());
    }
    // If the user can sort the rows, changed records stay in their rows until he sorts again.
    records_->Read(fields, Options.GridMode, Options.Editing && Options.ColumnSorting);
}

// Returns the number of the dataset's current record, or -1. If the view hasn't read this record
// yet, reads all records again.
int TZNGridView::FindOrReadActiveRecord() {
    TDataSet& dataSet = *DataSet();
    if (!dataSet.Active()) return -1;
    if (dataSet.State() == dsInsert) return records_->EnsureNewRecord();
    records_->RemoveNewRecord();
    const TBookmark bookmark = dataSet.GetBookmark();
    if (bookmark.isEmpty()) return -1;
    if (const int record = records_->Find(bookmark); record >= 0) return record;
    ReadRecords();
    return records_->Find(bookmark);
}

// Brings records, rows and focus in line with the dataset.
void TZNGridView::Update(TUpdate update) {
    if (updateDepth_ > 0) {
        missedUpdate_ = std::max(missedUpdate_, update);
        return;
    }
    const int newBefore = records_->NewRecord();
    if (update == upRecords) ReadRecords();
    if (DataSet()) {
        focusedRecord_ = FindOrReadActiveRecord();
        if (focusedRecord_ >= 0) {
            for (const int column : records_->CopyChangesFromDataSet(focusedRecord_)) {
                isOrderOutdated_ = isOrderOutdated_ || AffectsShownRows(Columns(column));
            }
        }
    } else if (!records_->Exists(focusedRecord_)) {
        focusedRecord_ = -1;
    }

    const bool isAway = focusedRecord_ >= 0 && !rows_->HasRecord(focusedRecord_);
    const bool isUnpinned = pinnedRecord_ >= 0 && pinnedRecord_ != focusedRecord_;
    if (update >= upRows || isAway || isUnpinned || newBefore != records_->NewRecord() ||
        (isOrderOutdated_ && !IsEditingRecord())) {
        SortAndFilterRows();
    }
    if (!DataSet() && focusedRecord_ < 0) focusedRecord_ = rows_->RecordAt(0);

    if (FocusedRecordId() != focusedRecordId_) {
        isFocusedRecordReplaced_ = DetectReplacedRecord(focusedRecordId_, update);
        FocusChanged();
    } else {
        editing_->ShowValue();
        Redraw();
    }
}

void TZNGridView::SortAndFilterRows() {
    const int newRecord = records_->NewRecord();
    rows_->Rebuild(focusedRecord_, newRecord);
    const bool isPinned = focusedRecord_ >= 0 && focusedRecord_ != newRecord &&
                          !PassesFilter(static_cast<TGridRecord>(focusedRecord_));
    pinnedRecord_ = isPinned ? focusedRecord_ : -1;
    if (isPinned && rows_->Order().size() == 1 && !IsEditingRecord()) {
        // The focused record is the only row, and doesn't pass the filter. Hides it too.
        pinnedRecord_ = focusedRecord_ = -1;
        rows_->Rebuild(-1, -1);
    }
    isOrderOutdated_ = false;
    table_->RowsChanged();
}

bool TZNGridView::AffectsShownRows(const TZNGridColumn& column) const {
    return column.SortIndex() >= 0 || column.GroupIndex() >= 0 || !filters_.isEmpty() ||
           OnFilterRecord;
}

void TZNGridView::BeginUpdate() {
    if (updateDepth_++ == 0) table_->setUpdatesEnabled(false);
}

void TZNGridView::EndUpdate() {
    if (updateDepth_ == 0 || --updateDepth_ > 0) return;
    table_->setUpdatesEnabled(true);
    table_->LayoutChanged();
    Update(std::exchange(missedUpdate_, upNone));
}

TGridUpdate::~TGridUpdate() {
    if (!view_) return;
    try {
        view_->EndUpdate();
    } catch (...) {
        HandleException();
    }
}

// Also updates order and filter, which may depend on display texts.
void TZNGridView::UpdateRowsAndTexts() {
    MoveFocusFromHiddenRow();
    Update(upRows);
    editing_->UpdateUntypedText();
}

// Returns whether another record has got the focus because the focused one was deleted or the
// dataset was closed.
bool TZNGridView::DetectReplacedRecord(const QByteArray& formerRecordId, TUpdate update) {
    if (!DataSet() || target_) return false;
    if (!DataSet()->Active()) {
        if (!formerRecordId.isEmpty()) closedRecordId_ = formerRecordId;
        return false;
    }
    if (const QByteArray closed = std::exchange(closedRecordId_, {}); !closed.isEmpty()) {
        return closed != FocusedRecordId();
    }
    return update == upRecords && formerRecordId.startsWith('b') &&
           records_->Find(formerRecordId.mid(1)) < 0;
}

// --- The focus ---

QByteArray TZNGridView::FocusedRecordId() const {
    if (focusedRecord_ < 0) return {};
    if (!DataSet()) return 'r' + QByteArray::number(focusedRecord_);
    if (focusedRecord_ == records_->NewRecord()) return "n";
    return 'b' + records_->Bookmark(focusedRecord_);
}

int TZNGridView::FocusedRow() const {
    return focusedGroup_ >= 0 ? rows_->GroupRowOf(focusedRecord_, focusedGroup_)
                              : rows_->RowOf(focusedRecord_);
}

TGridRecord TZNGridView::FocusedRecord() const {
    return focusedGroup_ >= 0 ? TGridRecord::None : static_cast<TGridRecord>(focusedRecord_);
}

void TZNGridView::FocusRow(int row) {
    if (const int record = rows_->RecordAt(row); record >= 0) {
        MoveFocusTo(record, {rows_->GroupRowLevel(row), focusedColumn_});
    }
}

void TZNGridView::FocusRecord(TGridRecord record) {
    MoveFocusTo(static_cast<int>(record), {-1, focusedColumn_});
}

void TZNGridView::FocusNone() {
    focusedRecord_ = focusedGroup_ = -1;
    FocusChanged();
}

// Moves the dataset to the record. The focus follows if the dataset agrees.
void TZNGridView::MoveFocusTo(int record, const TTarget& target) {
    if (!records_->Exists(record)) return;
    // If another PC deletes the focused record, another record takes its place. A user who goes on
    // typing hasn't noticed this. If he then moves to another record, it isn't the one that he
    // expects, so the grid refuses his typing in that record.
    const bool isUnseen = isFocusedRecordReplaced_ && table_->TypingHold.HasTypedInRow();
    MarkFocusedRecordAsSeen();
    CommitCellOrAbort();
    const auto arrived = qScopeGuard([this] { target_.reset(); });
    target_ = target;
    TDataSet* dataSet = DataSet();
    if (record == focusedRecord_) {
        FocusChanged();
        return;
    }
    if (!dataSet) {
        focusedRecord_ = record;
        Update(upActive);
        return;
    }
    const bool isTyped = Options.Editing && target.Column && target.Column->Editing;
    std::vector<int> checkedColumns;
    if (target.Group < 0)
        checkedColumns = ColumnsToCompareWithStored(isTyped ? target.Column : nullptr);
    // Checks whether another PC has changed the record. This must precede GotoBookmark(), which
    // saves the previous record and may thereby change this one.
    const TGridRecords::TStored stored = records_->CompareStored(record, checkedColumns);
    if (stored == TGridRecords::TStored::Gone) {
        const QString text = ShortRecordText(static_cast<TGridRecord>(record));
        dataSet->Refresh();
        ShowRecordDeletedAbort(this, text);
    }
    // A copy, because GotoBookmark() may make the view read all records again.
    const TBookmark bookmark = records_->Bookmark(record);
    dataSet->GotoBookmark(bookmark);
    Update(upActive);
    if (stored == TGridRecords::TStored::Changed) {
        dataSet->Refresh();
        TRowsOutdatedMsg outdated;
        SendMsg(window(), outdated);
    }
    if (stored != TGridRecords::TStored::Changed && !isUnseen) return;
    isFocusedRecordReplaced_ = true; // the user hasn't seen its new values yet
    editing_->Close();
    Redraw();
}

void TZNGridView::FocusChanged() {
    const QByteArray mark = FocusedRecordId();
    const bool isOtherRecord = mark != std::exchange(focusedRecordId_, mark);
    TZNGridColumn* column = target_ ? target_->Column : focusedColumn_;
    focusedGroup_ = target_ ? target_->Group : -1;
    const bool isNew = focusedRecord_ >= 0 && focusedRecord_ == records_->NewRecord();
    if ((isNew && isOtherRecord && Options.FocusFirstCellOnNewRecord) ||
        !CanFocus(focusedRecord_, column)) {
        column = FirstFocusableColumn(focusedRecord_);
    }
    const bool isOtherColumn = column != std::exchange(focusedColumn_, column);
    if (focusedGroup_ < 0 && rows_->HasRecord(focusedRecord_) && rows_->RowOf(focusedRecord_) < 0) {
        rows_->ExpandGroupsOf(focusedRecord_);
        table_->RowsChanged();
    }
    editing_->Close();
    table_->FocusChanged(isOtherRecord);
    if (isOtherRecord) target_.reset(); // the handlers may move the focus
    if (isOtherRecord) OnFocusedRecordChanged();
    if (isOtherColumn) OnFocusedColumnChanged();
}

bool TZNGridView::CanFocus(int record, const TZNGridColumn* column) const {
    if (!column || !Options.CellSelect) return !column && !Options.CellSelect;
    if (!column->Focusing || !column->Visible() || column->GroupIndex() >= 0) return false;
    bool allow = true;
    if (record >= 0) {
        OnCanFocusCell(static_cast<TGridRecord>(record), const_cast<TZNGridColumn&>(*column),
                       allow);
    }
    return allow;
}

TZNGridColumn* TZNGridView::FirstFocusableColumn(int record) const {
    for (TZNGridColumn* column : VisibleColumns()) {
        if (CanFocus(record, column)) return column;
    }
    return nullptr;
}

void TZNGridView::FocusColumn(TZNGridColumn* column) {
    MarkFocusedRecordAsSeen();
    if (column == focusedColumn_ || (column && !CanFocus(focusedRecord_, column))) return;
    CommitCellOrAbort();
    editing_->Close();
    focusedColumn_ = column;
    table_->FocusChanged(false);
    OnFocusedColumnChanged();
}

void TZNGridView::EnsureFocusableColumn() {
    if (!CanFocus(focusedRecord_, focusedColumn_))
        FocusColumn(FirstFocusableColumn(focusedRecord_));
}

void TZNGridView::FocusCell(int row, TZNGridColumn* column) {
    const int record = rows_->RecordAt(row);
    if (record < 0) return;
    const int group = rows_->GroupRowLevel(row);
    if (group >= 0 || !CanFocus(record, column)) column = focusedColumn_;
    MoveFocusTo(record, {group, column});
}

void TZNGridView::CommitCellOrAbort() {
    if (!editing_->Commit()) Abort();
}

void TZNGridView::CommitRecordOrAbort() {
    CommitCellOrAbort();
    if (DataSet() && DataSet()->Active()) DataSet()->PostPendingEdit();
}

// If the focused record will be hidden, focuses the nearest one that stays visible.
void TZNGridView::MoveFocusFromHiddenRow() {
    const auto passes = [this](int record) {
        return PassesFilter(static_cast<TGridRecord>(record));
    };
    if (updateDepth_ > 0 || focusedRecord_ < 0 || passes(focusedRecord_) || IsEditingRecord())
        return;
    const std::vector<int>& order = rows_->Order();
    const auto focused = std::find(order.begin(), order.end(), focusedRecord_);
    const auto below = std::find_if(focused, order.end(), passes);
    const auto above = std::find_if(std::reverse_iterator(focused), order.rend(), passes);
    int nearest = below != order.end() ? *below : above != order.rend() ? *above : -1;
    for (int record = 0; nearest < 0 && record < records_->Count(); ++record) {
        if (passes(record)) nearest = record; // the former filter hid it
    }
    MoveFocusTo(nearest, {-1, focusedColumn_});
}

void TZNGridView::FilterChanged() {
    records_->UnfreezePositions();
    MoveFocusFromHiddenRow();
    table_->LayoutChanged();
    Update(upRows);
}

// --- The record that people see ---

void TZNGridView::MarkFocusedRecordAsSeen() {
    if (!std::exchange(isFocusedRecordReplaced_, false)) return;
    Redraw();
    if (Options.AlwaysShowEditor && table_->hasFocus()) ShowEditor();
}

// Returns the columns to compare with the stored record before the user edits `cell`.
std::vector<int> TZNGridView::ColumnsToCompareWithStored(const TZNGridColumn* cell) const {
    std::vector<int> columns;
    for (const auto& column : columns_) {
        if (column->IdentifiesRecord || column.get() == cell) columns.push_back(column->Index());
    }
    return columns;
}

QVariantList TZNGridView::ValuesToCompareWithStored() const {
    QVariantList values;
    for (const int column : ColumnsToCompareWithStored(focusedColumn_)) {
        values += Value(FocusedRecord(), Columns(column));
    }
    return values;
}

void TZNGridView::BeginEditOrAbort() {
    if (!DataSet() || IsEditingRecord()) return;
    if (isFocusedRecordReplaced_) Abort();
    const QVariantList seen = ValuesToCompareWithStored();
    DataSet()->Edit(); // reads the record again
    if (DataSet()->State() != dsEdit || ValuesToCompareWithStored() == seen) return;
    DataSet()->Cancel();
    // Refreshes the lists of look-up columns.
    for (const auto& column : columns_) column->Properties().BeforeEdit();
    ShowRecordChangedAbort(this, ShortRecordText(FocusedRecord()));
}

// --- The editor ---

bool TZNGridView::ShowEditor() {
    return editing_->Open();
}

bool TZNGridView::CommitAndCloseEditor() {
    if (!editing_->Commit()) return false;
    editing_->Close();
    return true;
}

void TZNGridView::SetTypingBlocked(bool blocked) {
    blocked ? table_->TypingHold.Begin() : table_->TypingHold.End();
}

bool TZNGridView::IsTypingBlocked() const {
    return table_->TypingHold.IsBlocked();
}

bool TZNGridView::HasUncommittedInput() const {
    return editing_->HasUncommittedInput();
}

void TZNGridView::DiscardEditorInput() {
    editing_->DiscardInput();
}

IGridEditor* TZNGridView::Editor() const {
    return editing_->Editor();
}

void TZNGridView::DeleteFocusedRecord() {
    const TGridRecord record = FocusedRecord();
    if (record == TGridRecord::None) return;
    if (DataSet()) {
        DataSet()->Delete();
        MarkFocusedRecordAsSeen();
    } else {
        DeleteRecord(record);
    }
}
