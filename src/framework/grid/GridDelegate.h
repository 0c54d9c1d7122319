// Draws the cells of a grid. If a text is cut off, a tooltip shows the whole text.
#pragma once

#include "framework/grid/GridView.h"

namespace GridLook {
constexpr int TextMargin = 4;
constexpr int GroupIndent = 16; // for each group level; has room for the arrow
inline const QColor Lines{0xDC, 0xE6, 0xEE};
inline const QColor Inactive{0xF0, 0xF0, 0xF0}; // focused row of a grid without the keyboard focus
} // namespace GridLook

class TGridDelegate : public QStyledItemDelegate {
public:
    TGridDelegate(const TZNGridView& view, QObject* parent)
        : QStyledItemDelegate(parent), view_(view) {}

    // The look depends on State_Selected (row), State_HasFocus (cell) and State_Active (keyboard
    // focus in the grid).
    void paint(QPainter* canvas, const QStyleOptionViewItem& option,
               const QModelIndex& index) const override;
    bool helpEvent(QHelpEvent* e, QAbstractItemView* table, const QStyleOptionViewItem& option,
                   const QModelIndex& index) override;

private:
    void Draw(QPainter& canvas, const QStyleOptionViewItem& option, const QModelIndex& index) const;

    const TZNGridView& view_;
};
