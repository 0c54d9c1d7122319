// The interfaces of cells: TGridEditProperties shows the values of a column, and IGridEditor edits
// them.
//
//     auto& zeit = tvLaeufer->Column("Start").SetProperties<TZNDXWKZeitEditProperties>();
//     zeit.SetWKZeitFormat(MMMSS);
//
// A properties object belongs to one column and outlives its editors. Values are passed as the
// record stores them; QVariant() is Null.
#pragma once

#include "framework/controls/ZNControlsBase.h"
#include "framework/controls/forms/Event.h"

#include <QKeyEvent>
#include <QVariant>

#include <optional>

// The open editor of a cell, implemented by a widget without a frame. The grid places, shows and
// deletes it.
//
// The window's OnKeyDown gets each key first. Keys that move between cells then go to the grid,
// unless WantsKey() returns true. All others go to the editor.
class IGridEditor {
public:
    virtual ~IGridEditor() = default;

    virtual QWidget* Widget() = 0;

    // Shows the value and discards typed text. Must not call OnEditing or OnEdited.
    virtual void SetEditValue(const QVariant& value) = 0;
    // Returns the value for the record, after Validate() has returned true.
    virtual QVariant EditValue() const = 0;
    // Checks the typed text. If it is invalid, shows why, keeps text, selection and focus, and
    // returns false.
    virtual bool Validate() = 0;

    virtual void SelectAll() {}
    // Returns whether the editor, not the grid, handles a key, e.g. to move the caret.
    virtual bool WantsKey(const QKeyEvent& key) const { return false; }

    // The editor calls this before the user's first change of the shown value, and the grid puts
    // the record into edit state. If it returns false, the value must not change.
    std::function<bool()> OnEditing;
    // Called by the editor after each change by the user. `final` means that the input is complete,
    // as after a choice from a list. Columns with ImmediatePost then write it into the record.
    TEvent<bool /*final*/> OnEdited;
};

// The state of a cell for TGridEditProperties::DrawCell().
struct TGridCellState {
    QColor TextColor;
    bool Enabled = true; // the user may change the value here
    bool Hot = false;    // the mouse is on the cell
    bool Focused = false;
};

class TGridEditProperties {
public:
    virtual ~TGridEditProperties() = default;

    QString Hint; // tooltip of the cells; empty: the whole text if it is cut off

    // Returns the text that the cell shows, also for searches and exports, and for sorting if the
    // column has SortByDisplayText() set.
    virtual QString DisplayText(const QVariant& value) const;
    // The alignment, unless the column sets another.
    virtual Qt::Alignment Alignment() const { return Qt::AlignLeft; }

    // Draws cells that are more than a text, such as check boxes, on the background. If this
    // returns false, the grid draws the text.
    virtual bool DrawCell(QPainter& canvas, const QRect& cell, const QVariant& value,
                          const TGridCellState& state) const {
        return false;
    }
    virtual QRect TextRect(const QRect& cell) const { return cell; }
    // Returns the width that the cell needs in addition to its text.
    virtual int ExtraWidth() const { return 0; }

    // Creates an editor whose widget is a child of `parent`. Returns nullptr if the cells can't be
    // typed in.
    virtual IGridEditor* CreateEditor(QWidget* parent) { return nullptr; }

    // Called before the user changes a cell. Refreshes the list of choices.
    virtual void BeforeEdit() {}

    // Handles a click at `place`, or the space bar if `place` is nullptr, on a cell without an
    // editor. Returns the cell's new value, or std::nullopt if the value stays.
    virtual std::optional<QVariant> HandleClickOrSpace(const QVariant& value, const QRect& cell,
                                                       const QPoint* place) const {
        return {};
    }

    // Makes the grid update the texts and redraw the cells.
    TEvent<> OnChange;

    // Writes a value chosen from a list into the record at once, not when the user leaves the cell.
    bool ImmediatePost = false;

protected:
    template <class T>
    void Change(T& property, const T& value) {
        if (property == value) return;
        property = value;
        OnChange();
    }
};
