// A period of days, for searches and downloads.
#pragma once

#include "framework/controls/AddControls.h"
#include "framework/controls/edits/ZNDateEdit.h"

class IniFile;

struct TDateRange {
    QDate From, To; // inclusive; an invalid date means no limit

    static TDateRange ThisYear();
    bool MayContain(QDate day) const; // true for an invalid day

    // Reads "FromDate" and "ToDate". A date that isn't in the file stays unchanged.
    void Read(const IniFile& ini, const QString& section);
    void Write(IniFile& ini, const QString& section) const;
};

// Declare it as a member of a window. The window owns the controls.
struct TDateRangeEdits {
    void AddTo(TControlPlace row, const QString& fromCaption, const QString& toCaption);

    TDateRange Value() const { return {fld_AnfDatum->Date(), fld_EndeDatum->Date()}; }
    void Show(const TDateRange& range);
    QString RangeText() const; // for the protocol: "Von 01.03.2024 bis Alle"

    TZNLabel* lbl_AnfDatum = nullptr;
    TZNDateEdit* fld_AnfDatum = nullptr;
    TZNLabel* lbl_EndeDatum = nullptr;
    TZNDateEdit* fld_EndeDatum = nullptr;
};
