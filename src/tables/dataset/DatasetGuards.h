// What a scope takes from a dataset, these give back on every way out.
//
// They can't raise at their end: what fails there goes to TDataSet::OnHandleException. When they
// end because of an error, a record still being edited is cancelled first, since nobody will post
// it.
#pragma once

#include "tables/dataset/Dataset.h"

// Listeners hear nothing meanwhile.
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
    int exceptions_; // on their way when the scope began
};

// Filter text, options, event and whether they are on.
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

// The active record, if it is still there. Declare it before a filter or index guard.
class TPositionGuard : TDataSetGuard {
public:
    explicit TPositionGuard(TDataSet& dataSet);
    ~TPositionGuard();

private:
    TBookmark bookmark_;
};
