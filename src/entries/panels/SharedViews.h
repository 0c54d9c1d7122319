// The grids and settings that the entry window and the archive's window have in common.
#pragma once

#include "framework/work/BaseWork.h"

// --- Lists to choose from: their columns and order ---

void SetUpClubListe(TZNGridView& view);
void SetUpKatTypListe(TZNGridView& view);

// --- Views ---

// Adds a view with its own tab to the window's grid, with the options of the first view. Call
// AttachView() for it.
TZNGridView* AddWorkView(TBaseWorkForm& form, const char* name, const char* level,
                         const QString& caption);
// Shows the text of an address in a column that contains its number.
void ShowAsAdresse(TZNGridColumn& column, TDataSet& adressDB, bool withName);
void AddClubMainColumns(TZNGridView& view);
// Adds the columns of a club's three addresses, and of its extra fields.
void AddClubDetailColumns(TZNGridView& view, TDataSet& adressDB, TColumnVisibility visibility);
// A click on the header of the column Ort sorts by the abbreviation too.
void EnableSortByOrtAndAbk(TZNGridView& view);

// --- Order of teams or runners, who have a club and a class ---

void FillGroupBy(TZNCombobox& choice);
void GroupByChoice(TZNGridView& view, const TZNCombobox& choice);
TZNSortModeCombo* AddSortModeCombo(TZNGroupbox* group, const char* name);
void SetClubAndKatSortMode(TZNGridView& view, bool byDisplay);

TZNCheckbox* AddArchivQuickLoadBox(TZNGroupbox* group);
