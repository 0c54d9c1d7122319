// Parts of the lists of fees: the lines of a bill, and blank receipts to be filled in by hand.
#pragma once

#include "entries/rules/Rechnung.h"
#include "reports/window/BaseReport.h"

constexpr auto MietChipText = "Leihgebuehr fuer Chips"; // German, not translated

// Writes entry fees, other items, sum, paid amount and open amount as lines of layout 1.
void WriteRechnung(TZNReportWriter& report, const TRechnung& rechnung);
int CountRechnungLines(const TRechnung& rechnung);
// If the team has rented cards, writes their price into `zeile`.
void WriteMietChipBetrag(ILabelFields& zeile, const TMldStaffel& staffel);

// Adds the menu item "Leere Quittungen", which prints blank receipts. Declare the object as a
// member of the window.
class TLeereQuittungen {
public:
    explicit TLeereQuittungen(TBaseReportForm& form);

    TZNMenuItem* miQuittungLeer;

    // Call it in the window's WriteLabels(). Returns false if the user hasn't asked for blank
    // receipts. Otherwise writes them with the competition's name. Fields that `fill` doesn't set
    // get dots.
    bool WriteLabels(const std::function<void(ILabelPrint& label)>& fill = {}) const;

private:
    void miQuittungLeerClick();

    TBaseReportForm& form_;
    int AnzLeereLabels = 0; // last number that the user has entered
    bool PrintingLeereLabels = false;
};
