// Groups of radio buttons for the dialogs that import teams.
#pragma once

#include "framework/config/ImportHandler.h"
#include "imports/ImportChoice.h"

// The value of the choice is a TImportAction.
void AddTeamActionChoice(TImportChoice& choice, TControlPlace to,
                         const QString& caption = "Staffeln");
// Selects the action of the last entry import. If that was iaUpdate, selects iaAddUpdate instead,
// which replaces only the values that have changed in the file since then.
void PreselectTeamAction(TImportChoice& choice, const TImportHandler& last);
// Adds a disabled button which says that no teams are added.
void AddTeamActionChoiceDisabled(TImportChoice& choice, TControlPlace to);
// The value of the choice is Teiln::StartNr or Teiln::EntryIdNr.
void AddTeamIdentChoice(TImportChoice& choice, TControlPlace to);
// Selects the field by which the last import identified teams, if it read the same format.
// Otherwise selects the entry id for XML, which has no bib numbers, and the bib number for CSV.
void PreselectTeamIdent(TImportChoice& choice, const TImportHandler& last, bool isXML);

enum TUseOrNew { ccUse, ccNeu };
void AddClubActionChoice(TImportChoice& choice, TControlPlace to);
void AddKatActionChoice(TImportChoice& choice, TControlPlace to);
// Adds a disabled button which says that existing classes stay.
void AddKatActionChoiceDisabled(TImportChoice& choice, TControlPlace to);

// Shows a message and aborts if no archive is chosen or it can't be opened.
void AbortIfArchivUnusable(QWidget* dialog);
