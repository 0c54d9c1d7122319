// Shows the punches of one card with its finish and result code, and lets the user correct them.
// The panel stores nothing itself.
//
// Missing controls are shown among the punches, in red and without a time. If the user enters a
// time, the control becomes a punch.
#pragma once

#include "finish/cards/CardCorrections.h"
#include "framework/controls/AddControls.h"
#include "framework/controls/edits/ZNWKZeitEdit.h"
#include "framework/grid/ZNGrid.h"

namespace PunchColumn {
constexpr auto PNr = "PNr";
constexpr auto CodeNr = "CodeNr";
constexpr auto Zeit = "Zeit";
constexpr auto Info = "Info";
} // namespace PunchColumn

class TPunchPanel : public TZNMenuPanel {
public:
    TPunchPanel();

    TZNGridView* tvStempel;
    TZNWKZeitEdit* fld_Ziel;
    TZNCombobox* fld_NCKen;

    TEvent<> OnChange; // by the user

    void Show(const std::optional<TChipSatz>& card, const TWKZeit& ziel);
    void SetZielFormat(const TWKZeit& anzeige);
    const std::optional<TChipSatz>& Card() const { return card_; } // as it was passed to Show()

    // Commands for the focused row.
    void InsertPunch(); // above the focused row
    void RemovePunch();
    void CreditPunch(); // counts the missing control as punched, without a time

    // Focuses the first punch that lacks its code or time. Returns the column of the missing value,
    // or null.
    TZNGridColumn* FocusIncompletePunch();
    TCardCorrection Correction() const;

private:
    TTeilnStempelList Rows() const; // with the user's changes
    void ShowRows(const TTeilnStempelList& rows, int focusedRow);
    void ChangeRows(const std::function<bool(TTeilnStempelList& rows, int focusedRow)>& change);
    QString InfoOf(const TTeilnStempel& punch) const;

    std::optional<TChipSatz> card_;
    TTeilnStempelList rows_;
    int ziel_ = Zeit::Keine; // as shown; typing the same time again is no correction
    bool isShowing_ = false, isNCKenChosen_ = false;
};
