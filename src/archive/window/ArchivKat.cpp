// The archive's classes. Their types are edited in the panel beside them.
#include "archive/window/OLArchivBearbeiten.h"
#include "data/rules/TableChanges.h"
#include "entries/panels/SharedViews.h"
#include "entries/rules/MldChecks.h"
#include "framework/grid/GridCells.h"

void TOLArchivBearbeitenForm::BuildKatView() {
    TZNGridView* types = AddLookupView("tvKatTypListe", KatTypListeDB);
    SetUpKatTypListe(*types);

    tvKatDB = AddWorkView(*this, "tvKatDB", "WorkGridLevelKat", "Kategorien");
    TZNGridView& view = *tvKatDB;
    AttachView(view);
    view.NoDataText = "Keine Kategorien gefunden";
    view.SetDataSet(&KlKatDB);
    view.AddColumns({
        {ArKat::KatNr, "Nr", 55, cvShown, IntegerCells(8)},
        {ArKat::KatKurz, "Kurz", 80},
        {ArKat::KatLang, "Lang", 110},
        {ArKat::Startgeld, "", 75, cvShown, CurrencyCells()},
        {ArKat::KatDoResult, "Class_Classified", 75},
        {ArKat::Maennlich, "Geschlecht", 80, cvShown,
         ChoiceCells({{true, "M_Male"}, {false, "W_Female"}})},
        {ArKat::AlterVon, "Alter von", 70, cvShown, IntegerCells(2)},
        {ArKat::AlterBis, "Alter bis", 70, cvShown, IntegerCells(2)},
        {ArKat::Startgeld2, "Start_Fee2", 85, cvShown, CurrencyCells()},
        {ArKat::KatTyp1, "Cat_type", 90, cvShown, LookupCells(*types, KatTyp::IdNr, KatTyp::Name)},
    });
    view.Column(ArKat::KatNr).SetSortOrder(soAscending);
    view.Column(ArKat::KatTyp1).Properties().ImmediatePost = true;
    KlKatDB.OnStore = [this](const TStore& store) { StoreKatAndKatTyp(store); };
}

void TOLArchivBearbeitenForm::CheckAndConfirmKat() {
    TSpaltenCheck check(*this, *tvKatDB);
    CheckKatFelder(check, KlKatDB, WorkDB);
    if (KlKatDB.FieldByName(ArKat::Startgeld).AsFloat() == 0 &&
        !check.Confirm("Kategorien", "Diese Kategorie zahlt kein Startgeld?")) {
        check.FocusFieldAndAbort(ArKat::Startgeld);
    }
    spKatTyp->Check();
}

void TOLArchivBearbeitenForm::StoreKatAndKatTyp(const TStore& store) {
    TTableCursor classes(KlKatDB), types(KatTypListeDB);
    TTableTransaction transaction({&classes, &types});
    spKatTyp->SaveInOpenTransaction(types, [&] {
        store();
        transaction.Commit();
    });
}
