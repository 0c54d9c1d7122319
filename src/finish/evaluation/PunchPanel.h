// The punches of one card with its finish and result code, to be corrected.
//
// Missing controls stand among the punches, in red and without a time: one that gets a time is a
// punch. Nothing is stored here.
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
    const std::optional<TChipSatz>& Card() const { return card_; } // as it was shown

    // At the focused row.
    void InsertPunch(); // before it
    void DeletePunch();
    void CreditPunch(); // a missing control counts, without a time

    // Goes to the first punch that lacks its code or time, and returns that column; else null.
    TZNGridColumn* FocusIncompletePunch();
    TCardCorrection Correction() const;

private:
    TTeilnStempelList Rows() const; // with what was typed
    void ShowRows(const TTeilnStempelList& rows, int focusedRow);
    void ChangeRows(const std::function<bool(TTeilnStempelList& rows, int row)>& change);
    QString InfoOf(const TTeilnStempel& punch) const;

    std::optional<TChipSatz> card_;
    TTeilnStempelList rows_;
    int ziel_ = Zeit::Keine; // as it was shown: typed once more it corrects nothing
    bool isShowing_ = false, isNCKenChosen_ = false;
};
