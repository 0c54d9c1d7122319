// Guards that restore the settings of a dataset when a scope ends, also after an exception.
//
// Errors in destructors go to TDataSet::OnHandleException. If the scope ends with an exception, a
// record that is still being edited is cancelled first.
#pragma once

#include "tables/dataset/Dataset.h"

// Disables the notification of listeners.
class TControlsGuard {
public:
    explicit TControlsGuard(TDataSet& dataSet) : dataSet_(dataSet) { dataSet_.DisableControls(); }
    TControlsGuard(const TControlsGuard&) = delete;
    ~TControlsGuard();

private:
    TDataSet& dataSet_;
};

class TDataSetGuard {
protected:
    explicit TDataSetGuard(TDataSet& dataSet);
    TDataSetGuard(const TDataSetGuard&) = delete;
    void Restore(const std::function<void()>& restore) noexcept;

    TDataSet& dataSet_;

private:
    int exceptions_; // std::uncaught_exceptions() when the scope began
};

// Restores the dataset's filter: its text, options and event, and whether the dataset is filtered.
class TFilterGuard : TDataSetGuard {
public:
    explicit TFilterGuard(TDataSet& dataSet);
    ~TFilterGuard();

private:
    TStoreFilter filter_;
    TDataSet::TFilterRecordEvent event_;
    bool filtered_;
};

class TIndexGuard : TDataSetGuard {
public:
    explicit TIndexGuard(TDataSet& dataSet);
    ~TIndexGuard();

private:
    QString index_;
    bool isFields_;
};

// Restores the active record if it still exists. Declare it before a filter or index guard.
class TPositionGuard : TDataSetGuard {
public:
    explicit TPositionGuard(TDataSet& dataSet);
    ~TPositionGuard();

private:
    TBookmark bookmark_;
};
