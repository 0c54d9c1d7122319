// The marks at what is wrong in a work window: on its edits, and on cells of the focused record.
#pragma once

#include "framework/controls/forms/FehlerHintPanel.h"
#include "framework/grid/GridView.h"

class TWorkMarks {
public:
    explicit TWorkMarks(QWidget* form) : form_(*form) {}

    void SetFehler(QWidget* control, const QString& text); // translates
    // The same; a cell has one mark, the last one. An empty text takes it away.
    void SetSpalteFehler(TZNGridColumn& column, const QString& text);
    void ClearFehler();
    // Beeps, goes to the first mark and aborts; nothing without one.
    void CheckFehler();
    // The marks of its cells move with them, and go as soon as people change these.
    void AttachView(TZNGridView& view);

private:
    struct TCellMark {
        QPointer<TZNFehlerHintPanel> Panel; // belongs to the view
        TZNGridColumn* Column;
    };
    void RemoveLostCells();
    void MoveFehlerPanels();

    QWidget& form_;
    std::vector<TCellMark> cells_;
    int controls_ = 0; // that are marked
    QPointer<QWidget> firstControl_;
};
