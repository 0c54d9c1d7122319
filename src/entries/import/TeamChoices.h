// Groups of radio buttons for the dialogs that import teams.
#pragma once

#include "framework/config/ImportHandler.h"
#include "imports/ImportChoice.h"

// The value of the choice is a TImportAction.
void AddTeamActionChoice(TImportChoice& choice, TControlPlace to,
                         const QString& caption = "Staffeln");
// Selects the action of the last entry import. Instead of iaUpdate, selects iaAddUpdate, since
// iaUpdate would undo changes that users have made in this program.
void PreselectTeamAction(TImportChoice& choice, const TImportHandler& last);
// Adds a disabled button which says that no teams are added.
void AddFixedTeamAction(TImportChoice& choice, TControlPlace to);
// The value of the choice is Teiln::StartNr or Teiln::EntryIdNr.
void AddTeamIdentChoice(TImportChoice& choice, TControlPlace to);
// Selects the field by which the last import has identified teams. If the last file had another
// format, selects the entry id for XML, which contains no start numbers, otherwise the start
// number.
void PreselectTeamIdent(TImportChoice& choice, const TImportHandler& last, bool isXML);

enum TUseOrNew { ccUse, ccNeu };
void AddClubChoice(TImportChoice& choice, TControlPlace to);
void AddKatChoice(TImportChoice& choice, TControlPlace to);
// Adds a disabled button which says that existing classes stay.
void AddFixedKatChoice(TImportChoice& choice, TControlPlace to);

// Shows a message and aborts if no archive is chosen or it can't be opened.
void AbortIfArchivUnusable(QWidget* dialog);
