// What the entry window and the archive's window have in common in their grids and settings.
#pragma once

#include "framework/work/BaseWork.h"

// --- Lists to choose from: their columns and order ---

void SetUpClubListe(TZNGridView& view);
void SetUpKatTypListe(TZNGridView& view);

// --- Views ---

// A further level of the window's grid, edited like the first one. It is still to be attached.
TZNGridView* AddWorkView(TBaseWorkForm& form, const char* name, const char* level,
                         const QString& caption);
// The column has the number of an address; people see what it says.
void ShowAsAdresse(TZNGridColumn& column, TDataSet& adressDB, bool withName);
// The columns with which a view of clubs begins: number, name and origin.
void AddClubNameColumns(TZNGridView& view);
// Those of a club's three addresses, and the extra fields behind them.
void AddClubAdressColumns(TZNGridView& view, TDataSet& adressDB, TColumnVisibility visibility);
// A click on the head of the place sorts by the abbreviation too.
void EnableOrtAbkSorting(TZNGridView& view);

// --- Order of teams or runners, who have a club and a class ---

void FillGroupBy(TZNCombobox& choice);
void GroupByClubOrKat(TZNGridView& view, const TZNCombobox& choice);
TZNSortModeCombo* AddSortModeCombo(TZNGroupbox* group, const char* name);
void SetSortMode(TZNGridView& view, bool byDisplay);

// The box that opens the archive quickly.
TZNCheckbox* AddArchivQuickLoadBox(TZNGroupbox* group);
