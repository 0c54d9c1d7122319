// How the cells of a column show their values, and what edits them.
//
//     auto& zeit = tvLaeufer->Column("Start").SetProperties<TZNDXWKZeitEditProperties>();
//     zeit.SetWKZeitFormat(MMMSS);
//
// Properties belong to one column and outlive its editors. The kinds stand in GridEditors.h,
// ZNDXIntegerEdit.h and ZNDXWKZeitEdit.h. The values are those of the record; Null is QVariant().
#pragma once

#include "framework/controls/ZNControlsBase.h"
#include "framework/controls/forms/Event.h"

#include <QKeyEvent>
#include <QVariant>

// The editor that lies open in a cell; its widget implements it. There is one at a time, and the
// grid makes, places, shows and deletes it. It has no frame of its own.
//
// Keys reach the window's OnKeyDown first, then those that move between cells are the grid's unless
// the editor wants them; the editor sees the rest.
class IGridEditor {
public:
    virtual ~IGridEditor() = default;

    virtual QWidget* Widget() = 0;

    // Shows the value; nothing is typed any more. It doesn't call OnEditing or OnEdited.
    virtual void SetEditValue(const QVariant& value) = 0;
    // What the record gets. Only asked after Validate has agreed.
    virtual QVariant EditValue() const = 0;
    // Reads what was typed. When it is wrong the editor says so itself (text, selection and focus
    // stay), and the grid goes nowhere.
    virtual bool Validate() = 0;

    // All of the text is marked, or the caret stands at its end.
    virtual void SelectAll() {}
    // Of the keys that move between cells (arrows, Home, End, Page Up and Down): this one does
    // something in the editor now, such as moving the caret or choosing in an open list.
    virtual bool WantsKey(const QKeyEvent& key) const { return false; }

    // The editor asks before the user's first change of the value shown, however it is made. The
    // grid puts the record into edit state; with false the change must not happen.
    std::function<bool()> OnEditing;
    // After each change by the user. Final: nothing is left to be typed, as after a choice from a
    // list; columns with ImmediatePost write such a value into the record at once.
    TEvent<bool /*final*/> OnEdited;
};

// What the grid tells of a cell that properties draw themselves.
struct TGridCellState {
    QColor TextColor;
    bool Enabled = true; // the user may change the value here
    bool Hot = false;    // the mouse is on the cell
    bool Focused = false;
};

class TGridEditProperties {
public:
    virtual ~TGridEditProperties() = default;

    QString Hint; // below the mouse; else the text, where the cell is too narrow for it

    // What the cell reads. It is also what is searched, exported and, where the column says so,
    // sorted by.
    virtual QString DisplayText(const QVariant& value) const;
    virtual Qt::Alignment Alignment() const { return Qt::AlignLeft; } // unless the column has one

    // Cells that are more than a text, such as check boxes and buttons; the ground is drawn. False:
    // the grid draws the text.
    virtual bool DrawCell(QPainter& canvas, const QRect& cell, const QVariant& value,
                          const TGridCellState& state) const {
        return false;
    }
    // Where in the cell the grid draws the text, beside what DrawCell has drawn.
    virtual QRect TextRect(const QRect& cell) const { return cell; }
    // The room that the content needs beside its text, for the best width.
    virtual int ExtraWidth() const { return 0; }

    // A new editor, whose widget is a child of the parent. Null: nothing is typed here.
    virtual IGridEditor* CreateEditor(QWidget* parent) { return nullptr; }

    // Somebody begins to change a cell; what he can choose has to be what there is now.
    virtual void BeforeEdit() {}

    // For kinds without an editor: a click on the cell at that place, or the space bar (no place),
    // gives the value another one. False: nothing happens.
    virtual bool HandleClick(QVariant& value, const QRect& cell, const QPoint* place) const {
        return false;
    }

    // The grid listens here: cells are to be drawn anew.
    TEvent<> OnChange;

    // A value chosen or toggled goes into the record at once, not when the cell is left.
    bool ImmediatePost = false;

protected:
    // For setters of what changes the look of the cells.
    template <class T>
    void Change(T& property, const T& value) {
        if (property == value) return;
        property = value;
        OnChange();
    }
};
