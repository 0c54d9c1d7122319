#include "framework/grid/GridSeenRows.h"

#include "framework/grid/GridRecords.h"
#include "framework/grid/GridRows.h"
#include "framework/grid/GridView.h"

void TSeenRows::Keep() {
    if (view_.Options.GridMode || FocusedPlace() < rows_.size()) return;
    Forget();
    for (int row = 0; row < view_.RowCount(); ++row) {
        const int record = view_.rows_->RecordAt(row);
        rows_.push_back({view_.records_->Bookmark(record), record, view_.rows_->GroupLevel(row)});
    }
}

void TSeenRows::Forget() {
    rows_.clear();
    below_.reset();
    meant_.reset();
}

int TSeenRows::RowOf(const TRow& seen) const {
    const int record = view_.DataSet() ? view_.records_->Find(seen.Bookmark) : seen.Record;
    if (!view_.records_->Exists(record)) return -1;
    return seen.Group < 0 ? view_.rows_->RowOf(record)
                          : view_.rows_->GroupRowOf(record, seen.Group);
}

std::size_t TSeenRows::FocusedPlace() const {
    const auto here = std::ranges::find(rows_, view_.FocusedRow(),
                                        [this](const TRow& seen) { return RowOf(seen); });
    return static_cast<std::size_t>(here - rows_.begin());
}

int TSeenRows::Below() {
    const bool isBehind = IsFocusBehind();
    const std::size_t next = (isBehind ? *meant_ : FocusedPlace()) + 1;
    below_.reset();
    if (next >= rows_.size()) return isBehind ? view_.RowCount() : view_.FocusedRow() + 1;
    below_ = next;
    const int below = RowOf(rows_[next]);
    // Where records come by themselves, as times do, people go on to those too.
    const bool isAnyNext = !view_.DataSet() && !isBehind && below >= 0;
    return isAnyNext ? view_.FocusedRow() + 1 : below;
}
