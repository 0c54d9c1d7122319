// Offers the layouts of a report or its labels in a combobox. Adds, deletes and resets layouts.
#pragma once

#include "framework/controls/edits/ZNCombobox.h"
#include "reports/model/ReportLayouts.h"

class TReportLayoutBox {
public:
    // German texts for MLText.
    struct TTexts {
        const char* WrongVersion; // the user's layouts are replaced by the shipped ones
        const char* Damaged;      // as WrongVersion; the name of the backup file is appended
        const char* WrongDefault; // the shipped layouts can't be read either
        const char* NoDefault;
        const char* AskReset;
        const char* NewLayouts;
    };
    TReportLayoutBox(TReportLayouts& layouts, TZNCombobox& namen, const TTexts& texts);

    // --- For the window. The current layout is the one that was used last ---

    bool Read();                            // also fills the box; false if the layout can't be read
    void ReplaceUnreadableLayoutsOrAbort(); // call it if Read() fails
    bool IsOutdated() const;                // whether the shipped layouts are newer than the user's
    // Adds the new ones to the user's layouts, and tells the user. Then read the layout again.
    void InsertNewShippedLayouts();

    // --- Commands. They show errors, and abort if nothing was changed ---

    void SwitchToChosenLayout();
    void RefreshOrUseFirstLayout();
    void AddNewLayout();
    void Delete();
    void Reset();

private:
    QWidget* Form() const { return layouts_.ReportForm; }
    void FillNamen();
    void ShowNameOrUseFirstLayout(bool isFound);
    void AbortIfNotSaved(bool saved);

    TReportLayouts& layouts_;
    TZNCombobox& namen_;
    const TTexts texts_;
};
