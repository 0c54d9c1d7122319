// How a view follows its dataset, and how the focus goes from cell to cell.
#include "base/Abort.h"
#include "framework/grid/GridEditing.h"
#include "framework/grid/GridRecords.h"
#include "framework/grid/GridRows.h"
#include "framework/grid/GridTable.h"
#include "framework/grid/RowsOutdated.h"
#include "framework/tabledb/DBErrors.h"

// --- Following the dataset ---

bool TZNGridView::IsEditing() const {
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
    // Where people can't choose the order, it isn't theirs to ask for.
    records_->Read(fields, Options.GridMode, Options.Editing && Options.ColumnSorting);
}

// The number of the dataset's active record.
int TZNGridView::ActiveRecord() {
    TDataSet& dataSet = *DataSet();
    if (!dataSet.Active()) return -1;
    if (dataSet.State() == dsInsert) return records_->AddNew();
    records_->RemoveNew();
    const TBookmark bookmark = dataSet.GetBookmark();
    if (bookmark.isEmpty()) return -1;
    if (const int record = records_->Find(bookmark); record >= 0) return record;
    ReadRecords(); // another user's new record, seen only now
    return records_->Find(bookmark);
}

// Brings records, rows and focus in line with the dataset.
void TZNGridView::Update(TUpdate update) {
    if (updates_ > 0) {
        missed_ = std::max(missed_, update);
        return;
    }
    const int newBefore = records_->NewRecord();
    if (update == upRecords) ReadRecords();
    if (DataSet()) {
        focusedRecord_ = ActiveRecord();
        if (focusedRecord_ >= 0) {
            for (const int column : records_->TakeActive(focusedRecord_)) {
                unordered_ = unordered_ || DecidesOrder(Columns(column));
            }
        }
    } else if (!records_->Exists(focusedRecord_)) {
        focusedRecord_ = -1;
    }

    // A row stays where it is as long as people type in it.
    const bool isAway = focusedRecord_ >= 0 && !rows_->Has(focusedRecord_);
    const bool isUnpinned = pinned_ >= 0 && pinned_ != focusedRecord_;
    if (update >= upRows || isAway || isUnpinned || newBefore != records_->NewRecord() ||
        (unordered_ && !IsEditing())) {
        Arrange();
    }
    if (!DataSet() && focusedRecord_ < 0) focusedRecord_ = rows_->RecordAt(0);

    if (FocusMark() != focusMark_) {
        isReplaced_ = IsLost(focusMark_, update);
        FocusChanged();
    } else {
        editing_->ShowValue();
        Redraw();
    }
}

void TZNGridView::Arrange() {
    const int newRecord = records_->NewRecord();
    rows_->Arrange(focusedRecord_, newRecord);
    const bool isPinned = focusedRecord_ >= 0 && focusedRecord_ != newRecord &&
                          !PassesFilter(static_cast<TGridRecord>(focusedRecord_));
    pinned_ = isPinned ? focusedRecord_ : -1;
    if (isPinned && rows_->Order().size() == 1 && !IsEditing()) {
        // The filter lets nothing through, so there is nothing to be seen and to be worked on.
        pinned_ = focusedRecord_ = -1;
        rows_->Arrange(-1, -1);
    }
    unordered_ = false;
    table_->RowsChanged();
}

bool TZNGridView::DecidesOrder(const TZNGridColumn& column) const {
    return column.SortIndex() >= 0 || column.GroupIndex() >= 0 || !filters_.isEmpty() ||
           OnFilterRecord;
}

void TZNGridView::BeginUpdate() {
    if (updates_++ == 0) table_->setUpdatesEnabled(false);
}

void TZNGridView::EndUpdate() {
    if (updates_ == 0 || --updates_ > 0) return;
    table_->setUpdatesEnabled(true);
    table_->LayoutChanged();
    Update(std::exchange(missed_, upNone));
}

TGridUpdate::~TGridUpdate() {
    if (!view_) return;
    try {
        view_->EndUpdate();
    } catch (...) {
        HandleException();
    }
}

// Display texts can decide on order and filter.
void TZNGridView::RefreshTexts() {
    LeaveHidden();
    Update(upRows);
    editing_->RefreshText();
}

