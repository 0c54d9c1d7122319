// What Qt's item views want to know of a grid: its cells by row and column, and who has the focus.
#pragma once

#include "framework/grid/GridView.h"

// Rows as they stand in the view, columns by their index.
class TGridModel : public QAbstractTableModel {
public:
    explicit TGridModel(const TZNGridView& view) : view_(view) {}

    void ResetModel(); // other rows or columns

    int rowCount(const QModelIndex& parent = {}) const override;
    int columnCount(const QModelIndex& parent = {}) const override;
    QVariant data(const QModelIndex& index, int role) const override;

private:
    const TZNGridView& view_;
    int rows_ = 0;
    int columns_ = 0;
};

// Whoever wants to move the focus, Qt included, comes through here. The view is asked first, and it
// asks the dataset; the current cell is only another one when they have agreed.
class TGridSelection : public QItemSelectionModel {
public:
    TGridSelection(TGridModel* model, std::function<void(const QModelIndex&)> ask)
        : QItemSelectionModel(model), ask_(std::move(ask)) {}

    void Show(const QModelIndex& index); // where the focus is now

    void setCurrentIndex(const QModelIndex& index, SelectionFlags command) override;
    // Which rows are selected the view knows itself.
    void select(const QModelIndex& index, SelectionFlags command) override {}
    void select(const QItemSelection& selection, SelectionFlags command) override {}

private:
    std::function<void(const QModelIndex&)> ask_;
};
