// Adds a search field above the selection of a report window. Typing focuses the first row whose
// text in the sorted column begins with the input. The field's button focuses the next such row.
#pragma once

class TZNGridView;
class TZNMenuPanel;
class TZNTextEdit;

TZNTextEdit* AddAuswahlSearch(TZNMenuPanel* panel, TZNGridView& view);