// The record that had the focus isn't shown any more, and nobody has chosen the present one. A
// dataset that was closed begins with its first record.
bool TZNGridView::IsLost(const QByteArray& mark, TUpdate update) {
    if (!DataSet() || target_) return false;
    if (!DataSet()->Active()) {
        if (!mark.isEmpty()) closedMark_ = mark;
        return false;
    }
    if (const QByteArray closed = std::exchange(closedMark_, {}); !closed.isEmpty()) {
        return closed != FocusMark();
    }
    return update == upRecords && mark.startsWith('b') && records_->Find(mark.mid(1)) < 0;
}

// --- The focus ---

QByteArray TZNGridView::FocusMark() const {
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
        GoTo(record, {rows_->GroupLevel(row), focusedColumn_});
    }
}

void TZNGridView::FocusRecord(TGridRecord record) {
    GoTo(static_cast<int>(record), {-1, focusedColumn_});
}

void TZNGridView::FocusNone() {
    focusedRecord_ = focusedGroup_ = -1;
    FocusChanged();
}

// The dataset is asked first, and the focus follows where it has gone.
void TZNGridView::GoTo(int record, const TTarget& target) {
    if (!records_->Exists(record)) return;
    // Who has typed in vain and goes on means the rows as they stood there before.
    const bool isUnseen = isReplaced_ && table_->Hold.IsTypedIn();
    Enter();
    LeaveCell();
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
    std::vector<int> meant;
    if (target.Group < 0) meant = MeantColumns(isTyped ? target.Column : nullptr);
    // Before the record that is left is saved: that may change this one too.
    const TGridRecords::TStored stored = records_->CompareStored(record, meant);
    if (stored == TGridRecords::TStored::Gone) {
        const QString text = RecordText(static_cast<TGridRecord>(record));
        dataSet->Refresh();
        TellDeleted(this, text);
    }
    const TBookmark bookmark = records_->Bookmark(record); // the save reads all records again
    dataSet->GotoBookmark(bookmark);
    Update(upActive);
    if (stored == TGridRecords::TStored::Changed) {
        dataSet->Refresh();
        TRowsOutdatedMsg outdated;
        SendMsg(window(), outdated);
    }
    if (stored != TGridRecords::TStored::Changed && !isUnseen) return;
    isReplaced_ = true; // nobody has seen yet what it holds
    editing_->Close();
    Redraw();
}

