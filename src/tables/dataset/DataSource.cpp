/*
 * Links listeners to a dataset and delivers its changes to them. Both sides hold the link, the
 * source in dataSet_ and the dataset in sources_, so SetDataSet() changes both together. Changes
 * pass through Notify() or NotifyState() to ForSources(), which calls the handlers. While controls
 * are disabled, the two only record what was missed, and the last EnableControls() reports it.
 */
#include "tables/dataset/DataSource.h"

#include <QScopeGuard>

TDataSource::TDataSource(TDataSet* dataSet) {
    SetDataSet(dataSet);
}

TDataSource::~TDataSource() {
    SetDataSet(nullptr);
}

void TDataSource::SetDataSet(TDataSet* dataSet) {
    if (dataSet == dataSet_) return;
    if (dataSet_) dataSet_->RemoveSource(this);
    dataSet_ = dataSet;
    if (dataSet_) dataSet_->sources_.push_back(this);
}

// --- Notifying the data sources ---

// During a notification, positions in sources_ must not change, so the source becomes nullptr.
void TDataSet::RemoveSource(TDataSource* source) {
    if (notifying_ > 0) {
        std::replace(sources_.begin(), sources_.end(), source, static_cast<TDataSource*>(nullptr));
    } else {
        std::erase(sources_, source);
    }
}

void TDataSet::ForSources(const std::function<void(TDataSource&)>& notify) {
    ++notifying_;
    const auto done = qScopeGuard([this] {
        if (--notifying_ == 0) std::erase(sources_, nullptr);
    });
    const int opening = openings_;
    const bool wasActive = Active();
    // A handler may connect a new source, which is appended and not called in this round. Indexes
    // stay valid when that reallocates sources_.
    const std::size_t count = sources_.size();
    for (std::size_t i = 0; i < count; ++i) {
        // Stops if a handler has closed or reopened the dataset: that has already notified all
        // listeners.
        if (Active() != wasActive || openings_ != opening) return;
        if (sources_[i] && sources_[i]->Enabled) notify(*sources_[i]);
    }
}

void TDataSet::NotifyState() {
    if (ControlsDisabled()) {
        missedState_ = true;
        return;
    }
    ForSources([](TDataSource& source) {
        if (const auto running = source.OnStateChange) running();
    });
}

// Detail datasets follow their master even while controls are disabled.
void TDataSet::Notify(TDataChange change, TField* field) {
    for (TDataSet* detail : std::vector(details_)) detail->HandleMasterChange(change);
    if (ControlsDisabled()) {
        // Moves alone stay dcPosition. Once another change is missed, the result is dcRecords:
        // dcPosition, dcField, dcPosition gives dcRecords.
        const bool isMove = change == dcPosition && missedChange_.value_or(change) == dcPosition;
        missedChange_ = isMove ? dcPosition : dcRecords;
        return;
    }
    ForSources([change, field](TDataSource& source) {
        if (const auto running = source.OnDataChange) running(change, field);
    });
}

void TDataSet::EnableControls() {
    if (disabledCount_ == 0 || --disabledCount_ > 0) return;
    // Cleared before notifying, since a handler may disable the controls again and miss new
    // changes.
    const bool missedState = std::exchange(missedState_, false);
    const std::optional<TDataChange> missedChange = std::exchange(missedChange_, {});
    if (missedState) NotifyState();
    if (missedChange) Notify(*missedChange);
}
