// Reports the changes of a dataset to one window, grid or input field.
//
// The data source and its dataset may be deleted in any order. A handler may close the dataset, and
// may disable or delete its data source or connect it to another dataset.
#pragma once

#include "tables/dataset/Dataset.h"

class TDataSource {
public:
    explicit TDataSource(TDataSet* dataSet = nullptr);
    TDataSource(const TDataSource&) = delete;
    ~TDataSource();

    TDataSet* DataSet() const { return dataSet_; }
    void SetDataSet(TDataSet* dataSet); // nullptr: none

    bool Enabled = true; // false: no handler is called

    std::function<void()> OnStateChange;
    // `field` is nullptr unless the change is dcField.
    std::function<void(TDataChange change, TField* field)> OnDataChange;
    // Writes the user's input into the record. Throws to prevent the post.
    std::function<void()> OnUpdateData;

private:
    friend class TDataSet;
    TDataSet* dataSet_ = nullptr;
};
