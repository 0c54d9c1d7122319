// A search field above the selection of a report window. Typing goes to the first row that begins
// with the text in the sorted column, and its button to the next one.
#pragma once

class TZNGridView;
class TZNMenuPanel;
class TZNTextEdit;

TZNTextEdit* AddAuswahlSearch(TZNMenuPanel* panel, TZNGridView& view);
