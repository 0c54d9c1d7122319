// Classes by their times: a grid view with one column for each time, and a cell in it for each
// class, or leg of a class, that has this time. It knows no table: who changes one shows all anew.
#pragma once

#include "framework/basics/WKZeit.h"
#include "framework/grid/GridView.h"

// What a cell stands for.
struct TBoardKey {
    int KatNr = 0; // 0 is nothing
    int LNr = 0;   // the leg, or the first of several; 0 is the whole class

    explicit operator bool() const { return KatNr != 0; }
    bool operator==(const TBoardKey&) const = default;
};

// The left or right part of a cell. Invalid colours are the usual ones.
struct TBoardText {
    QString Text = {};
    QColor Color = {};
    QColor Ground = {};
    bool Bold = false;
};

struct TBoardCell {
    TBoardKey Key;
    int Zeit = Zeit::Keine; // of its column
    TBoardText Left = {};
    TBoardText Right = {};
    int Count = 0; // its share of the column's sum
};

struct TBoardColumn {
    int Zeit;
    int Sum = 0; // of the counts of its cells
    QString Caption = {};
    QColor Color = {}; // of the caption
};

namespace BoardLook {
inline const QColor Note{0x00, 0x80, 0x00};   // text beside a class
inline const QColor Wrong{0xFF, 0x00, 0x00};  // text
inline const QColor Unsure{0xFF, 0xDD, 0x80}; // ground; that of faults is Look::Error
} // namespace BoardLook

class TStartBoard {
public:
    // The view must have no columns and outlive the board. Columns that nobody has sized are as
    // wide as their texts need, and at least so wide.
    TStartBoard(TZNGridView& view, int defaultWidth);
    TStartBoard(const TStartBoard&) = delete;

    TEvent<TBoardColumn&> OnGetCaption;
    bool NoTimeFirst = false; // the column of Zeit::Keine; else it is the last one
    int Box1Width;            // people set it by sizing the first column; all follow

    // The cells stand in this order from the top. Further times get a column even without a cell.
    // The focus stays on its cell, or where that was.
    void Show(std::vector<TBoardCell> cells, const std::vector<int>& furtherTimes = {});

    const std::vector<TBoardCell>& Cells() const { return cells_; }
    const TBoardCell* CellAt(TGridRecord record, const TZNGridColumn* column) const; // or null
    const TBoardCell* FocusedCell() const;                                           // or null
    static int ZeitOf(const TZNGridColumn& column) { return column.Tag; }

    // A key without a leg means the first cell of the class. False when there is no such cell.
    bool FocusCell(TBoardKey key);

private:
    std::vector<TBoardColumn> BuildColumns(const std::vector<int>& furtherTimes) const;
    int ColumnWidth(const std::vector<TBoardColumn>& columns) const;
    void AddColumn(const TBoardColumn& head, int width);
    void AddRows(const std::vector<TBoardColumn>& columns);
    void DrawCell(QPainter& canvas, TGridCell& place) const;

    TZNGridView& view_;
    const int defaultWidth_;
    int shownWidth_ = 0;
    std::vector<TBoardCell> cells_; // the view holds their indexes
};

// Whether it is the wanted one; without a leg any of the class is.
inline bool Matches(TBoardKey wanted, TBoardKey key) {
    return wanted.KatNr == key.KatNr && (wanted.LNr == 0 || wanted.LNr == key.LNr);
}

// "H21 (25)"
inline QString WithCount(const QString& text, int count) {
    return text + " (" + QString::number(count) + ')';
}
