// The groups of options that the dialogs of several imports of teams have.
#pragma once

#include "framework/config/ImportHandler.h"
#include "imports/ImportChoice.h"

// Its value is a TImportAction.
void AddTeamActionChoice(TImportChoice& choice, TControlPlace to,
                         const QString& caption = "Staffeln");
// As in the last import of entries, but for iaUpdate, which takes all that a file says: people want
// that once, and the next list would undo what the desk has changed.
void PreselectTeamAction(TImportChoice& choice, const TImportHandler& last);
void AddFixedTeamAction(TImportChoice& choice, TControlPlace to); // only says that none is added
void AddTeamIdentChoice(TImportChoice& choice,
                        TControlPlace to); // Teiln::StartNr or Teiln::EntryIdNr
// As in the last import. In the other format it is what such files have: XML knows no start
// numbers.
void PreselectTeamIdent(TImportChoice& choice, const TImportHandler& last, bool isXML);

enum TUseOrNew { ccUse, ccNeu };
void AddClubChoice(TImportChoice& choice, TControlPlace to);
void AddKatChoice(TImportChoice& choice, TControlPlace to);
void AddFixedKatChoice(TImportChoice& choice, TControlPlace to); // only says that the classes stay

// Tells it and aborts when no archive is chosen, or it can't be opened.
void CheckArchiv(QWidget* dialog);
