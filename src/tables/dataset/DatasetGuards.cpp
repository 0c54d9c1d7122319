#include "tables/dataset/DatasetGuards.h"

template <class Code>
static void RunCatchingErrors(Code&& code) noexcept {
    try {
        code();
    } catch (...) {
        TDataSet::HandleException();
    }
}

TControlsGuard::~TControlsGuard() {
    RunCatchingErrors([this] { dataSet_.EnableControls(); });
}

TDataSetGuard::TDataSetGuard(TDataSet& dataSet)
    : dataSet_(dataSet), exceptions_(std::uncaught_exceptions()) {}

void TDataSetGuard::Restore(const std::function<void()>& restore) noexcept {
    RunCatchingErrors([&] {
        const bool isEditing = dataSet_.State() == dsEdit || dataSet_.State() == dsInsert;
        if (isEditing && std::uncaught_exceptions() > exceptions_) dataSet_.Cancel();
        restore();
    });
}

TFilterGuard::TFilterGuard(TDataSet& dataSet)
    : TDataSetGuard(dataSet),
      filter_(dataSet.filter_),
      event_(dataSet.onFilterRecord_),
      filtered_(dataSet.filtered_) {}

TFilterGuard::~TFilterGuard() {
    Restore([this] { dataSet_.ChangeFilter(filter_, event_, filtered_); });
}

TIndexGuard::TIndexGuard(TDataSet& dataSet)
    : TDataSetGuard(dataSet), index_(dataSet.index_), isFields_(dataSet.isIndexFields_) {}

TIndexGuard::~TIndexGuard() {
    Restore([this] { dataSet_.SetIndex(index_, isFields_); });
}

TPositionGuard::TPositionGuard(TDataSet& dataSet)
    : TDataSetGuard(dataSet), bookmark_(dataSet.Active() ? dataSet.GetBookmark() : TBookmark()) {}

TPositionGuard::~TPositionGuard() {
    Restore([this] {
        if (dataSet_.BookmarkValid(bookmark_)) dataSet_.GotoBookmark(bookmark_);
    });
}
