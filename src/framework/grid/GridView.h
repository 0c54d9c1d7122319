// One table as people see and edit it: the rows of a dataset, or rows that the window fills in.
//
//     tvWorkGridDB->SetDataSet(&WorkDB);
//
// What always holds:
// - The focused row and the dataset's active record are the same. A row is only left when the
//   dataset agrees: it posts or refuses, and then row, text and selection stay as they are.
// - The view shows a copy of the records and follows the dataset's events. Painting, sorting,
//   grouping and filtering never move the dataset.
// - Rows are the places from top to bottom, group rows included, counted from 0. Records are what
//   the rows show; they keep their number while rows change places.
//
// - A row that people type in keeps its place, also in its group and in a filtered list, until they
//   ask for an order. Whoever types numbers one below the other means the rows as they stand there.
//
// - Nobody changes a record or a value that he hasn't seen. When another user has deleted the
//   focused record, the one that follows gets the focus, but none of its cells opens until people
//   go to it.
//
// - What people type reaches the cell that they mean, or none (GridTypingHold.h).
//
// Whatever moves the focus by code raises what the dataset raises; the focus has stayed then.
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
    // What people may do
    bool Editing = true;
    bool Inserting = false; // with the Insert key
    bool Appending = false; // with Down on the last row
    bool Deleting = false;  // with Ctrl+Delete
    bool ColumnMoving = true;
    bool ColumnSizing = true;
    bool ColumnSorting = true;
    bool ColumnFiltering = true; // the headers have a drop-down list of values
    bool MultiSelect = false;

    // How it behaves
    bool CellSelect = true; // one cell has the focus, else the whole row
    bool AlwaysShowEditor =
        false; // in the focused cell; else a click, Enter, F2 or typing opens it
    bool FocusFirstCellOnNewRecord = true;
    bool IncSearch = false; // typing without an editor goes to the row that begins so

    // How it looks
    bool Header = true;
    bool Indicator = true; // the column in front that marks the focused row
    bool GridLines = true;
    bool Footer = false;
    bool ColumnAutoWidth = false; // the columns always fill the view

    // For very many records: values are only read of those that are seen. The dataset's index gives
    // the order; columns don't sort, group or filter then.
    bool GridMode = false;
};

// A part of the view at some place.
struct TGridHit {
    enum TPart { None, Cell, GroupRow, Indicator, Header, Footer, FilterBar, BelowRows };
    TPart Part = None;
    int Row = -1;
    TGridRecord Record = TGridRecord::None;
    TZNGridColumn* Column = nullptr;
};

// What is drawn: handlers change the values, or draw all themselves and set Done.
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
    bool Selected = false; // the row is; the ground has its colour already
    bool Done = false;
};
using TGridDrawEvent = TEvent<QPainter&, TGridCell&>;

class TZNGridView : public TGuarded<QWidget> {
public:
    // Belongs to the grid, which shows it in one of its levels.
    TZNGridView(TZNGrid* grid, const QString& name);
    ~TZNGridView() override;

    TZNGrid& Grid() const { return grid_; }
    QString Name() const { return objectName(); }
    // What rectangles refer to; marks of cells are its children.
    QWidget* Site() { return this; }

    TGridOptions Options; // set before the view is shown; afterwards call OptionsChanged
    void OptionsChanged();
    QString NoDataText; // native; shown while there are no rows
    int IndicatorWidth() const { return indicatorWidth_; }
    void SetIndicatorWidth(int width);
    QString IndicatorCaption() const { return indicatorCaption_; }
    void SetIndicatorCaption(const QString& caption); // beside the headers; not translated
    int RowHeight() const;
    void SetRowHeight(int height); // 0: as the font needs
    void SetScrollBarSize(int size);

    // --- Columns ---

    TZNGridColumn& AddColumn(const TGridColumnDef& def);
    void AddColumns(const std::vector<TGridColumnDef>& defs);
    void DeleteColumn(TZNGridColumn& column);
    int ColumnCount() const { return static_cast<int>(columns_.size()); }
    TZNGridColumn& Columns(int index) const;
    TZNGridColumn& Column(const QString& fieldOrName) const; // unknown: raises
    TZNGridColumn* FindColumn(const QString& fieldOrName) const;
    std::vector<TZNGridColumn*> ColumnsByPosition() const { return positions_; }
    std::vector<TZNGridColumn*> VisibleColumns() const; // as they are shown; no grouped ones
    void ApplyBestFit();                                // of all columns

    // With bands the view is a banded one: each record has as many lines as the highest band.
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
    // Reads all records again. The view does so by itself when the dataset says that they changed.
    void Reload();
    // Display texts follow from something else now: rows are ordered and drawn anew, none is read.
    void UpdateTexts();

    // Records of a view without a dataset. The values stand in the order of the columns.
    TGridRecord AddRecord(const QVariantList& values = {});
    void SetValue(TGridRecord record, const TZNGridColumn& column, const QVariant& value);
    void DeleteRecord(TGridRecord record);
    void ClearRecords();

