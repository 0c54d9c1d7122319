// Which records a view shows, in what order, with the rows of their groups.
//
// It only knows record numbers; what belongs to a record it asks the view. Records with equal
// values in all sorted columns keep the order of the dataset. Nobody moves until people ask for an
// order (TGridRecords::UnfreezePositions).
#pragma once

#include <QSet>
#include <QStringList>

#include <vector>

class TZNGridColumn;
class TZNGridView;

class TGridRows {
public:
    explicit TGridRows(const TZNGridView& view) : view_(view) {}

    // After any change of records, order, groups or filter. The first of these records is shown
    // although the filter hides it; the new one stands last. Both may be -1.
    void Rebuild(int always, int newRecord);

    int Count() const { return static_cast<int>(rows_.size()); }
    int RecordAt(int row) const;   // of a group row its first one; -1 outside
    int GroupLevel(int row) const; // -1 for records
    int RowOf(int record) const;   // -1 while it isn't shown
    int GroupRowOf(int record, int level) const;
    bool HasRecord(int record) const; // also in a closed group
    // The records that the filter lets through, also those in closed groups.
    const std::vector<int>& Order() const { return order_; }

    // The different texts of a column in its order, also of records that the filter hides.
    QStringList DistinctTexts(const TZNGridColumn& column) const;

    bool IsExpanded(int row) const;
    void SetExpanded(int row, bool expanded);

    void ExpandGroupsOf(int record); // opens the groups it is in

private:
    struct TGroup {
        int Level;
        int First; // place in the order
        int End;
        QString Path; // the values from the outermost group on; closed ones are remembered by it
        int Row;      // -1 in a closed group
    };
    struct TRow {
        int Record;
        int Group; // -1 for records
    };

    void Filter(int always, int newRecord);
    void Sort();
    void BuildGroups();
    void BuildRows();
    bool IsClosed(const TGroup& group) const { return closed_.contains(group.Path); }

    const TZNGridView& view_;
    std::vector<int> order_;
    std::vector<TGroup> groups_; // as they stand below each other
    std::vector<TRow> rows_;
    std::vector<int> rowOf_;   // by record
    std::vector<int> orderIndexOf_; // in the order, by record
    QSet<QString> closed_;
};
