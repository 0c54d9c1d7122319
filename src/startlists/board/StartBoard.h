// Shows classes by time in a grid view. Each time has a column, with a cell for each class or leg.
// The board doesn't read tables: after a change, call Show() with all cells.
#pragma once

#include "framework/basics/WKZeit.h"
#include "framework/grid/GridView.h"

struct TBoardKey {
    int KatNr = 0; // 0 if there is none
    int LNr = 0;   // the leg, or the first of several legs; 0 for the whole class

    explicit operator bool() const { return KatNr != 0; }
    bool operator==(const TBoardKey&) const = default;
};

// The left or right half of a cell. Invalid colours mean the default.
struct TBoardText {
    QString Text = {};
    QColor Color = {};
    QColor Ground = {};
    bool Bold = false;
};

struct TBoardCell {
    TBoardKey Key;
    int Zeit = Zeit::Keine; // time of its column
    TBoardText Left = {};
    TBoardText Right = {};
    int Count = 0; // added to the column's sum
};

struct TBoardColumn {
    int Zeit;
    int Sum = 0; // of the counts of its cells
    QString Caption = {};
    QColor Color = {}; // of the caption
};

namespace BoardLook {
inline const QColor Note{0x00, 0x80, 0x00};   // additional text beside a class
inline const QColor Wrong{0xFF, 0x00, 0x00};  // text of errors
inline const QColor Unsure{0xFF, 0xDD, 0x80}; // background; errors have Look::Error
} // namespace BoardLook

class TStartBoard {
public:
    // The view must have no columns and must outlive the board. Columns fit their texts, but have
    // at least defaultWidth, until the user changes them.
    TStartBoard(TZNGridView& view, int defaultWidth);
    TStartBoard(const TStartBoard&) = delete;

    TEvent<TBoardColumn&> OnGetCaption;
    bool NoTimeFirst = false; // puts Zeit::Keine first instead of last
    int Box1Width;            // width of all columns, set when the user resizes the first one

    // Shows the cells from top to bottom. The times in furtherTimes get columns even without cells.
    // Keeps the focus on the same cell or, if that is gone, at the same position.
    void Show(std::vector<TBoardCell> cells, const std::vector<int>& furtherTimes = {});

    const std::vector<TBoardCell>& Cells() const { return cells_; }
    // Returns nullptr if there is none.
    const TBoardCell* CellAt(TGridRecord record, const TZNGridColumn* column) const;
    const TBoardCell* FocusedCell() const; // nullptr if there is none
    static int ZeitOf(const TZNGridColumn& column) { return column.Tag; }

    // Focuses a cell, or the first cell of the class if the key has no leg. Returns false if none
    // exists.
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
    std::vector<TBoardCell> cells_; // the records of the view hold indexes into this vector
};

// If `wanted` has no leg, any leg of the class matches.
inline bool Matches(TBoardKey wanted, TBoardKey key) {
    return wanted.KatNr == key.KatNr && (wanted.LNr == 0 || wanted.LNr == key.LNr);
}

inline QString WithCount(const QString& text, int count) {
    return text + " (" + QString::number(count) + ')';
}
