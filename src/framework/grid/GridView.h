// A table that the user sees and edits: the rows of a dataset, or rows that the window fills in.
//
//     tvWorkGridDB->SetDataSet(&WorkDB);
//
// What always holds:
// - The focused row shows the dataset's current record. The focus leaves a row only if the dataset
//   agrees. Otherwise row, text and selection stay as they are.
// - The view shows a copy of the records. Painting, sorting, grouping and filtering never move the
//   dataset.
// - Rows are numbered from 0, including group rows. A record has its own number (TGridRecord),
//   which stays the same when its row moves.
// - An edited row keeps its place, also in a filtered list, until the user asks for an order. So he
//   can type numbers into one row after the other.
// - The user can't change a record or a value that he hasn't seen. If another PC has deleted the
//   focused record, the next one gets the focus, but can't be edited until the user goes to it.
// - What the user types gets into the cell that he means, or into none (GridTypingHold.h).
//
// Functions that move the focus throw what the dataset throws. The focus then stays where it was.
#pragma once

#include "framework/controls/forms/GuardedWidget.h"
#include "framework/grid/GridColumn.h"
#include "tables/dataset/DataSource.h"

class TGridEditing;
class TGridRecords;
class TGridRows;
class TGridTable;
class TZNGrid;

struct TGridOptions {
    // What the user may do
    bool Editing = true;
    bool Inserting = false; // with the Insert key
    bool Appending = false; // with Down on the last row
    bool Deleting = false;  // with Ctrl+Delete
    bool ColumnMoving = true;
    bool ColumnSizing = true;
    bool ColumnSorting = true;
    bool ColumnFiltering = true; // the headers have a drop-down list of values
    bool MultiSelect = false;

    // Behaviour
    bool CellSelect = true;        // one cell has the focus, else the whole row
    bool AlwaysShowEditor = false; // false: a click, Enter, F2 or typing opens the editor
    bool FocusFirstCellOnNewRecord = true;
    bool IncSearch = false; // typing in cells that can't be edited searches for a row

    // Look
    bool Header = true;
    bool Indicator = true; // the column in front that marks the focused row
    bool GridLines = true;
    bool Footer = false;
    bool ColumnAutoWidth = false; // the columns always fill the view

    // For very many records. Reads only visible records, in the order of the dataset's index.
    // Columns can't sort, group or filter.
    bool GridMode = false;
};

// The part of the view at a position.
struct TGridHit {
    enum TPart { None, Cell, GroupRow, Indicator, Header, Footer, FilterBar, BelowRows };
    TPart Part = None;
    int Row = -1;
    TGridRecord Record = TGridRecord::None;
    TZNGridColumn* Column = nullptr;
};

// A cell to be drawn. Handlers change these values, or draw the cell themselves and set Done.
struct TGridCell {
    TGridRecord Record = TGridRecord::None; // none in headers, group rows and the filter bar
    TZNGridColumn* Column = nullptr;        // none in the filter bar and the indicator
    int Row = -1;
    QRect Rect;
    QString Text;
    QColor Background;
    QColor TextColor;
    QFont Font;
    Qt::Alignment Alignment;
    bool Focused = false;
    bool Selected = false; // the row is selected; Background is already set for it
    bool Done = false;
};
using TGridDrawEvent = TEvent<QPainter&, TGridCell&>;

class TZNGridView : public TGuarded<QWidget> {
public:
    // The grid owns the view.
    TZNGridView(TZNGrid* grid, const QString& name);
    ~TZNGridView() override;

    TZNGrid& Grid() const { return grid_; }
    QString Name() const { return objectName(); }
    // The rectangles of cells are relative to this widget. It is the parent of the panels that mark
    // cells with errors.
    QWidget* Site() { return this; }

    TGridOptions Options; // after a change while the view is visible, call ApplyOptions()
    void ApplyOptions();
    QString NoDataText; // untranslated; shown while there are no rows
    int IndicatorWidth() const { return indicatorWidth_; }
    void SetIndicatorWidth(int width);
    QString IndicatorCaption() const { return indicatorCaption_; }
    void SetIndicatorCaption(const QString& caption); // beside the headers; not translated
    int RowHeight() const;
    void SetLineHeight(int height); // 0: as high as the font needs
    void SetScrollBarSize(int size);

    // --- Columns ---

