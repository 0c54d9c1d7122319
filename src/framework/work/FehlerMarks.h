// The marks of invalid input in a work window: on its edits, and on cells of the focused record.
#pragma once

#include "framework/controls/forms/FehlerHintPanel.h"
#include "framework/grid/GridView.h"

class TFehlerMarks {
public:
    explicit TFehlerMarks(QWidget* form) : form_(*form) {}

    void SetFehler(QWidget* control, const QString& text); // translates
    // Marks the cell of the focused record. An empty text removes the mark.
    void SetSpalteFehler(TZNGridColumn& column, const QString& text);
    void ClearFehler();
    // If there are marks, beeps, goes to the first one and throws EAbort.
    void CheckFehler();
    // Keeps the marks on their cells when the view scrolls, and removes a mark when its cell is
    // edited.
    void AttachView(TZNGridView& view);

private:
    struct TCellMark {
        QPointer<TZNFehlerHintPanel> Panel; // belongs to the view
        TZNGridColumn* Column;
    };
    void RemoveMarksWithoutColumn();
    void MoveFehlerPanels();

    QWidget& form_;
    std::vector<TCellMark> cells_;
    int controls_ = 0; // number of marked controls
    QPointer<QWidget> firstControl_;
};
