#include "data/schema/FieldNames.h"
#include "entries/rules/KatLaeufer.h"
#include "entries/rules/MoveKat.h"
#include "entries/window/OLMoveKat.h"
#include "entries/window/QVMldTeilnehmer.h"
#include "framework/basics/ZNML.h"
#include "framework/controls/forms/AllgemeinForms.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/work/VerlustFrage.h"

void TQVMldTeilnehmerForm::miMoveKatClick() {
    if (!CheckGeaendert()) return;
    const TFormPtr dialog(CreateForm<TOLMoveKatForm>(this, KlKatDB));
    CopyFormIcon(miMoveKat, dialog.get());
    if (dialog->ShowModal() != mrOk) return;
    {
        TOwnTable kat(KlKatDB);
        if (!kat.Locate(Kat::KatNr, dialog->KatNrNAch)) return; // another PC has deleted it
        const TVerluste verluste =
            KatLaeuferVerluste(*AktWK(), kat, StaffelnOf(WorkDB, dialog->KatNrVon));
        if (!FrageVerlust(
                this, "Kategorien zusammenlegen",
                "Die neue Kategorie hat weniger Laeufer.\\\\nSollen die Staffeln trotzdem "
                "verschoben werden?",
                verluste.Text())) {
            return;
        }
    }
    int moved = 0;
    bezahlteVorher_ = ReadBezahlte(*AktWK());
    ChangeStaffeln([&](TStaffelTables& staffeln) {
        TOwnTable kat(KlKatDB);
        if (!kat.Locate(Kat::KatNr, dialog->KatNrNAch)) return; // another PC has deleted it
        moved = MoveKategorie(staffeln, dialog->KatNrVon, kat);
    });
    if (moved == 0) return ShowMeldung(this, windowTitle(), "Keine Staffeln gefunden");
    RefreshData();
    ShowMeldung(this, "Kategorien zusammenlegen",
                MLText("Anzahl Staffeln, die verschoben wurden:") + ' ' + QString::number(moved));
    AskBezahlte();
}
