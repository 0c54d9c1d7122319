// Shows rows of plain values in a grid view. Cells contain numbers for sorting. Their texts are
// computed from the row.
//
// Each row needs a unique Key(). When the rows are replaced, a row with the same key keeps the
// focus and the user's input.
#pragma once

#include "data/race/Race.h"
#include "framework/grid/GridCells.h"
#include "framework/grid/GridView.h"

namespace RaceLook {
inline const QColor Marked{0x00, 0xFF, 0xFF};
inline const QColor Doubtful{0xFF, 0x80, 0x00};
inline const QColor Chosen{0xFF, 0xDD, 0xFF};

inline void StyleAsFirst(TGridCell& cell) {
    cell.TextColor = Qt::blue;
    cell.Font.setBold(true);
}
} // namespace RaceLook

inline QVariant NumberCell(int number) {
    return number > 0 ? QVariant(number) : QVariant();
}

template <class Row>
class TRowGrid {
public:
    struct TColumn {
        TGridColumnDef Def;
        std::function<QVariant(const Row&)> Value; // if empty, the user edits the cells
        std::function<QString(const Row&)> Text = {};
    };

    // The view must exist as long as this object is used.
    void Attach(TZNGridView& view, const std::vector<TColumn>& columns) {
        view_ = &view;
        view.Options.AlwaysShowEditor = view.Options.Appending = view.Options.IncSearch = false;
        view.Options.ColumnFiltering = false;
        view.ApplyOptions();
        for (const TColumn& column : columns) Add(column);
    }
    void Add(const TColumn& column) {
        TZNGridColumn& added = view_->AddColumn(column.Def);
        added.Editing = !column.Value;
        columns_.push_back(column);
        if (!column.Text) return;
        added.OnGetDisplayText = [this, text = column.Text](TGridRecord record,
                                                            QString& displayText) {
            if (const Row* row = RowOf(record)) displayText = text(*row);
        };
    }
    void AddTeamExtraColumns() {
        for (std::size_t i = 0; i < TeamExtraFields.size(); ++i) {
            const QString field = TeamExtraFields[i];
            Add({{field, field, 70, cvHidden, field.startsWith("Num") ? ftInteger : ftString},
                 [i](const Row& row) { return row.Team.Extra[i]; }});
        }
    }
    void SetCellStyler(std::function<void(const Row&, const QString& column, TGridCell&)> draw) {
        view_->OnDrawCell = [this, draw](QPainter&, TGridCell& cell) {
            if (const Row* row = RowOf(cell.Record)) draw(*row, cell.Column->FieldName(), cell);
        };
    }

    void Show(const std::vector<Row>& rows) { Show(QList<Row>(rows.begin(), rows.end())); }
    void Show(const QList<Row>& rows) {
        const TGridUpdate update(*view_);
        std::map<int, TGridRecord> gone = std::exchange(records_, {});
        places_.clear();
        rows_ = rows;
        for (const Row& row : rows) {
            const auto known = gone.extract(row.Key());
            const TGridRecord record = known ? known.mapped() : view_->AddRecord();
            records_[row.Key()] = record;
            places_[record] = &row - rows.data();
        }
        for (const Row& row : rows) {
            const TGridRecord record = records_[row.Key()];
            for (int i = 0; i < std::ssize(columns_); ++i) {
                const TZNGridColumn& column = view_->Columns(i);
                const QVariant old = view_->Value(record, column);
                const QVariant value = columns_[i].Value ? columns_[i].Value(row) : old.toBool();
                if (value != old) view_->SetValue(record, column, value);
            }
        }
        for (const auto& [key, record] : gone) view_->DeleteRecord(record);
    }
    void Clear() {
        rows_.clear();
        places_.clear();
        records_.clear();
        view_->ClearRecords();
    }

    // The returned rows and records are valid until the next Show().
    const Row* RowOf(TGridRecord record) const {
        const auto found = places_.find(record);
        return found == places_.end() ? nullptr : &rows_.at(found->second);
    }
    const Row* Focused() const { return RowOf(view_->FocusedRecord()); }
    TGridRecord RecordOf(int key) const {
        const auto found = records_.find(key);
        return found == records_.end() ? TGridRecord::None : found->second;
    }

    // Columns of times and places keep at least their default width. If there are no rows, all
    // columns keep at least this width.
    void BestFit(int zoom) {
        constexpr int roomForBold = 6;
        const TGridUpdate update(*view_);
        view_->ApplyBestFit();
        for (int i = 0; i < std::ssize(columns_); ++i) {
            TZNGridColumn& column = view_->Columns(i);
            if (!columns_[i].Text && !rows_.isEmpty()) continue;
            column.SetWidth(std::max(column.Width() + roomForBold * zoom / 100,
                                     columns_[i].Def.Width * zoom / 100));
        }
    }

private:
    TZNGridView* view_ = nullptr;
    std::vector<TColumn> columns_;
    QList<Row> rows_;
    std::map<TGridRecord, qsizetype> places_; // index in rows_
    std::map<int, TGridRecord> records_;      // by key
};
