#include "data/dialogs/GridSearch.h"

#include "data/schema/FieldNames.h"
#include "framework/controls/forms/AllgemeinForms.h"
#include "framework/grid/GridView.h"
#include "platform/system/System.h"
#include "tables/dataset/DatasetGuards.h"

struct TSortField {
    const char* Field;
    const char* Index; // "" is the primary index
};
static constexpr TSortField SortFields[]{
    {ArTeiln::Name, ArTeiln::ByName},     {ArTeiln::Vorname, ArTeiln::ByName},
    {ArTeiln::KatNr, ArTeiln::ByKatNr},   {ArTeiln::ClubNr, ArTeiln::ByClubNr},
    {ArTeiln::ChipNr, ArTeiln::ByChipNr}, {ArTeiln::ChipNrDaze, ArTeiln::ByChipNrDaze},
    {ArTeiln::DBIdNr, ArTeiln::ByDBIdNr}, {ArTeiln::IdNr, ""},
};

static const TSortField* FindSortField(const QString& field) {
    const auto* found = std::find_if(std::begin(SortFields), std::end(SortFields),
                                     [&](const TSortField& sort) { return field == sort.Field; });
    return found == std::end(SortFields) ? nullptr : found;
}

void SortGridByIndex(TZNGridView& view, TKarteiTable& table) {
    const std::vector<TZNGridColumn*> sorted = view.SortingColumns();
    if (sorted.empty()) return;
    const QString field = sorted.front()->FieldName();
    const TSortField* const found = FindSortField(field);
    if (!found) return;

    const TWaitCursor wait;
    const TGridUpdate update(view);
    const QString index = found->Index;
    view.ClearSorting();
    const QStringList columns = index == ArTeiln::ByName
                                    ? QStringList{ArTeiln::Name, ArTeiln::Vorname}
                                    : QStringList{field};
    for (const QString& name : columns) {
        if (TZNGridColumn* column = view.FindColumn(name)) column->SetSortOrder(soAscending);
    }
    table.SetIndexName(index);
    view.Reload();
}

void SortGridByIndexOrName(TZNGridView& view, TKarteiTable& table) {
    const std::vector<TZNGridColumn*> sorted = view.SortingColumns();
    if (!sorted.empty() && FindSortField(sorted.front()->FieldName())) {
        SortGridByIndex(view, table);
    } else {
        SortGridByColumn(view.Column(ArTeiln::Name), table);
    }
}

void SortGridByColumn(TZNGridColumn& column, TKarteiTable& table) {
    if (!FindSortField(column.FieldName())) return SystemBeep();
    TZNGridView& view = column.View();
    const TGridUpdate update(view);
    view.ClearSorting();
    column.SetSortOrder(soAscending);
    SortGridByIndex(view, table);
}

// Finds the class or club with the name nearest to `text`, and moves `table` to its first runner.
static void FindNearestByName(const QString& text, TKarteiTable& table, const char* keyField,
                              TKarteiTable& names, const char* nameIndex) {
    const TIndexGuard index(names);
    names.SetIndexName(nameIndex);
    names.FindNearest({text});
    if (!names.IsEmpty()) table.Locate(keyField, names.FieldByName(keyField).Value());
}

void LocateByIndexText(const QString& text, TKarteiTable& table, TKarteiTable& katDB,
                       TKarteiTable& clubDB) {
    const QString index = table.IndexName();
    if (index == ArTeiln::ByName || index == ArTeiln::ByDBIdNr) {
        table.FindNearest({text});
    } else if (index == ArTeiln::ByKatNr) {
        FindNearestByName(text, table, ArTeiln::KatNr, katDB, ArKat::ByKatKurz);
    } else if (index == ArTeiln::ByClubNr) {
        FindNearestByName(text, table, ArTeiln::ClubNr, clubDB, Club::ByOrtAbk);
    } else if (index == ArTeiln::ByChipNr || index == ArTeiln::ByChipNrDaze || index.isEmpty()) {
        bool isNumber = false;
        const int number = text.trimmed().toInt(&isNumber);
        if (isNumber) table.FindNearest({number});
    }
}
