// Adapts a grid to Qt's item views.
#pragma once

#include "framework/grid/GridView.h"

// Columns are numbered by TZNGridColumn::Index().
class TGridModel : public QAbstractTableModel {
public:
    explicit TGridModel(const TZNGridView& view) : view_(view) {}

    void ResetModel(); // call it after rows or columns have changed

    int rowCount(const QModelIndex& parent = {}) const override;
    int columnCount(const QModelIndex& parent = {}) const override;
    QVariant data(const QModelIndex& index, int role) const override;

private:
    const TZNGridView& view_;
    int rows_ = 0;
    int columns_ = 0;
};

// Keeps Qt from moving the focus by itself. Asks the view instead, which moves the focus if the
// dataset can leave its record.
class TGridSelection : public QItemSelectionModel {
public:
    TGridSelection(TGridModel* model, std::function<void(const QModelIndex&)> ask)
        : QItemSelectionModel(model), ask_(std::move(ask)) {}

    void Show(const QModelIndex& index); // follows the focus after it has moved

    void setCurrentIndex(const QModelIndex& index, SelectionFlags command) override;
    // The view itself stores which rows are selected.
    void select(const QModelIndex& index, SelectionFlags command) override {}
    void select(const QItemSelection& selection, SelectionFlags command) override {}

private:
    std::function<void(const QModelIndex&)> ask_;
};
