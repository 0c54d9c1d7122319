// The settings dialog of a service at which the event is searched among those of a club. It
// remembers the days between which that was done.
#pragma once

#include "services/link/DateRange.h"
#include "services/link/LinkCfgForm.h"

class TEventSearchForm : public TLinkCfgForm {
protected:
    using TLinkCfgForm::TLinkCfgForm;

    // The group with the dates and the button. Returns its row, for further controls.
    QHBoxLayout* AddSearchGroup(const QString& caption, const char* buttonName,
                                std::function<void()> search);
    // A read-only edit for the club's id, with the button that searches for the club.
    TZNTextEdit* AddClubIdRow(QFormLayout* rows, const char* name, const QString& caption,
                              const char* buttonName, const QString& hint,
                              std::function<void()> search);

    void InitData() override;
    void SaveData() override;

    TDateRangeEdits SearchDates;
};