    int RecordCount() const; // that the filter shows or hides
    QVariant Value(TGridRecord record, const TZNGridColumn& column) const;
    QVariant Value(TGridRecord record, const QString& fieldOrName) const;
    QString DisplayText(TGridRecord record, const TZNGridColumn& column) const;
    TGridEditProperties& PropertiesOf(TGridRecord record, const TZNGridColumn& column) const;
    // As people call the record: what its first columns show.
    QString RecordText(TGridRecord record) const;
    // The first record with that value.
    TGridRecord FindRecord(const QString& fieldOrName, const QVariant& value) const;

    // Between the two nothing is read, ordered or drawn; the focused record stays. TGridUpdate
    // calls both.
    void BeginUpdate();
    void EndUpdate();

    // --- Rows ---

    int RowCount() const;
    TGridRecord RecordAt(int row) const; // of a group row: none
    int RowOf(TGridRecord record) const; // -1 while it is filtered away or in a closed group
    bool IsGroupRow(int row) const;
    QString GroupText(int row) const;
    bool IsExpanded(int row) const;
    void SetExpanded(int row, bool expanded);

    int TopRow() const;
    void SetTopRow(int row);
    int VisibleRowCount() const; // that fit into the view
    int LeftPos() const;
    void ScrollToRow(int row);
    // In the coordinates of Site. Empty while the cell can't be seen.
    QRect CellRect(TGridRecord record, const TZNGridColumn& column) const;
    QRect RowRect(int row) const;
    TGridHit HitTest(QPoint place) const;

    // --- Focus ---

    int FocusedRow() const;            // -1 when there is none
    TGridRecord FocusedRecord() const; // none also on a group row
    void FocusRow(int row);
    void FocusRecord(TGridRecord record);
    void FocusNone(); // until people go to a record, or others come; only without a dataset
    // What mouse and keys do. A cell that can't have the focus leaves it to the column it is in.
    void FocusCell(int row, TZNGridColumn* column);
    TZNGridColumn* FocusedColumn() const { return focusedColumn_; }
    void FocusColumn(TZNGridColumn* column); // null: none has it
    // The focused record isn't what people have gone to: it has taken the place of a deleted one,
    // or another PC has changed it since it was shown. They choose again.
    bool IsFocusedRecordReplaced() const { return isFocusedRecordReplaced_; }
    // Somebody has, as with mouse and keys. For code that hands the keyboard to the view when a
    // person wants it.
    void AcknowledgeFocusedRecord();
    // Puts the focused record into edit state. When it no longer is what people see, they are told,
    // see what it holds now, and it aborts.
    void BeginEdit();
    // The value of the focused record, with what is being edited.
    QVariant FocusedValue(const QString& fieldOrName) const;

    // Opens the editor of the focused cell; false when it can't be edited.
    bool ShowEditor();
    // Takes over what was typed and closes the editor; false when it is wrong, and it stays open.
    bool CloseEditor();
    void DiscardEditorInput(); // gives up what was typed
    IGridEditor* Editor() const;
    void DeleteFocusedRecord(); // nothing on a group row
    // Typing only beeps until people say which cell they mean; false: it goes on.
    void HoldTyping(bool hold = true);
    bool IsTypingHeld() const;
    bool HasUncommittedInput() const;  // in the editor, and not yet in the record
    TZNGridView* MasterView = nullptr; // these rows belong to its focused one, and are held with it

    // --- Selection; without MultiSelect it is the focused row ---

    std::vector<TGridRecord> SelectedRecords() const; // in the order of the rows
    int SelectedCount() const;
    bool IsSelected(TGridRecord record) const;
    void SetSelected(TGridRecord record, bool selected);
    void SelectAll();
    void ClearSelection();

    // --- Order ---

    std::vector<TZNGridColumn*> SortedColumns() const; // without the grouped ones
    std::vector<TZNGridColumn*> GroupedColumns() const { return grouped_; }
    void ClearSorting();
    void ClearGrouping();
    // Rows stay where they are, whatever people or other PCs change, and new ones come last. This
    // puts all of them in order: for F5. Headings and filters do it by themselves.
    void ReapplyOrder();

    // Goes to the first row whose text in the column begins so, whatever the case: of all, or of
    // those behind the focused one. False when there is none.
    bool LocateText(const TZNGridColumn& column, const QString& text, bool fromStart);

    // --- Filter ---

    // Shows records with one of these texts in the column; an empty list shows all.
    void SetColumnFilter(const TZNGridColumn& column, const QStringList& texts);
    QStringList ColumnFilter(const TZNGridColumn& column) const;
    void ClearFilter();         // of all columns
    QString FilterText() const; // "Kategorie = H21, D21; Verein = Altdorf"
    // Decides besides; call UpdateTexts when it decides otherwise.
    std::function<bool(TGridRecord record)> OnFilterRecord;
    // In the open drop-down list of a header: chooses the entry with that text alone. False when
    // there is no list, or no such entry in it.
    bool SelectFilterEntry(const QString& text);

    // --- A line between rows where something dragged would go ---

