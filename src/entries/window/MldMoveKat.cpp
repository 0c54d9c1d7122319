#include "data/schema/FieldNames.h"
#include "entries/rules/KatLaeufer.h"
#include "entries/rules/MoveKat.h"
#include "entries/window/OLMoveKat.h"
#include "entries/window/QVMldTeilnehmer.h"
#include "framework/basics/ZNML.h"
#include "framework/controls/forms/AllgemeinForms.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/work/ConfirmVerluste.h"

void TQVMldTeilnehmerForm::AskAndMoveTeamsOfKat() {
    if (!CheckGeaendert()) return;
    const TFormPtr dialog(CreateForm<TOLMoveKatForm>(this, KlKatDB));
    CopyFormIcon(miMoveKat, dialog.get());
    if (dialog->ShowModal() != mrOk) return;
    {
        TTableCursor kat(KlKatDB);
        if (!kat.Locate(Kat::KatNr, dialog->KatNrNach)) return; // another PC has deleted it
        const auto isMoved = TeamFilterForKat(WorkDB, dialog->KatNrVon);
        const TVerluste verluste = VerlusteIfAdjustedToKat(*AktWK(), kat, isMoved);
        const int count = CountStaffelnWithZiel(
            *AktWK(), [&](int katNr) { return katNr == dialog->KatNrVon; }, 1);
        QStringList texts{
            ChangedResultsWarning(count, dialog->KatNrVon, dialog->KatNrNach, KlKatDB),
            WrongMapsWarning(*AktWK(), dialog->KatNrVon, dialog->KatNrNach, isMoved)};
        texts.removeAll(QString());
        const char* const question =
            verluste.IsEmpty() ? "Sollen die Staffeln trotzdem verschoben werden?"
                               : "Die neue Kategorie hat weniger Laeufer.\\\\nSollen die Staffeln "
                                 "trotzdem verschoben werden?";
        const bool isHarmless = verluste.IsEmpty() && texts.isEmpty();
        texts += VerlusteQuestionText(question, verluste.Text());
        if (!isHarmless && !FrageNein(this, "Kategorien zusammenlegen", texts.join('\n'))) return;
    }
    int moved = 0;
    const auto move = [&](TStaffelTables& staffeln) {
        TTableCursor kat(KlKatDB);
        if (!kat.Locate(Kat::KatNr, dialog->KatNrNach)) return; // another PC has deleted it
        moved = MoveAndAdjustTeamsToKat(staffeln, dialog->KatNrVon, kat);
    };
    RunWithTeamFollowUpOrAbort(move);
    if (moved == 0) return ShowMeldung(this, windowTitle(), "Keine Staffeln gefunden");
    RefreshData();
    tvWorkGridDB->ReapplyOrder(); // a grouped view then shows the teams below their new class
    QString text = MLText("Anzahl Staffeln, die verschoben wurden:") + ' ' + QString::number(moved);
    const TMeldungen meldungen(KatDB, ClubDB, WorkDB, nullptr);
    const TMldKat* const kat = meldungen.FindKat(dialog->KatNrNach);
    const QStringList doppelte = kat ? DuplicateTeamNames(kat->Staffeln) : QStringList();
    if (!doppelte.isEmpty()) text += '\n' + MLText("Doppelte Namen:") + ' ' + doppelte.join(", ");
    ShowMeldung(this, "Kategorien zusammenlegen", text);
}
