// The editor that lies open in the focused cell, and the way of what is typed into the record.
//
// The record is put into edit state before the first change. What was typed goes into the record
// when the cell is left and whenever the dataset asks for it, as every post does.
#pragma once

#include "framework/grid/GridView.h"

class TGridEditing {
public:
    explicit TGridEditing(TZNGridView& view) : view_(view) {}
    ~TGridEditing();

    IGridEditor* Editor() const { return editor_; }
    bool HasUncommittedInput() const { return typed_; } // and not yet in the record

    // Opens the editor of the focused cell, or goes on with the open one.
    bool Open();
    void MoveEditorToCell(); // after the cell has moved
    // Shows what the record has now, unless the user is typing. A new or a just stored value is
    // selected, so that the next key replaces it.
    void ShowValue();
    void UpdateText(); // the same value may read otherwise now, as a look-up's entry does

    // Writes what was typed into the record. False when it is wrong; the editor has told so.
    bool Commit();
    void Close();  // gives up what was typed since
    void DiscardInput(); // shows the record's value again

    // A click or the space bar on a cell without an editor, such as a check box.
    bool HandleClick(const QPoint* place);
    bool IsEditable() const; // the focused cell, as long as its record is the one people see

private:
    bool CanEdit();
    QVariant Value() const;
    bool Start();
    void HandleEdited(bool final);
    void Write(const QVariant& value);
    TGridEditProperties& Properties() const;

    TZNGridView& view_;
    IGridEditor* editor_ = nullptr;
    QPointer<QWidget> widget_;
    TZNGridColumn* column_ = nullptr;
    QVariant shownValue_; // the value that the editor began with
    bool typed_ = false;
    bool written_ = false; // what was typed is in the record, and that not yet stored
};