    void ShowMarker(int row); // above that row; RowCount: below the last one
    void HideMarker();

    // --- Events ---

    // Before the user's first change of a cell; the record isn't in edit state yet.
    TEvent<TZNGridColumn&, bool& /*allow*/> OnEditing;
    TEvent<TZNGridColumn&> OnEditValueChanged; // the user has changed the value in the editor
    TEvent<TGridRecord, TZNGridColumn&, bool& /*allow*/> OnCanFocusCell;
    TEvent<> OnFocusedRecordChanged; // another record, also none
    TEvent<> OnFocusedColumnChanged;
    TEvent<> OnSelectionChanged;
    TEvent<> OnScroll; // cells are at another place, also because columns were sized
    TEvent<> OnSortingChanged;
    TEvent<bool /*found*/> OnSearched; // by typing, see IncSearch

    TEvent<> OnColumnsChanged; // the user has moved or sized some

    // Also while an editor is open, before it sees the key. With true nobody else sees it.
    TEvent<QKeyEvent*, bool& /*handled*/> OnKeyDown;
    TEvent<QKeyEvent*, bool& /*handled*/> OnKeyUp;
    // Press, move and release, and double clicks, before the view acts on them.
    TEvent<QMouseEvent*, const TGridHit&, bool& /*handled*/> OnMouse;
    TEvent<> OnMouseLeave;
    TEvent<const TGridHit&> OnCellClick;
    TEvent<const TGridHit&> OnCellDblClick;
    // The button of a header is released where it was pressed; the view sorts unless it is handled.
    TEvent<TZNGridColumn&, Qt::KeyboardModifiers, bool& /*handled*/> OnHeaderClick;
    // The drop-down list of a header is open; see SelectFilterEntry.
    TEvent<TZNGridColumn&> OnFilterPopup;

    TGridDrawEvent OnDrawCell;
    TGridDrawEvent OnDrawGroupRow;
    TGridDrawEvent OnDrawFilterBar;
    TGridDrawEvent OnDrawIndicator;

protected:
    // How a click or key selects; selection grids add Ctrl.
    virtual Qt::KeyboardModifiers SelectionModifiers(Qt::KeyboardModifiers pressed) const {
        return pressed;
    }
    // A click there changes the selection.
    virtual bool SelectsAt(const TGridHit& hit) const { return true; }

private:
    friend class TGridEditing;
    friend class TGridRows;
    friend class TGridTable;
    friend class TZNGridColumn;

    // How much of the view is out of date, from less to more.
    enum TUpdate { upNone, upActive, upRows, upRecords };
    // Where the focus goes when the dataset has gone to the record.
    struct TTarget {
        int Group; // the level of a group row, else -1
        TZNGridColumn* Column;
    };

    // The dataset
    void Update(TUpdate update);
    void ReadRecords();
    int ActiveRecord();
    bool IsEditing() const;

    // The focus
    void MoveFocusTo(int record, const TTarget& target);
    bool IsFocusLost(const QByteArray& mark, TUpdate update);
    std::vector<int> ColumnsToVerify(const TZNGridColumn* cell) const;
    QVariantList ValuesToVerify() const;
    void FocusChanged();
    QByteArray FocusedRecordId() const;
    bool CanFocus(int record, const TZNGridColumn* column) const;
    TZNGridColumn* FirstFocusableColumn(int record) const;
    void CommitCell();   // takes over what was typed; raises when it is wrong
    void CommitRecord(); // posts or cancels besides
    void FocusNearestVisible();

    // Rows and columns
    int RecordNumberEnd() const; // the highest and one
    bool Exists(TGridRecord record) const;
    bool PassesFilter(TGridRecord record) const;
    void Arrange();
    bool AffectsRowOrder(const TZNGridColumn& column) const;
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
    int focusedRecord_ = -1; // on a group row the first record in it
    int focusedGroup_ = -1;  // the level of that row
    TZNGridColumn* focusedColumn_ = nullptr;
    QByteArray
        focusedRecordId_; // tells whether it is still the same record after all were read again
    QByteArray closedRecordId_; // the same of the record that had the focus when the dataset closed
    bool isFocusedRecordReplaced_ = false;
    int pinnedRecord_ = -1; // the record that is only shown because it has the focus
    std::optional<TTarget> target_;

    int indicatorWidth_ = 12;
    QString indicatorCaption_;
    int updateDepth_ = 0; // suspended so many times
    TUpdate missedUpdate_ = upNone;
    bool isOrderOutdated_ = false; // the record being edited may have to go elsewhere

    TGridTable* table_;
    std::unique_ptr<TGridEditing> editing_;
};

// Suspends updates for a scope.
class TGridUpdate {
public:
    explicit TGridUpdate(TZNGridView& view) : view_(&view) { view.BeginUpdate(); }
    ~TGridUpdate();
    TGridUpdate(const TGridUpdate&) = delete;
    TGridUpdate& operator=(const TGridUpdate&) = delete;

private:
    QPointer<TZNGridView> view_;
};
