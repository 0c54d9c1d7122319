// Opens and closes the editor of the focused cell, and writes what the user types into the record.
//
// The record is put into edit state before the first change. It gets the typed value when the user
// leaves the cell, or when the dataset asks for it before a post.
#pragma once

#include "framework/grid/GridView.h"

class TGridEditing {
public:
    explicit TGridEditing(TZNGridView& view) : view_(view) {}
    ~TGridEditing();

    IGridEditor* Editor() const { return editor_; }
    bool HasUncommittedInput() const { return typed_; } // typed text that isn't in the record yet

    // Opens or focuses the editor of the focused cell. Returns false if the cell can't be edited.
    bool Open();
    void MoveEditorToCell();
    // Shows the record's current value in the editor, unless the user is typing. Selects a new or
    // just stored value, so that the next key replaces it.
    void ShowValue();
    void UpdateUntypedText(); // shows the same value again, whose text may have changed

    // Writes the typed value into the record. Returns false if it is invalid; the editor has shown
    // why.
    bool Commit();
    void Close();        // discards uncommitted input
    void DiscardInput(); // shows the record's value again

    // Handles a click, or the space bar if `place` is nullptr, on a cell without an editor.
    bool HandleClickOrSpace(const QPoint* place);
    bool IsEditable() const; // whether the focused cell can be edited

private:
    bool TryAdoptFocusedColumn();
    QVariant Value() const;
    bool Start();
    void HandleEdited(bool isFinal);
    void Write(const QVariant& value);
    TGridEditProperties& Properties() const;

    TZNGridView& view_;
    IGridEditor* editor_ = nullptr;
    QPointer<QWidget> widget_;
    TZNGridColumn* column_ = nullptr;
    QVariant shownValue_; // the record's value, as the editor shows it
    bool typed_ = false;
    bool written_ = false; // the typed value is in the record, which isn't stored yet
};
