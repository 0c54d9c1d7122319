// Draws the cells of the rows, and shows the whole text of one that is cut off.
#pragma once

#include "framework/grid/GridView.h"

namespace GridLook {
constexpr int TextMargin = 4;
constexpr int GroupIndent = 16; // of each level, with the arrow
inline const QColor Lines{0xDC, 0xE6, 0xEE};
inline const QColor Inactive{0xF0, 0xF0, 0xF0}; // the focused row while the grid isn't used
} // namespace GridLook

class TGridDelegate : public QStyledItemDelegate {
public:
    TGridDelegate(const TZNGridView& view, QObject* parent)
        : QStyledItemDelegate(parent), view_(view) {}

    // State_Selected, State_HasFocus (the cell) and State_Active (the grid) say how it looks.
    void paint(QPainter* canvas, const QStyleOptionViewItem& option,
               const QModelIndex& index) const override;
    bool helpEvent(QHelpEvent* e, QAbstractItemView* table, const QStyleOptionViewItem& option,
                   const QModelIndex& index) override;

private:
    void Draw(QPainter& canvas, const QStyleOptionViewItem& option, const QModelIndex& index) const;

    const TZNGridView& view_;
};
