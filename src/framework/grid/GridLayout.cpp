#include "framework/grid/GridLayout.h"

#include "platform/files/IniFile.h"

#include <QRegularExpression>

namespace {

const QString RelDateKey = "RelDate";
const QString FirstRelDate = "20160101"; // assumed for layouts without a date

struct TColumnLayout {
    TZNGridColumn* Column;
    int Position, Width;
    bool Visible;
    TGridSortOrder SortOrder;
    int SortIndex;
};

QString Write(const TZNGridColumn& column) {
    return QString("%1,%2,%3,%4,%5")
        .arg(column.Position())
        .arg(column.Width())
        .arg(column.Visible() ? 1 : 0)
        .arg(column.SortOrder())
        .arg(std::max(0, column.SortIndex()));
}

std::optional<TColumnLayout> Read(TZNGridColumn& column, const QString& entry) {
    static const QRegularExpression form(R"(^(\d{1,4}),(\d{1,4}),([01]),([012]),(\d{1,4})$)");
    const auto match = form.match(entry);
    if (!match.hasMatch()) return {};
    const auto number = [&](int part) { return match.captured(part).toInt(); };
    return TColumnLayout{.Column = &column,
                         .Position = number(1),
                         .Width = number(2),
                         .Visible = number(3) == 1,
                         .SortOrder = static_cast<TGridSortOrder>(number(4)),
                         .SortIndex = number(5)};
}

struct TLayout {
    std::vector<TColumnLayout> Columns; // only columns that have an entry
    std::vector<int> BandWidths;
};

QString BandKey(int band) {
    return "Band" + QString::number(band);
}

// Returns std::nullopt if nothing is stored for this view, or if an entry is invalid.
std::optional<TLayout> ReadLayout(const TZNGridView& view, const IniFile& ini,
                                  const QString& name) {
    TLayout layout;
    for (int i = 0; i < view.ColumnCount(); ++i) {
        TZNGridColumn& column = view.Columns(i);
        if (!ini.ValueExists(name, column.Name())) continue;
        const auto read = Read(column, ini.ReadString(name, column.Name()));
        if (!read) return {};
        layout.Columns.push_back(*read);
    }
    for (int i = 0; i < view.BandCount(); ++i) {
        const int width = ini.ReadInteger(name, BandKey(i), view.Band(i).Width);
        if (width < 1 || width > 9999) return {};
        layout.BandWidths.push_back(width);
    }
    return layout.Columns.empty() ? std::nullopt : std::optional(layout);
}

// Orders the stored columns among themselves. All other columns stay where they are.
void ApplyPositions(TZNGridView& view, std::vector<TColumnLayout> columns) {
    std::stable_sort(columns.begin(), columns.end(),
                     [](const auto& a, const auto& b) { return a.Position < b.Position; });
    std::vector<TZNGridColumn*> order = view.ColumnsByPosition();
    auto next = columns.begin();
    for (TZNGridColumn*& place : order) {
        const bool isStored = std::any_of(columns.begin(), columns.end(), [&](const auto& column) {
            return column.Column == place;
        });
        if (isStored) place = (next++)->Column;
    }
    for (std::size_t i = 0; i < order.size(); ++i) order[i]->SetPosition(static_cast<int>(i));
}

void ApplyLayout(TZNGridView& view, TLayout layout) {
    const TGridUpdate update(view);
    ApplyPositions(view, layout.Columns);
    view.ClearSorting();
    std::stable_sort(layout.Columns.begin(), layout.Columns.end(),
                     [](const auto& a, const auto& b) { return a.SortIndex < b.SortIndex; });
    for (const TColumnLayout& column : layout.Columns) {
        column.Column->SetWidth(column.Width);
        column.Column->SetVisible(column.Visible);
        column.Column->SetSortOrder(column.SortOrder);
    }
    for (int i = 0; i < view.BandCount(); ++i) {
        TZNGridView::TBand band = view.Band(i);
        band.Width = layout.BandWidths[static_cast<std::size_t>(i)];
        view.SetBand(i, band);
    }
}

template <class Code>
void ForEachView(const TZNGrid& grid, Code code) {
    for (int i = 0; i < grid.ViewCount(); ++i) code(grid.Views(i));
}

} // namespace

void WriteViewLayout(const TZNGridView& view, IniFile& ini, const QString& name) {
    ini.EraseSection(name);
    for (int i = 0; i < view.ColumnCount(); ++i) {
        const TZNGridColumn& column = view.Columns(i);
        ini.WriteString(name, column.Name(), Write(column));
    }
    for (int i = 0; i < view.BandCount(); ++i) {
        ini.WriteInteger(name, BandKey(i), view.Band(i).Width);
    }
}

bool LoadViewLayout(TZNGridView& view, const IniFile& ini, const QString& name) {
    const std::optional<TLayout> layout = ReadLayout(view, ini, name);
    if (layout) ApplyLayout(view, *layout);
    return layout.has_value();
}

// --- All views of a grid ---

void StoreOrgGridLayout(const TZNGrid& grid, const QString& iniFile) {
    IniFile ini(iniFile);
    ForEachView(grid, [&](const TZNGridView& view) {
        WriteViewLayout(view, ini, view.Name() + OrgLayoutSuffix);
    });
    ini.Save();
}

void ReadGridLayout(TZNGrid& grid, const QString& iniFile, const QString& form,
                    const QString& newRelDate, QString& oldRelDate) {
    const IniFile ini(iniFile);
    oldRelDate = ini.ReadString(form, RelDateKey, FirstRelDate);
    if (oldRelDate == newRelDate) {
        ForEachView(grid, [&](TZNGridView& view) { LoadViewLayout(view, ini, view.Name()); });
    } else {
        oldRelDate = newRelDate;
    }
}

void WriteGridLayout(const TZNGrid& grid, const QString& iniFile, const QString& form,
                     const QString& oldRelDate) {
    IniFile ini(iniFile);
    ini.WriteString(form, RelDateKey, oldRelDate);
    ForEachView(grid, [&](const TZNGridView& view) { WriteViewLayout(view, ini, view.Name()); });
    ini.Save();
}
