// The uploads to Eventor. The lists must contain the event's id, and there are no automatic
// uploads.
#pragma once

#include "services/eventor/TimeShiftEdit.h"
#include "services/upload/UploadForms.h"

// Uploads the start list to Eventor. The user can shift all start times by the same difference.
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
