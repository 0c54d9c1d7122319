#include "courses/windows/QVBahnPosReserv.h"

#include "courses/rules/BahnChecks.h"
#include "framework/basics/ZNML.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/grid/GridCells.h"
#include "framework/work/SpaltenCheck.h"

TQVBahnPosReservForm::TQVBahnPosReservForm(QWidget* owner)
    : TBahnWorkForm(owner, "QVBahnPosReservForm", "Ersatzposten", 5110, PosReserv::Table) {
    UseAutoIncIdNr = true;
    TZNGridView& view = *tvWorkGridDB;
    view.NoDataText = "Keine Ersatzposten definiert";
    view.AddColumns({
        {PosReserv::IdNr, "Eingabereihenfolge", 130},
        {PosReserv::CodeNr, "Original-Codenr", 130, cvShown, IntegerCells(4)},
        {PosReserv::ReserveCodeNr, "Ersatz-Codenr", 130, cvShown, IntegerCells(4)},
    });
    view.Column(PosReserv::IdNr).Editing = view.Column(PosReserv::IdNr).Focusing = false;
    view.Column(PosReserv::CodeNr).SetSortOrder(soAscending);
}

void TQVBahnPosReservForm::AfterCreate() {
    txDeleteConfirm = MLText("Posten wirklich loeschen?");
}

void TQVBahnPosReservForm::ValidateRecord() {
    TSpaltenCheck check(*this, *tvWorkGridDB);
    if (!ConfirmPosReservAndTestUnique(check, WorkDB, PosbesDB)) {
        ShowMeldung(this, "Warnung",
                    "Einige Posten haben mehrere Ersatzposten bzw. der gleiche Ersatzposten wird "
                    "mehrfach verwendet.");
    }
    if (NeedsChipRecheck(WorkDB)) WarnIfChipsRead(this);
}
