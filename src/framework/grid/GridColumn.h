// A column of a grid view: what it shows, how, and what people may do with it.
//
// Windows declare their columns as a table and find them by field or by name:
//     tvWorkGridDB->AddColumns({
//         {"IdNr", "Eingabereihenfolge", 60},
//         {"StartNr", "Startnr", 60, cvShown, IntegerCells(6)},
//         {"Num1", "", 60, cvHidden},
//     });
//     tvWorkGridDB->Column("IdNr").SetSortOrder(soAscending);
//
// Texts are native; the view translates them where they are shown.
#pragma once

#include "framework/grid/GridEditor.h"
#include "tables/dataset/FieldDef.h"

#include <memory>

class TField;
class TZNGridView;

// A record in the grid's own copy of the data. It stays the same while rows are sorted, grouped and
// filtered, and changes when the records are read again: nobody keeps it longer than a handler
// runs, except for records that the window has added itself.
enum class TGridRecord : int { None = -1 };

enum TGridSortOrder : quint8 { soNone, soAscending, soDescending };

enum TGridFooterKind : quint8 { gfNone, gfCount, gfSum };

enum TColumnVisibility : quint8 {
    cvShown,
    cvHidden,   // people can show it
    cvInternal, // only a value for the program: never offered
};

class TZNGridColumn;

// What the cells of a column hold and how they are edited; GridCells.h has the usual ones.
struct TGridCells {
    TGridCells(TFieldType type = ftUnknown, std::function<void(TZNGridColumn&)> set = {})
        : Type(type), SetProperties(std::move(set)) {}

    TFieldType Type; // of a column of its own; that of a field is known
    std::function<void(TZNGridColumn& column)> SetProperties; // none: those of the type
};

struct TGridColumnDef {
    QString Field;        // of the dataset; else a name for a column of its own
    QString Caption = {}; // empty: as the field is named
    int Width = 80;
    TColumnVisibility Visibility = cvShown;
    TGridCells Cells = {};
};

class TZNGridColumn {
public:
    TZNGridView& View() const { return view_; }
    // View name + field, as "tvWorkGridDBStartNr"; layouts are stored under it.
    const QString& Name() const { return name_; }
    const QString& FieldName() const { return field_; }
    TFieldType DataType() const { return type_; }
    // The dataset has this field. Other columns hold values of their own: those that the window
    // sets, or none and a display text. They can be edited all the same.
    bool IsBound() const { return bound_; }
    int Index() const; // among all columns, in the order they were made

    // --- Look; each change is shown at once ---

    QString Caption() const { return caption_; }
    void SetCaption(const QString& caption);
    QString TranslatedCaption() const;  // translated
    QString CaptionOrFieldName() const; // in the list where people choose columns
    bool Visible() const { return visible_; }
    void SetVisible(bool visible);
    int Width() const { return width_; }
    void SetWidth(int width);
    int MinWidth = 20;
    // The place among all columns of the view, hidden ones included, from 0.
    int Position() const;
    void SetPosition(int position);
    std::optional<Qt::Alignment> Alignment; // none: that of the properties
    Qt::Alignment HeaderAlignment = Qt::AlignLeft;
    bool HeaderBold = false;
    QColor HeaderColor;  // of the caption; invalid: as all texts
    void ApplyBestFit(); // as wide as its texts and caption

    // In banded views: the band, the line in it and the place in that line, from 0.
    int BandIndex() const { return band_; }
    int BandLine() const { return bandLine_; }
    void SetBandPosition(int band, int line);

    // --- Order ---

    // A newly sorted column decides where those that sorted before leave records equal; to sort by
    // it alone call TZNGridView::ClearSorting first.
    TGridSortOrder SortOrder() const { return sortOrder_; }
    void SetSortOrder(TGridSortOrder order);
    int SortIndex() const; // -1 when it doesn't sort
    // Grouped columns sort first, and each of their values has a row of its own.
    int GroupIndex() const; // -1 when it isn't grouped
    void SetGroupIndex(int index);
    // Look-up columns can sort by what they show instead of their numbers.
    bool SortByDisplayText() const { return sortByDisplayText_; }
    void SetSortByDisplayText(bool byText);

    // --- Editor ---

    // From the field's type unless others were set.
    TGridEditProperties& Properties() const { return *properties_; }
    template <class Properties>
    Properties& SetProperties() {
        auto properties = std::make_unique<Properties>();
        Properties& set = *properties;
        ReplaceProperties(std::move(properties));
        return set;
    }
    // Instead of these for single records, such as a button where there is something to choose.
    // They belong to the window. Null: the column's own.
    std::function<TGridEditProperties*(TGridRecord record)> OnGetProperties;

    // --- What people may do ---

    int Tag = 0;             // for the window
    bool Customizing = true; // offered in the list of columns
    bool Editing = true;
    bool Focusing = true;
    bool Sorting = true;
    bool Filtering = true;
    bool Moving = true;
    bool Sizing = true;

    // People know the record by it, as a runner by his name. Whoever begins to change another cell
    // then means that name, and is told when it isn't the same any more.
    bool IdentifiesRecord = false;

    // --- Values ---

    // Replaces the text of a cell; the given one is that of the properties. The record's other
    // values are there through the view. After a change of what it depends on call
    // TZNGridView::UpdateTexts.
    std::function<void(TGridRecord record, QString& text)> OnGetDisplayText;

    TGridFooterKind Footer() const { return footer_; }
    void SetFooter(TGridFooterKind kind);
    std::function<void(QString& text)> OnGetFooterText;

private:
    friend class TGridEditing;
    friend class TZNGridView;
    TZNGridColumn(TZNGridView& view, const TGridColumnDef& def);
    void ReplaceProperties(std::unique_ptr<TGridEditProperties> properties, bool chosen = true);
    TField* FindField() const;
    void Bind(const TField* field); // after the dataset was opened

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
    bool chosenProperties_ = false; // by the window
    bool bound_ = false;
};