    TZNGridColumn& AddColumn(const TGridColumnDef& def);
    void AddColumns(const std::vector<TGridColumnDef>& defs);
    void RemoveColumn(TZNGridColumn& column);
    int ColumnCount() const { return static_cast<int>(columns_.size()); }
    TZNGridColumn& Columns(int index) const;
    TZNGridColumn& Column(const QString& fieldOrName) const; // throws if there is none
    TZNGridColumn* FindColumn(const QString& fieldOrName) const;
    std::vector<TZNGridColumn*> ColumnsByPosition() const { return positions_; }
    // Returns the visible columns from left to right, without those by which the rows are grouped.
    std::vector<TZNGridColumn*> VisibleColumns() const;
    void ApplyBestFit(); // of all columns

    // Columns with a common header. If they are arranged in several lines, each record takes as
    // many lines.
    struct TBand {
        QString Caption;
        int Width;
        bool Visible = true;
    };
    int AddBand(const QString& caption, int width);
    int BandCount() const { return static_cast<int>(bands_.size()); }
    const TBand& Band(int index) const { return bands_.at(index); }
    void SetBand(int index, const TBand& band);

    // --- Data ---

    TDataSet* DataSet() const { return source_.DataSet(); }
    void SetDataSet(TDataSet* dataSet);
    // The view does this itself when the dataset reports a change.
    void Reload();
    // Call this if display texts have changed, but no records.
    void UpdateRowsAndTexts();

    // Adds a record to a view without a dataset. `values` are in column order.
    TGridRecord AddRecord(const QVariantList& values = {});
    void SetValue(TGridRecord record, const TZNGridColumn& column, const QVariant& value);
    void DeleteRecord(TGridRecord record);
    void ClearRecords();

    int RecordCount() const; // including those that the filter hides
    QVariant Value(TGridRecord record, const TZNGridColumn& column) const;
    QVariant Value(TGridRecord record, const QString& fieldOrName) const;
    QString DisplayText(TGridRecord record, const TZNGridColumn& column) const;
    TGridEditProperties& PropertiesOf(TGridRecord record, const TZNGridColumn& column) const;
    // Returns the texts of the first columns, which name the record in messages.
    QString ShortRecordText(TGridRecord record) const;
    // Returns the first record with this value, or TGridRecord::None.
    TGridRecord FindRecord(const QString& fieldOrName, const QVariant& value) const;

    // Until EndUpdate(), the view doesn't read, sort or draw records, and the focused record stays.
    // TGridUpdate calls both functions.
    void BeginUpdate();
    void EndUpdate();

    // --- Rows ---

    int RowCount() const;
    TGridRecord RecordAt(int row) const; // TGridRecord::None for a group row
    int RowOf(TGridRecord record) const; // -1 if the filter or a closed group hides it
    bool IsGroupRow(int row) const;
    QString GroupText(int row) const;
    bool IsExpanded(int row) const;
    void SetExpanded(int row, bool expanded);

    int TopRow() const;
    void SetTopRow(int row);
    int FittingRowCount() const;
    int HorizontalScrollPos() const;
    void ScrollToRow(int row);
    // In the coordinates of Site(). Empty if the cell isn't visible.
    QRect CellRect(TGridRecord record, const TZNGridColumn& column) const;
    QRect RowRect(int row) const;
    TGridHit HitTest(QPoint place) const;

    // --- Focus ---

    int FocusedRow() const;            // -1 when there is none
    TGridRecord FocusedRecord() const; // TGridRecord::None also for a group row
    void FocusRow(int row);
    void FocusRecord(TGridRecord record);
    // Removes the focus until the user goes to a record. Only for views without a dataset.
    void FocusNone();
    // Focuses a cell as a click does. If the cell can't have the focus, only the row changes.
    void FocusCell(int row, TZNGridColumn* column);
    bool IsMovingFocus() const { return target_.has_value(); } // to another row
    TZNGridColumn* FocusedColumn() const { return focusedColumn_; }
    void FocusColumn(TZNGridColumn* column); // nullptr: no column
    // Returns whether the focused record isn't what the user last saw: another record has taken its
    // place, or it has new values. He can't edit it until he goes to it again.
    bool IsFocusedRecordUnseen() const { return isFocusedRecordReplaced_; }
    // Lets the user edit the focused record, even if it isn't the one that he last saw. Call this
    // when a command of the user moves the keyboard focus to the view.
    void MarkFocusedRecordAsSeen();
    // Puts the focused record into edit state. If another PC has changed the shown values, shows
    // the new ones and a message, and throws EAbort.
    void BeginEditOrAbort();
    // Includes unsaved edits.
    QVariant FocusedValue(const QString& fieldOrName) const;

