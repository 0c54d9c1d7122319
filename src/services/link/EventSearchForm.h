// The base of the settings dialogs that search for an event of a club. Remembers the dates of the
// last search.
#pragma once

#include "services/link/DateRange.h"
#include "services/link/LinkCfgForm.h"

class TEventSearchForm : public TLinkCfgForm {
protected:
    using TLinkCfgForm::TLinkCfgForm;

    // Adds the group with the dates and the search button. Returns its row, for further controls.
    QHBoxLayout* AddSearchGroup(const QString& caption, const char* buttonName,
                                std::function<void()> search);
    // Adds a read-only edit for the club's id, with a button that searches for the club.
    TZNTextEdit* AddClubIdRow(QFormLayout* rows, const char* name, const QString& caption,
                              const char* buttonName, const QString& hint,
                              std::function<void()> search);

    void InitData() override;
    void SaveData() override;

    TDateRangeEdits SearchDates;
};
