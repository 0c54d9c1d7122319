/*
 * Sets up grid views for clubs, class types and addresses, and the grouping and sorting of teams
 * or runners. Most of the work is done by callbacks that the grid runs later, to build a cell's
 * text or to handle a click on a header. They hold references to the view, the column or the
 * address table, so these must live as long as the callbacks can run.
 */
#include "entries/panels/SharedViews.h"

#include "data/rules/names/LookupTexts.h"
#include "data/schema/FieldNames.h"
#include "framework/basics/ZNML.h"
#include "framework/controls/AddControls.h"
#include "framework/controls/forms/AllgemeinForms.h"
#include "framework/grid/GridCells.h"
#include "framework/grid/GridRoutines.h"

// --- Lists to choose from ---

void SetUpClubListe(TZNGridView& view) {
    view.AddColumns(
        {{Club::ClubNr, "Nr", 60}, {Club::Abk, "", 80, cvHidden}, {Club::Ort, "Verein", 220}});
    TZNGridColumn& ort = view.Column(Club::Ort);
    // Reads Abk from its hidden column, so that column must stay in the view although nobody sees
    // it.
    ort.OnGetDisplayText = [&view](TGridRecord record, QString& text) {
        text = FormatClubOrtAbk(text, view.Value(record, Club::Abk).toString());
    };
    // The order follows the combined text that the user sees, not the bare field Ort.
    ort.SetSortByDisplayText(true);
    ort.SetSortOrder(soAscending);
}

void SetUpKatTypListe(TZNGridView& view) {
    view.NoDataText = "Keine Kategorientypen definiert";
    view.AddColumns({{KatTyp::IdNr, "Nr", 60}, {KatTyp::Name, "Bezeichnung", 200}});
    view.Column(KatTyp::IdNr).SetSortOrder(soAscending);
}

// --- Views ---

TZNGridView* AddWorkView(TBaseWorkForm& form, const char* name, const char* level,
                         const QString& caption) {
    TZNGridView* view = form.WorkGrid->AddView(name);
    form.WorkGrid->AddLevel(level, caption, view);
    view->Options = form.tvWorkGridDB->Options;
    // Must follow the copy of the options, which would overwrite it.
    view->Options.Footer = false;
    return view;
}

void ShowAsAdresse(TZNGridColumn& column, TDataSet& adressDB, bool withName) {
    // The cell holds the address's number but shows its text, so typing into it would make no
    // sense.
    column.Editing = false;
    column.Alignment = Qt::AlignLeft;
    column.OnGetDisplayText = [&column, &adressDB, withName](TGridRecord record, QString& text) {
        // While the address table is closed, the cell stays empty and no lookup is tried.
        text = adressDB.Active()
                   ? GetAdressText(column.View().Value(record, column), adressDB, withName)
                   : QString();
    };
}

void AddClubMainColumns(TZNGridView& view) {
    view.AddColumns({
        {Club::ClubNr, "Nr", 70, cvShown, IntegerCells(7)},
        {Club::Ort, "Vereinsname", 160},
        {Club::Abk, "", 90},
        {Club::Nat, "", 45},
        {Club::ClubOrt, "Club_Location", 120},
        {Club::Region, "", 100},
    });
}

void AddClubDetailColumns(TZNGridView& view, TDataSet& adressDB, TColumnVisibility visibility) {
    // The field and the caption use the same number: k = 2 gives Club::AdressIdNr(2) and
    // "Club_Address2".
    for (int k = 1; k <= 3; ++k) {
        const QString caption = "Club_Address" + QString::number(k);
        ShowAsAdresse(view.AddColumn({Club::AdressIdNr(k), caption, 160, visibility}), adressDB,
                      true);
    }
    view.AddColumns({
        {Club::Num1, "Club_Num1", 95, visibility},
        {Club::Num2, "Club_Num2", 95, visibility},
        {Club::Text1, "Club_Text1", 100, visibility},
        {Club::Text2, "Club_Text2", 100, visibility},
    });
}

void EnableSortByOrtAndAbk(TZNGridView& view) {
    view.OnHeaderClick = [&view](TZNGridColumn& column, Qt::KeyboardModifiers modifiers,
                                 bool& handled) {
        // For other columns, handled becomes false, which leaves the click to the grid.
        handled = column.FieldName() == Club::Ort;
        if (handled) ToggleSortByBoth(column, view.Column(Club::Abk), modifiers);
    };
}

// --- Order ---

static constexpr struct {
    const char* Caption;
    // Null means no grouping.
    const char* Field;
} Groupings[]{{"- keine -", nullptr}, {"Vereine", Club::ClubNr}, {"Kategorien", Kat::KatNr}};

void FillGroupBy(TZNCombobox& choice) {
    // The items must keep the order of Groupings, because GroupByChoice uses the chosen index for
    // that table. Index 1, "Vereine", groups by Club::ClubNr.
    for (const auto& grouping : Groupings) choice.addItem(MLText(grouping.Caption));
}

void GroupByChoice(TZNGridView& view, const TZNCombobox& choice) {
    // Lives until the end of the function, so it spans the clearing as well as the new grouping.
    const TGridUpdate update(view);
    view.ClearSorting();
    view.ClearGrouping();
    // A combobox without a choice has the index -1. This becomes 0, the entry without grouping.
    const char* const field = Groupings[std::max(choice.currentIndex(), 0)].Field;
    if (field) view.Column(field).SetGroupIndex(0);
}

TZNSortModeCombo* AddSortModeCombo(TZNGroupbox* group, const char* name) {
    return AddLabeled<TZNSortModeCombo>(group, name, "Sortier-Modus",
                                        "Sortier-Modus fuer Kategorien und Vereine");
}

void SetClubAndKatSortMode(TZNGridView& view, bool byDisplay) {
    const TWaitCursor wait;
    const TGridUpdate update(view);
    // The view needs both columns, even if just one of them is shown.
    for (const char* field : {Club::ClubNr, Kat::KatNr}) {
        view.Column(field).SetSortByDisplayText(byDisplay);
    }
}

TZNCheckbox* AddArchivQuickLoadBox(TZNGroupbox* group) {
    return AddCheckbox(
        group, "fld_ArchivQuickLoad", "Schnell oeffnen",
        "Nur fuer sehr grosse Archive aktivieren. Sortieren und Suchen eingeschraenkt!");
}