    // Returns false if the focused cell can't be edited.
    bool ShowEditor();
    // Returns false if the typed value is invalid.
    bool CommitAndCloseEditor();
    void DiscardEditorInput();
    IGridEditor* Editor() const;
    void DeleteFocusedRecord(); // does nothing on a group row
    // If `blocked` is true, typing only causes beeps until the user chooses a cell
    // (GridTypingHold.h).
    void SetTypingBlocked(bool blocked = true);
    bool IsTypingBlocked() const;
    bool HasUncommittedInput() const; // typed text that isn't in the record yet
    // The view with the master record, if this view shows its details. If typing is blocked in the
    // master view, it is blocked here too.
    TZNGridView* MasterView = nullptr;

    // --- Selection; without MultiSelect it is the focused row ---

    std::vector<TGridRecord> SelectedRecords() const; // in the order of the rows
    int SelectedCount() const;
    bool IsSelected(TGridRecord record) const;
    void SetSelected(TGridRecord record, bool selected);
    void SelectAll();
    void ClearSelection();

    // --- Order ---

    std::vector<TZNGridColumn*> SortingColumns() const; // without grouped columns
    std::vector<TZNGridColumn*> GroupingColumns() const { return grouped_; }
    void ClearSorting();
    void ClearGrouping();
    // Sorts and filters the rows again, as F5 does. Before this call, changed rows stay where they
    // are, and new ones come last.
    void ReapplyOrder();

    // Focuses the first row whose text in the column begins with `text` in any letter case, or the
    // next one if fromStart is false. Returns false if there is none.
    bool FocusRowByText(const TZNGridColumn& column, const QString& text, bool fromStart);

    // --- Filter ---

    // Shows only records with one of these texts in the column. An empty list removes the filter.
    void CommitAndSetColumnFilter(const TZNGridColumn& column, const QStringList& texts);
    QStringList ColumnFilter(const TZNGridColumn& column) const;
    void CommitAndClearFilter();   // of all columns
    QString FilterBarText() const; // "Kategorie = H21, D21; Verein = Altdorf"
    // An additional filter. Call UpdateRowsAndTexts() after its results have changed.
    std::function<bool(TGridRecord record)> OnFilterRecord;
    // Selects only this entry in the open drop-down list of a header. Returns false if there is no
    // such list or entry.
    bool SelectOnlyInOpenFilter(const QString& text);

    // --- A line between rows where something dragged would go ---

    void ShowInsertMarker(int row); // above this row; RowCount(): below the last one
    void HideInsertMarker();

    // --- Events ---

    // Called before the user's first change of a cell, while the record isn't in edit state yet.
    TEvent<TZNGridColumn&, bool& /*allow*/> OnEditing;
    TEvent<TZNGridColumn&> OnEditValueChanged; // by the user
    TEvent<TGridRecord, TZNGridColumn&, bool& /*allow*/> OnCanFocusCell;
    TEvent<> OnFocusedRecordChanged; // the focus has moved to another record or to none
    TEvent<> OnFocusedColumnChanged;
    TEvent<> OnSelectionChanged;
    TEvent<> OnScroll; // cells have moved, also because columns were resized
    TEvent<> OnSortingChanged;
    TEvent<bool /*found*/> OnSearched; // after a search by typing (IncSearch)

    TEvent<> OnColumnsChanged; // the user has moved or resized columns

    // Called before an open editor or the grid gets the key. If `handled` becomes true, they don't
    // get it.
    TEvent<QKeyEvent*, bool& /*handled*/> OnKeyDown;
    TEvent<QKeyEvent*, bool& /*handled*/> OnKeyUp;
    // Called for press, move, release and double click, before the view handles them.
    TEvent<QMouseEvent*, const TGridHit&, bool& /*handled*/> OnMouse;
    TEvent<> OnMouseLeave;
    TEvent<const TGridHit&> OnCellClick;
    TEvent<const TGridHit&> OnCellDblClick;
    // Called after a click on a header. The view sorts by the column unless `handled` becomes true.
    TEvent<TZNGridColumn&, Qt::KeyboardModifiers, bool& /*handled*/> OnHeaderClick;
    TEvent<TZNGridColumn&> OnFilterPopup;

