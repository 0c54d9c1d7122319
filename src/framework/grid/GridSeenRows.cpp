#include "framework/grid/GridSeenRows.h"

#include "framework/grid/GridRecords.h"
#include "framework/grid/GridRows.h"
#include "framework/grid/GridView.h"

void TSeenRows::Keep() {
    if (!rows_.empty() || view_.Options.GridMode) return;
    for (int row = 0; row < view_.RowCount(); ++row) {
        const int record = view_.rows_->RecordAt(row);
        rows_.push_back({view_.records_->Bookmark(record), record, view_.rows_->GroupLevel(row)});
    }
}

void TSeenRows::Forget() {
    rows_.clear();
    missing_.reset();
}

int TSeenRows::RowOf(const TRow& seen) const {
    const int record = view_.DataSet() ? view_.records_->Find(seen.Bookmark) : seen.Record;
    if (!view_.records_->Exists(record)) return -1;
    return seen.Group < 0 ? view_.rows_->RowOf(record)
                          : view_.rows_->GroupRowOf(record, seen.Group);
}

int TSeenRows::Below() {
    const int focused = view_.FocusedRow();
    const auto here =
        missing_
            ? rows_.begin() + static_cast<std::ptrdiff_t>(*missing_)
            : std::ranges::find(rows_, focused, [this](const TRow& seen) { return RowOf(seen); });
    missing_.reset();
    if (here == rows_.end() || here + 1 == rows_.end()) return focused + 1;
    const int below = RowOf(here[1]);
    if (below < 0) missing_ = here + 1 - rows_.begin();
    // Where records come by themselves, as times do, people go on to those too.
    return below < 0 || view_.DataSet() ? below : focused + 1;
}
