// A column of a grid view: what it shows, how, and what the user may do with it.
//
// Windows declare their columns as a table, and find them by field or by name:
//     tvWorkGridDB->AddColumns({
//         {"IdNr", "Eingabereihenfolge", 60},
//         {"StartNr", "Startnr", 60, cvShown, IntegerCells(6)},
//         {"Num1", "", 60, cvHidden},
//     });
//     tvWorkGridDB->Column("IdNr").SetSortOrder(soAscending);
//
// Captions are German. The view translates them for display.
#pragma once

#include "framework/grid/GridEditor.h"
#include "tables/dataset/FieldDef.h"

#include <memory>

class TField;
class TZNGridView;

// The number of a record in the grid's own copy of the data. In views with a dataset, it is only
// valid until the records are read again, so don't store it for later events.
enum class TGridRecord : int { None = -1 };

enum TGridSortOrder : quint8 { soNone, soAscending, soDescending };

enum TGridFooterKind : quint8 { gfNone, gfCount, gfSum };

enum TColumnVisibility : quint8 {
    cvShown,
    cvHidden,   // the user can show it
    cvInternal, // a value for the program; the user can't show the column
};

class TZNGridColumn;

// What the cells of a column hold and how they are edited; GridCells.h has the usual ones.
struct TGridCells {
    TGridCells(TFieldType type = ftUnknown, std::function<void(TZNGridColumn&)> setProperties = {})
        : Type(type), SetProperties(std::move(setProperties)) {}

    TFieldType Type; // only for columns without a field in the dataset
    std::function<void(TZNGridColumn& column)> SetProperties; // empty: the type decides
};

struct TGridColumnDef {
    QString Field;        // a field of the dataset, or else any name
    QString Caption = {}; // empty: the field's display label
    int Width = 80;
    TColumnVisibility Visibility = cvShown;
    TGridCells Cells = {};
};

class TZNGridColumn {
public:
    TZNGridView& View() const { return view_; }
    // The names of view and field, such as "tvWorkGridDBStartNr". Layouts are stored under this
    // name.
    const QString& Name() const { return name_; }
    const QString& FieldName() const { return field_; }
    TFieldType DataType() const { return type_; }
    // Returns whether the column shows a field of the dataset. If not, the window sets the column's
    // values, or only its display texts (OnGetDisplayText).
    bool IsBound() const { return bound_; }
    int Index() const; // among all columns, in the order they were made

    // --- Look; each change is shown at once ---

    QString Caption() const { return caption_; }
    void SetCaption(const QString& caption);
    QString TranslatedCaption() const;
    QString CaptionOrFieldName() const; // for the list in which the user chooses columns
    bool Visible() const { return visible_; }
    void SetVisible(bool visible);
    int Width() const { return width_; }
    void SetWidth(int width);
    int MinWidth = 20;
    // The place among all columns of the view, hidden ones included, from 0.
    int Position() const;
    void SetPosition(int position);
    std::optional<Qt::Alignment> Alignment; // not set: the alignment of the properties
    Qt::Alignment HeaderAlignment = Qt::AlignLeft;
    bool HeaderBold = false;
    QColor HeaderColor;  // colour of the caption; invalid: the default colour
    void ApplyBestFit(); // sets the width that caption and texts need

    // In banded views: the column's band, and its line within the band. Both count from 0.
    int BandIndex() const { return band_; }
    int BandLine() const { return bandLine_; }
    void SetBandPosition(int band, int line);

    // --- Order ---

    // SetSortOrder() adds this column as the last sort key. To sort by it alone, call
    // TZNGridView::ClearSorting() first.
    TGridSortOrder SortOrder() const { return sortOrder_; }
    void SetSortOrder(TGridSortOrder order);
    int SortIndex() const; // among the sorted columns; -1 if it isn't sorted
    // Records are sorted by grouped columns first. Each value gets a heading row.
    int GroupIndex() const; // -1 if it isn't grouped
    void SetGroupIndex(int index);
    // Sorts a look-up column by the texts that it shows, instead of by its keys.
    bool SortByDisplayText() const { return sortByDisplayText_; }
    void SetSortByDisplayText(bool byText);

    // --- Editor ---

    // The look and the editor of the cells. By default, they depend on the field's type.
    TGridEditProperties& Properties() const { return *properties_; }
    template <class Properties>
    Properties& SetProperties() {
        auto properties = std::make_unique<Properties>();
        Properties& newProperties = *properties;
        ReplaceProperties(std::move(properties));
        return newProperties;
    }
    // Returns the properties for the cell of a single record, or nullptr for those of the column.
    // The window owns the returned object.
    std::function<TGridEditProperties*(TGridRecord record)> OnGetProperties;

    // --- What people may do ---

    int Tag = 0;             // free for the window's use
    bool Customizing = true; // the user can show and hide the column
    bool Editing = true;
    bool Focusing = true;
    bool Sorting = true;
    bool Filtering = true;
    bool Moving = true;
    bool Sizing = true;

    // The user recognises a record by this column, such as a runner's name. If another PC has
    // changed its value, edits of the record are refused with a message.
    bool IdentifiesRecord = false;

    // --- Values ---

    // Can replace `text`, the formatted text of a cell. If the new text depends on anything but the
    // record, call TZNGridView::UpdateRowsAndTexts() when that changes.
    std::function<void(TGridRecord record, QString& text)> OnGetDisplayText;

    TGridFooterKind Footer() const { return footer_; }
    void SetFooter(TGridFooterKind kind);
    std::function<void(QString& text)> OnGetFooterText;

private:
    friend class TGridEditing;
    friend class TZNGridView;
    TZNGridColumn(TZNGridView& view, const TGridColumnDef& def);
    void ReplaceProperties(std::unique_ptr<TGridEditProperties> properties,
                           bool setByWindow = true);
    TField* FindField() const;
    void Bind(const TField* field); // called after the dataset was opened

    TZNGridView& view_;
    QString name_;
    QString field_;
    TFieldType type_;
    int size_ = 0;
    QString caption_;
    bool visible_;
    int width_;
    int band_ = 0;
    int bandLine_ = 0;
    TGridSortOrder sortOrder_ = soNone;
    bool sortByDisplayText_ = false;
    TGridFooterKind footer_ = gfNone;
    std::unique_ptr<TGridEditProperties> properties_;
    bool chosenProperties_ = false; // the window has set properties_
    bool bound_ = false;
};