    TGridDrawEvent OnDrawCell;
    TGridDrawEvent OnDrawGroupRow;
    TGridDrawEvent OnDrawFilterBar;
    TGridDrawEvent OnDrawIndicator;

protected:
    // Returns the modifiers with which a click or key selects rows. Selection grids add Ctrl.
    virtual Qt::KeyboardModifiers SelectionModifiers(Qt::KeyboardModifiers pressed) const {
        return pressed;
    }
    virtual bool SelectsAt(const TGridHit& hit) const { return true; }

private:
    friend class TGridEditing;
    friend class TGridRows;
    friend class TGridTable;
    friend class TZNGridColumn;

    // How much of the view is out of date, from less to more.
    enum TUpdate { upNone, upActive, upRows, upRecords };
    // What gets the focus after the dataset has moved to a record.
    struct TTarget {
        int Group; // the level of a group row, else -1
        TZNGridColumn* Column;
    };

    // The dataset
    void Update(TUpdate update);
    void ReadRecords();
    int FindOrReadActiveRecord();
    bool IsEditingRecord() const;

    // The focus
    void MoveFocusTo(int record, const TTarget& target);
    bool DetectReplacedRecord(const QByteArray& formerRecordId, TUpdate update);
    std::vector<int> ColumnsToCompareWithStored(const TZNGridColumn* cell) const;
    QVariantList ValuesToCompareWithStored() const;
    void FocusChanged();
    QByteArray FocusedRecordId() const;
    bool CanFocus(int record, const TZNGridColumn* column) const;
    TZNGridColumn* FirstFocusableColumn(int record) const;
    void CommitCellOrAbort();   // writes the typed value into the record; throws if it is invalid
    void CommitRecordOrAbort(); // also saves the record
    void MoveFocusFromHiddenRow();

    // Rows and columns
    int RecordCountWithDeleted() const; // the highest record number + 1
    bool Exists(TGridRecord record) const;
    bool PassesFilter(TGridRecord record) const;
    void SortAndFilterRows();
    bool AffectsShownRows(const TZNGridColumn& column) const;
    void ColumnsChanged();
    void OrderChanged();
    void FilterChanged();
    void EnsureFocusableColumn();
    void Redraw();
    QRect MapToView(const QRect& rect) const;

    TZNGrid& grid_;
    TDataSource source_;
    std::vector<std::unique_ptr<TZNGridColumn>> columns_;
    std::vector<TZNGridColumn*> positions_;
    std::vector<TZNGridColumn*> sorted_;
    std::vector<TZNGridColumn*> grouped_;
    std::vector<TBand> bands_;
    QHash<const TZNGridColumn*, QStringList> filters_;

    std::unique_ptr<TGridRecords> records_;
    std::unique_ptr<TGridRows> rows_;
    int focusedRecord_ = -1; // on a group row: the first record of the group
    int focusedGroup_ = -1;  // level of the focused group row, or -1
    TZNGridColumn* focusedColumn_ = nullptr;
    QByteArray focusedRecordId_; // still valid after the records are read again
    QByteArray closedRecordId_;  // the focused record when the dataset was closed
    bool isFocusedRecordReplaced_ = false;
    int pinnedRecord_ = -1; // shown only because it has the focus, against the filter
    std::optional<TTarget> target_;

    int indicatorWidth_ = 12;
    QString indicatorCaption_;
    int updateDepth_ = 0; // number of BeginUpdate() calls without their EndUpdate()
    TUpdate missedUpdate_ = upNone;
    bool isOrderOutdated_ = false; // the edited record may belong into another row

    TGridTable* table_;
    std::unique_ptr<TGridEditing> editing_;
};

class TGridUpdate {
public:
    explicit TGridUpdate(TZNGridView& view) : view_(&view) { view.BeginUpdate(); }
    ~TGridUpdate();
    TGridUpdate(const TGridUpdate&) = delete;
    TGridUpdate& operator=(const TGridUpdate&) = delete;

private:
    QPointer<TZNGridView> view_;
};
