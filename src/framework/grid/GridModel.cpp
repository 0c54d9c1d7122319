#include "framework/grid/GridModel.h"

void TGridModel::ResetModel() {
    beginResetModel();
    rows_ = view_.RowCount();
    columns_ = view_.ColumnCount();
    endResetModel();
}

int TGridModel::rowCount(const QModelIndex& parent) const {
    return parent.isValid() ? 0 : rows_;
}

int TGridModel::columnCount(const QModelIndex& parent) const {
    return parent.isValid() ? 0 : columns_;
}

QVariant TGridModel::data(const QModelIndex& index, int role) const {
    QVariant text;
    if (role != Qt::DisplayRole || !index.isValid()) return text;
    Guarded([&] {
        text = view_.IsGroupRow(index.row())
                   ? view_.GroupText(index.row())
                   : view_.DisplayText(view_.RecordAt(index.row()), view_.Columns(index.column()));
    });
    return text;
}

void TGridSelection::Show(const QModelIndex& index) {
    QItemSelectionModel::setCurrentIndex(index, NoUpdate);
}

void TGridSelection::setCurrentIndex(const QModelIndex& index, SelectionFlags) {
    if (index.isValid()) Guarded([&] { ask_(index); });
}