// Another record, or another row or column for it, has the focus now.
void TZNGridView::FocusChanged() {
    const QByteArray mark = FocusMark();
    const bool isOther = mark != std::exchange(focusMark_, mark);
    TZNGridColumn* column = target_ ? target_->Column : focusedColumn_;
    focusedGroup_ = target_ ? target_->Group : -1;
    const bool isNew = focusedRecord_ >= 0 && focusedRecord_ == records_->NewRecord();
    if ((isNew && isOther && Options.FocusFirstCellOnNewRecord) ||
        !CanFocus(focusedRecord_, column)) {
        column = FirstColumn(focusedRecord_);
    }
    const bool isOtherColumn = column != std::exchange(focusedColumn_, column);
    if (focusedGroup_ < 0 && rows_->Has(focusedRecord_) && rows_->RowOf(focusedRecord_) < 0) {
        rows_->Reveal(focusedRecord_);
        table_->RowsChanged();
    }
    editing_->Close();
    table_->FocusChanged(isOther);
    if (isOther) target_.reset(); // the handlers may go elsewhere
    if (isOther) OnFocusedRecordChanged();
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

TZNGridColumn* TZNGridView::FirstColumn(int record) const {
    for (TZNGridColumn* column : VisibleColumns()) {
        if (CanFocus(record, column)) return column;
    }
    return nullptr;
}

void TZNGridView::FocusColumn(TZNGridColumn* column) {
    Enter();
    if (column == focusedColumn_ || (column && !CanFocus(focusedRecord_, column))) return;
    LeaveCell();
    editing_->Close();
    focusedColumn_ = column;
    table_->FocusChanged(false);
    OnFocusedColumnChanged();
}

// When the column that has the focus can't have it any more.
void TZNGridView::CheckFocusedColumn() {
    if (!CanFocus(focusedRecord_, focusedColumn_)) FocusColumn(FirstColumn(focusedRecord_));
}

void TZNGridView::FocusCell(int row, TZNGridColumn* column) {
    const int record = rows_->RecordAt(row);
    if (record < 0) return;
    const int group = rows_->GroupLevel(row);
    if (group >= 0 || !CanFocus(record, column)) column = focusedColumn_;
    GoTo(record, {group, column});
}

void TZNGridView::LeaveCell() {
    if (!editing_->Commit()) Abort();
}

void TZNGridView::LeaveRecord() {
    LeaveCell();
    if (DataSet() && DataSet()->Active()) DataSet()->CheckBrowseMode();
}

// Before rows are left out: the focus goes to the nearest one that stays.
void TZNGridView::LeaveHidden() {
    const auto passes = [this](int record) {
        return PassesFilter(static_cast<TGridRecord>(record));
    };
    if (updates_ > 0 || focusedRecord_ < 0 || passes(focusedRecord_) || IsEditing()) return;
    const std::vector<int>& order = rows_->Order();
    const auto here = std::find(order.begin(), order.end(), focusedRecord_);
    const auto below = std::find_if(here, order.end(), passes);
    const auto above = std::find_if(std::reverse_iterator(here), order.rend(), passes);
    int nearest = below != order.end() ? *below : above != order.rend() ? *above : -1;
    for (int record = 0; nearest < 0 && record < records_->Count(); ++record) {
        if (passes(record)) nearest = record; // it wasn't shown until now
    }
    GoTo(nearest, {-1, focusedColumn_});
}

void TZNGridView::FilterChanged() {
    records_->LeavePlaces();
    LeaveHidden();
    table_->LayoutChanged();
    Update(upRows);
}

// --- The record that people see ---

void TZNGridView::Enter() {
    if (!std::exchange(isReplaced_, false)) return;
    Redraw();
    if (Options.AlwaysShowEditor && table_->hasFocus()) ShowEditor();
}

// What somebody means who goes to a record to type in that cell: this value of this record.
std::vector<int> TZNGridView::MeantColumns(const TZNGridColumn* cell) const {
    std::vector<int> columns;
    for (const auto& column : columns_) {
        if (column->Naming || column.get() == cell) columns.push_back(column->Index());
    }
    return columns;
}

QVariantList TZNGridView::MeantValues() const {
    QVariantList values;
    for (const int column : MeantColumns(focusedColumn_)) {
        values += Value(FocusedRecord(), Columns(column));
    }
    return values;
}

void TZNGridView::BeginEdit() {
    if (!DataSet() || IsEditing()) return;
    if (isReplaced_) Abort();
    const QVariantList seen = MeantValues();
    DataSet()->Edit(); // reads the record anew
    if (DataSet()->State() != dsEdit || MeantValues() == seen) return;
    DataSet()->Cancel();
    for (const auto& column : columns_) column->Properties().BeforeEdit(); // of what is new, too
    TellChanged(this, RecordText(FocusedRecord()));
}

// --- The editor ---

bool TZNGridView::ShowEditor() {
    return editing_->Open();
}

bool TZNGridView::CloseEditor() {
    if (!editing_->Commit()) return false;
    editing_->Close();
    return true;
}

void TZNGridView::HoldTyping(bool hold) {
    hold ? table_->Hold.Begin() : table_->Hold.End();
}

bool TZNGridView::IsTypingHeld() const {
    return table_->Hold.IsHeld();
}

bool TZNGridView::IsTyped() const {
    return editing_->IsTyped();
}

void TZNGridView::CancelEditor() {
    editing_->Revert();
}

IGridEditor* TZNGridView::Editor() const {
    return editing_->Editor();
}

void TZNGridView::DeleteFocusedRecord() {
    const TGridRecord record = FocusedRecord();
    if (record == TGridRecord::None) return;
    if (DataSet()) {
        DataSet()->Delete();
        Enter();
    } else {
        DeleteRecord(record);
    }
}
