// The rows of a view as people saw them when they began to type.
//
// Who types down a list without looking means these. But each save reads all records again, and
// other PCs may have added and deleted some since.
#pragma once

#include "tables/dataset/Dataset.h"

#include <vector>

class TZNGridView;

class TSeenRows {
public:
    explicit TSeenRows(const TZNGridView& view) : view_(view) {}

    void Keep(); // those of now, unless the focused one is kept already
    void Forget();

    // Where Down leads. -1: that row has gone. Where the focus can't go people take themselves to
    // be all the same, so next time it is about the row behind it.
    int Below();
    void Refused() { meant_ = below_; }
    void Moved() { meant_.reset(); } // the focus has gone to another record
    bool IsFocusBehind() const { return meant_.has_value(); }

private:
    struct TRow {
        TBookmark Bookmark; // of a dataset's record
        int Record;
        int Group; // the level of a heading, else -1
    };
    int RowOf(const TRow& seen) const;
    std::size_t FocusedPlace() const; // among them; their number if it is none of them

    const TZNGridView& view_;
    std::vector<TRow> rows_;
    std::optional<std::size_t> below_; // where Down has led
    std::optional<std::size_t> meant_; // the one where people take themselves to be
};
