#include "courses/windows/QVBahnKategorien.h"

#include "courses/import/Varianten.h"
#include "courses/rules/BahnChecks.h"
#include "data/competition/QVWKDaten.h"
#include "data/rules/TableChanges.h"
#include "data/schema/QVTables.h"
#include "framework/grid/GridCells.h"
#include "framework/work/SpaltenCheck.h"
#include "tables/dataset/FilterText.h"

TQVBahnKategorienForm::TQVBahnKategorienForm(QWidget* owner)
    : TBahnWorkForm(owner, "QVBahnKategorienForm", "Zuordnung Kategorie - Bahn", 3070, Kat::Table) {
    DisableInsertAndDelete();
    WorkDB.SetFilter(FilterText(Kat::KatNr, ReserveKatNr, "<>"));
    WorkDB.SetFiltered(true);

    tvBahnenListe = AddLookupView("tvBahnenListe", BahnenDB);
    tvBahnenListe->NoDataText = "Keine Bahnen gefunden";
    tvBahnenListe->AddColumns({{Bahnen::BahnNr, "Nr", 50},
                               {Bahnen::Bez, "Bahn", 180},
                               {Bahnen::SimpleModus, "QV_SimpleMode", 110}});

    TZNGridView& view = *tvWorkGridDB;
    view.NoDataText = "Keine Kategorien gefunden. Legen Sie diese unter \"Meldungen\" an.";
    view.AddColumns(
        {{Kat::KatNr, "Nr", 45}, {Kat::KatKurz, "Kurz", 70}, {Kat::KatLang, "Lang", 130}});
    for (TZNGridColumn* column : view.VisibleColumns()) column->Editing = column->Focusing = false;
    view.Column(Kat::KatNr).SetSortOrder(soAscending);
    for (int leg = 1; leg <= MaxLegs; ++leg) AddLegColumn(leg);
    view.AddColumn({Kat::AnzL, "", 40, cvInternal});
    BlockCellsWithoutLeg([&view](TGridRecord row) { return view.Value(row, Kat::AnzL).toInt(); });

    WorkDB.AfterEdit = [this](TDataSet&) { legsBefore_.reset(); };
    view.OnFocusedColumnChanged = [this] { legsBefore_.reset(); };
    view.OnEditValueChanged = [this, changed = view.OnEditValueChanged](TZNGridColumn& column) {
        changed(column);
        if (column.Tag == 1) UpdateBahnenOfLaterLegs();
    };
}

void TQVBahnKategorienForm::AddLegColumn(int leg) {
    TZNGridColumn& column =
        tvWorkGridDB->AddColumn({Kat::BahnNr(leg), QString::number(leg), 100, cvShown,
                                 LookupCells(*tvBahnenListe, Bahnen::BahnNr, Bahnen::Bez)});
    column.Tag = leg;
    column.HeaderAlignment = Qt::AlignHCenter;
    column.SetSortByDisplayText(true);
    column.OnGetDisplayText = [&column](TGridRecord row, QString& text) {
        const QVariant bahnNr = column.View().Value(row, column);
        if (text.isEmpty() && !bahnNr.isNull()) text = "??? " + bahnNr.toString();
    };
}

// Reads leg 1's new course from the cell editor, since the field doesn't have it yet.
void TQVBahnKategorienForm::UpdateBahnenOfLaterLegs() {
    IGridEditor* editor = tvWorkGridDB->Editor();
    if (!editor || WorkDB.State() != dsEdit) return;
    if (!legsBefore_) legsBefore_ = GetKatBahnen(WorkDB).BahnNrs;
    const auto* edit = qobject_cast<QLineEdit*>(editor->Widget());
    const bool isChosen = !editor->EditValue().isNull() && !(edit && edit->text().isEmpty());
    const TBahnDefs bahnen = ReadBahnDefs(BahnenDB);
    const auto chosen = isChosen ? bahnen.find(editor->EditValue().toInt()) : bahnen.end();
    const QList<int> legs =
        chosen != bahnen.end() ? BahnNrsAfterFirstLegChange(*legsBefore_, *chosen) : *legsBefore_;
    for (int leg = 2; leg <= legs.size(); ++leg) {
        const int bahnNr = legs[leg - 1];
        WorkDB.FieldByName(Kat::BahnNr(leg)).SetValue(bahnNr == KeineBahn ? QVariant() : bahnNr);
    }
}

// The new course may be the former one under another name. Then its variants must keep the numbers
// on the printed maps.
void TQVBahnKategorienForm::CopyVarianteNumbersOfFormerBahn(const TBahnDefs& bahnen) {
    TTableCursor kats(WorkDB);
    for (const int leg : GetKatBahnen(WorkDB).LegNumbers()) {
        const TField& bahnNr = WorkDB.FieldByName(Kat::BahnNr(leg));
        const TBahnDef bahn = bahnen.value(bahnNr.AsInteger());
        const TBahnDef former = bahnen.value(bahnNr.OldValue().toInt());
        if (bahn.SimpleModus && former.SimpleModus && IsBahnUnused(bahn.BahnNr, kats)) {
            CopyVarianteNumbers(bahn.BahnNr, former.BahnNr, BahnTeilDB);
        }
    }
}

void TQVBahnKategorienForm::ValidateRecord() {
    TSpaltenCheck check(*this, *tvWorkGridDB);
    BahnenDB.Refresh();
    const TBahnDefs bahnen = ReadBahnDefs(BahnenDB);
    CheckAndConfirmKatBahnen(check, WorkDB, bahnen);
    CopyVarianteNumbersOfFormerBahn(bahnen);
    if (AktWK()) ConfirmWrongMaps(check, WorkDB, *AktWK());
    WarnIfChipsRead(this);
}
