// The grid of the windows that list runners with their cards.
#pragma once

#include "finish/cards/CardCorrections.h"
#include "finish/cards/CardList.h"
#include "framework/grid/ZNGrid.h"

namespace CardColumn {
constexpr auto IdNr = "IdNr";
constexpr auto StartNr = "StartNr";
constexpr auto LNr = "LNr";
constexpr auto Name = "Name";
constexpr auto Vorname = "Vorname";
constexpr auto Staffel = "Staffel";
constexpr auto Kat = "Kat";
constexpr auto EnteredChipNr = "EnteredChipNr";
constexpr auto ChipNr = "ChipNr";
constexpr auto Ziel = "Ziel";
constexpr auto NCKen = "NCKen";
constexpr auto Missing = "Missing";
constexpr auto Punches = "Punches";
constexpr auto LeseZeit = "LeseZeit";
constexpr auto ManuellZeit = "ManuellZeit";
} // namespace CardColumn

// Adds all columns, but shows only `visibleColumns`. The view can't be edited.
void SetUpCardGrid(TZNGridView& view, const QStringList& visibleColumns);
// Replaces the rows. The focus stays on its runner, even if his IdNr has changed.
void FillCardGrid(TZNGridView& view, const std::vector<TCardRow>& rows,
                  const std::function<bool(const TCardRow&)>& isWanted);
void UpdateFocusedCard(TZNGridView& view, const TChipSatz& card, const TWKZeit& ziel);
std::optional<TListedCard> FocusedCard(const TZNGridView& view);

// The tables of a window that lists cards, opened when they are first needed.
class TCardTablesOfForm {
public:
    explicit TCardTablesOfForm(QWidget* form) : form_(form) {}

    bool RunShowingErrors(const std::function<void(TCardTables& db)>& work);
    void Close() { db_.reset(); }

private:
    QWidget* form_;
    std::optional<TCardTables> db_;
};
