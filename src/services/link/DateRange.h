// From one day to another, as searches and downloads ask for it.
#pragma once

#include "framework/controls/AddControls.h"
#include "framework/controls/edits/ZNDateEdit.h"

class IniFile;

struct TDateRange {
    QDate From, To; // both belong to it; an invalid one leaves it open

    static TDateRange ThisYear();
    bool Contains(QDate day) const; // an invalid day lies in every range

    // "FromDate" and "ToDate"; what the file lacks stays as it is.
    void Read(const IniFile& ini, const QString& section);
    void Write(IniFile& ini, const QString& section) const;
};

// A member of the window; the controls are the window's.
struct TDateRangeEdits {
    void AddTo(TControlPlace row, const QString& fromCaption, const QString& toCaption);

    TDateRange Value() const { return {fld_AnfDatum->Date(), fld_EndeDatum->Date()}; }
    void Show(const TDateRange& range);
    QString OptionText() const; // for the protocol: "Von 01.03.2024 bis Alle"

    TZNLabel* lbl_AnfDatum = nullptr;
    TZNDateEdit* fld_AnfDatum = nullptr;
    TZNLabel* lbl_EndeDatum = nullptr;
    TZNDateEdit* fld_EndeDatum = nullptr;
};
