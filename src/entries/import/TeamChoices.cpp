#include "entries/import/TeamChoices.h"

#include "data/competition/ArchivDaten.h"
#include "data/schema/FieldNames.h"
#include "framework/basics/ZNML.h"
#include "framework/config/QVAppCfg.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/dialogs/BaseDlg.h"

void AddTeamActionChoice(TImportChoice& choice, TControlPlace to, const QString& caption) {
    choice.AddTo(to, "gb_Teiln", caption,
                 {{"rb_TeilnAddUpdate", "Hinzufuegen und aendern", iaAddUpdate},
                  TImportChoice::DeletingButton("rb_TeilnNeu", iaNeu),
                  {"rb_TeilnAddAlle", "Alle neu hinzufuegen", iaAddAlle},
                  {"rb_TeilnUpdate", "Nur vorhandene aendern", iaUpdate},
                  {"rb_TeilnAdd", "Nur neue hinzufuegen", iaAdd}});
}

void PreselectTeamAction(TImportChoice& choice, const TImportHandler& last) {
    choice.SelectOrDefault(last.ImportAction == iaUpdate ? iaAddUpdate : last.ImportAction);
}

void AddTeamActionChoiceDisabled(TImportChoice& choice, TControlPlace to) {
    choice.AddTo(to, "gb_Teiln", "Staffeln",
                 {{"rb_TeilnUpdate", "Nur vorhandene aendern", iaUpdate}});
    FindPart(choice.Group, "rb_TeilnUpdate")->setEnabled(false);
    choice.Group->Items->addStretch();
}

void AddTeamIdentChoice(TImportChoice& choice, TControlPlace to) {
    choice.AddTo(to, "gb_TeilnIdent", "Staffeln identifizieren mit",
                 {{"rb_IdentStartNr", "Startnummer", Teiln::StartNr},
                  {"rb_IdentEntryIdNr", "Melde Id", Teiln::EntryIdNr}});
}

void PreselectTeamIdent(TImportChoice& choice, const TImportHandler& last, bool isXML) {
    const bool isLastFormat =
        !last.ImportIdentField.isEmpty() && isXML == (last.ImportTyp == TExportTyp::XML);
    choice.SelectOrDefault(isLastFormat ? last.ImportIdentField
                           : isXML      ? Teiln::EntryIdNr
                                        : Teiln::StartNr);
}

void AddClubActionChoice(TImportChoice& choice, TControlPlace to) {
    choice.AddTo(to, "gb_Club", "Vereine",
                 {{"rb_ClubUse", "Vorhandene benutzen", ccUse},
                  TImportChoice::DeletingButton("rb_ClubNeu", ccNeu)});
}

void AddKatActionChoice(TImportChoice& choice, TControlPlace to) {
    choice.AddTo(to, "gb_Kat", "Kategorien",
                 {{"rb_KatUse", "Vorhandene benutzen", ccUse},
                  TImportChoice::DeletingButton("rb_KatNeu", ccNeu)});
}

void AddKatActionChoiceDisabled(TImportChoice& choice, TControlPlace to) {
    choice.AddTo(to, "gb_Kat", "Kategorien", {{"rb_KatUse", "Vorhandene benutzen", ccUse}});
    FindPart(choice.Group, "rb_KatUse")->setEnabled(false);
}

void AbortIfArchivUnusable(QWidget* dialog) {
    if (AppCfg().LastArchivVerz.isEmpty()) ShowFehlerAbort(dialog, "Kein Archiv ausgewaehlt");
    TArchivDaten().Create(AppCfg().LastArchivVerz);
}
