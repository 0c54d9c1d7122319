// The layouts of a report window as the user sees them: the box with their names, and the commands
// beside it. A window has two, for the layouts of the lines and for those of the labels.
#pragma once

#include "framework/controls/edits/ZNCombobox.h"
#include "reports/model/ReportLayouts.h"

class TReportLayoutBox {
public:
    // Native texts.
    struct TTexts {
        const char* WrongVersion; // the shipped layouts take the place of the user's
        const char* Damaged;      // the same; the name of the file with the user's follows
        const char* WrongDefault; // the shipped ones can't be read either
        const char* NoDefault;
        const char* AskReset;
        const char* NewLayouts;
    };
    TReportLayoutBox(TReportLayouts& layouts, TZNCombobox& namen, const TTexts& texts);

    // --- For the window. The layout in use is the one of the last time. ---

    bool Read();        // also fills the box; false when it can't be read
    void
    ReplaceByShippedLayouts(); // after that: takes what ships, and aborts when there is nothing
    bool InsertNewShippedLayouts(); // that ship since; the user is told. True: read it again

    // --- Commands. They tell what goes wrong, and abort where nothing was changed. ---

    void SwitchToChosenLayout(); // the one that the box shows
    void RefreshLayout();
    void AddNewLayout();
    void Delete();
    void Reset();

private:
    QWidget* Form() const { return layouts_.ReportForm; }
    void FillNamen();
    void CheckLayout(bool ok); // shows its name, or goes back to the first one
    void AbortIfNotSaved(bool saved);

    TReportLayouts& layouts_;
    TZNCombobox& namen_;
    const TTexts texts_;
};
