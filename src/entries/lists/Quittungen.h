// What the fees of teams and the statements of clubs share: the lines of a bill, and receipts that
// are printed blank, to be filled in by hand.
#pragma once

#include "entries/rules/Rechnung.h"
#include "reports/window/BaseReport.h"

constexpr auto MietChipText = "Leihgebuehr fuer Chips"; // native

// Entry fees, what else is owed, sum, paid and open amount, as lines of layout 1.
void WriteRechnung(TZNReportWriter& report, const TRechnung& rechnung);
int CountRechnungLines(const TRechnung& rechnung);
// Into the line of a team: what its rented chips cost, if it has any.
void WriteMietChipBetrag(ILabelFields& zeile, const TMldStaffel& staffel);

// A member of the window, to whose menu it adds its item.
class TLeereQuittungen {
public:
    explicit TLeereQuittungen(TBaseReportForm& form);

    TZNMenuItem* miQuittungLeer;

    // For the window's WriteLabels; false unless blank ones are being printed. Each gets dots in
    // all its fields and the name of the competition, and then goes to fill.
    bool WriteLabels(const std::function<void(ILabelPrint& label)>& fill = {}) const;

private:
    void miQuittungLeerClick();

    TBaseReportForm& form_;
    int AnzLeereLabels = 0; // asked for last
    bool PrintingLeereLabels = false;
};
