// Draws the entries of list boxes and of the lists of combo boxes. An entry has a check box, a
// caption and a detail behind it.
#pragma once

#include "framework/controls/forms/GuardedWidget.h"

class TZNItemDelegate : public QStyledItemDelegate {
public:
    static constexpr int DetailRole = Qt::UserRole + 100;

    explicit TZNItemDelegate(QAbstractItemView* view, int itemHeight);

    int Indent = 0;
    bool ShowDetails = true;
    bool ChecksByText = false;            // a click on the caption changes the check box too
    bool ShowSelection = true;            // otherwise only the check box marks the current entry
    std::function<void(int row)> OnCheck; // the user wants to change this check box

    QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const override;
    void paint(QPainter* canvas, const QStyleOptionViewItem& option,
               const QModelIndex& index) const override;

protected:
    bool editorEvent(QEvent* e, QAbstractItemModel* model, const QStyleOptionViewItem& option,
                     const QModelIndex& index) override;

private:
    void Draw(QPainter& canvas, const QStyleOptionViewItem& option, const QModelIndex& index) const;
    QString TextOf(const QModelIndex& index) const;

    int itemHeight_;
};

// Draws an icon, if any, at the left of `room`, and reduces `room` to the rest, for the text.
void DrawItemIcon(QPainter& canvas, QRect& room, const QIcon& icon, QSize size);
