// Listens to a dataset: a window, a grid, an input field each have one.
//
// Whichever of the two goes first, the other is told nothing any more. A handler may close the
// dataset, and it may turn, disable or delete its own data source.
#pragma once

#include "tables/dataset/Dataset.h"

class TDataSource {
public:
    explicit TDataSource(TDataSet* dataSet = nullptr);
    TDataSource(const TDataSource&) = delete;
    ~TDataSource();

    TDataSet* DataSet() const { return dataSet_; }
    void SetDataSet(TDataSet* dataSet); // nullptr: none

    bool Enabled = true; // off: hears nothing

    std::function<void()> OnStateChange;
    // The field comes with dcField only.
    std::function<void(TDataChange change, TField* field)> OnDataChange;
    // Writes what people typed into the record; may refuse the post by raising.
    std::function<void()> OnUpdateData;

private:
    friend class TDataSet;
    TDataSet* dataSet_ = nullptr;
};
