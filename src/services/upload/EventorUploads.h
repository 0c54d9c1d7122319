// The uploads to Eventor, which gets the event's id in the list, and no automatic run.
#pragma once

#include "services/eventor/TimeShiftEdit.h"
#include "services/upload/UploadForms.h"

// The start times can be shifted on their way.
class TQVRptEventorUploadStlForm : public TUploadStlForm {
public:
    explicit TQVRptEventorUploadStlForm(QWidget* owner);

    TTimeShiftEdit TimeShift;

    QString WriteXMLRecord(int idNr) override;

protected:
    void ReadSettings() override;
    void DoExport() override;
    void PostFile(const QString& fileName) override;

private:
    void StoreTimeShift();
};

class TQVRptEventorUploadErgForm : public TUploadErgForm {
public:
    explicit TQVRptEventorUploadErgForm(QWidget* owner);

protected:
    void PostFile(const QString& fileName) override;
};
