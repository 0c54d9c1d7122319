// The archive's clubs. Their addresses are edited in the club panel.
#include "archive/window/OLArchivBearbeiten.h"
#include "data/rules/TableChanges.h"
#include "entries/panels/SharedViews.h"
#include "entries/rules/MldChecks.h"

void TOLArchivBearbeitenForm::BuildClubView() {
    tvClubDB = AddWorkView(*this, "tvClubDB", "WorkGridLevelClub", "Vereine");
    TZNGridView& view = *tvClubDB;
    AttachView(view);
    view.NoDataText = "Keine Vereine gefunden";
    view.SetDataSet(&ClClubDB);
    AddClubMainColumns(view);
    AddClubDetailColumns(view, AdressDB, cvShown);
    EnableSortByOrtAndAbk(view);
    ClClubDB.OnStore = [this](const TStore& store) { StoreClubAndAdresse(store); };
}

void TOLArchivBearbeitenForm::CheckClub() {
    TSpaltenCheck check(*this, *tvClubDB);
    CheckClubNrAndName(check, ClClubDB, WorkDB);
}

void TOLArchivBearbeitenForm::StoreClubAndAdresse(const TStore& store) {
    TTableCursor clubs(ClClubDB), addresses(AdressDB);
    TTableTransaction transaction({&clubs, &addresses});
    spClub->SaveInOpenTransaction(clubs, addresses, [&] {
        store();
        transaction.Commit();
    });
}
