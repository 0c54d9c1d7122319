// Determines which records a view shows and in what order, and adds heading rows for groups.
//
// Records with equal values in all sorted columns keep the order of the dataset. Edited records
// stay in their places until the user asks for an order (TGridRecords::UnfreezePositions).
#pragma once

#include <QSet>
#include <QStringList>

#include <vector>

class TZNGridColumn;
class TZNGridView;

class TGridRows {
public:
    explicit TGridRows(const TZNGridView& view) : view_(view) {}

    // Call this after any change of records, order, groups or filter. pinnedRecord is shown even if
    // the filter hides it, and newRecord comes last. Both may be -1.
    void Rebuild(int pinnedRecord, int newRecord);

    int Count() const { return static_cast<int>(rows_.size()); }
    int RecordAt(int row) const; // for a group row its first record; -1 if there is no such row
    int GroupRowLevel(int row) const; // -1 for records
    int RowOf(int record) const;      // -1 if it isn't shown
    int GroupRowOf(int record, int level) const;
    bool HasRecord(int record) const; // true also in a closed group
    // The records that the filter lets through, also those in closed groups.
    const std::vector<int>& Order() const { return order_; }

    // Returns a column's distinct texts in sorted order, including those that the filter hides.
    QStringList DistinctTexts(const TZNGridColumn& column) const;

    bool IsExpanded(int row) const;
    void SetExpanded(int row, bool expanded);

    void ExpandGroupsOf(int record);

private:
    struct TGroup {
        int Level;
        int First; // index in order_
        int End;
        QString Path; // values from the outermost group to this one; identifies it in closed_
        int Row;      // -1 in a closed group
    };
    struct TRow {
        int Record;
        int Group; // index in groups_; -1 for records
    };

    void Filter(int pinnedRecord, int newRecord);
    void Sort();
    void BuildGroups();
    void BuildRows();
    bool IsClosed(const TGroup& group) const { return closed_.contains(group.Path); }

    const TZNGridView& view_;
    std::vector<int> order_;
    std::vector<TGroup> groups_; // from top to bottom
    std::vector<TRow> rows_;
    std::vector<int> rowOf_;        // by record
    std::vector<int> orderIndexOf_; // index in order_, by record
    QSet<QString> closed_;
};
