// Draws the entries of lists and of the lists that combo boxes drop down: a check box, the caption,
// and a detail behind it.
#pragma once

#include "framework/controls/forms/GuardedWidget.h"

class TZNItemDelegate : public QStyledItemDelegate {
public:
    static constexpr int DetailRole = Qt::UserRole + 100;

    explicit TZNItemDelegate(QAbstractItemView* view, int itemHeight);

    int Indent = 0;
    bool ShowDetails = true;
    bool ChecksByText = false;            // a click on the caption changes the check box too
    bool ShowSelection = true;            // else only the check box shows where the user is
    std::function<void(int row)> OnCheck; // the user wants to change this check box

    QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const override;
    void paint(QPainter* canvas, const QStyleOptionViewItem& option,
               const QModelIndex& index) const override;

protected:
    // Keys and clicks on an entry.
    bool editorEvent(QEvent* e, QAbstractItemModel* model, const QStyleOptionViewItem& option,
                     const QModelIndex& index) override;

private:
    void Draw(QPainter& canvas, const QStyleOptionViewItem& option, const QModelIndex& index) const;
    QString TextOf(const QModelIndex& index) const;

    int itemHeight_;
};

// At the left of the room, which is then what is left for the text. Nothing without an icon.
void DrawItemIcon(QPainter& canvas, QRect& room, const QIcon& icon, QSize size);
