// Lets the user choose an event from Eventor's list, and correct all start times by the same
// difference.
#pragma once

#include "imports/ImportLine.h"
#include "services/eventor/EMKonst.h"
#include "services/eventor/TimeShiftEdit.h"
#include "services/link/AssignForm.h"

class TOLEventorWKAssignForm : public TAssignForm {
public:
    explicit TOLEventorWKAssignForm(QWidget* owner);

    void InitWKListe(const std::vector<TImportLine>& lines); // from TXMLImportEventorEvents
    std::optional<TEventorEvent> Choose() { return ChooseOf(events_); }

protected:
    void InitData() override;

private:
    void StoreTimeShift();
    void UpdateNullzeiten();

    TTimeShiftEdit shift_;
    std::vector<TEventorEvent> events_;
    std::vector<QDateTime> OrgDatumNz; // start of each event in Eventor; invalid without a date
};
