// The windows that upload a list, for all services; see UploadLink.h.
#pragma once

#include "online/controls/QVRptSpFunkposten.h"
#include "services/upload/AutoUpload.h"
#include "startlists/lists/QVRptStlKategorien.h"

class TUploadStlForm : public TUploadList<TQVRptStlKategorienForm> {
protected:
    TUploadStlForm(QWidget* owner, const TUploadInfo& info);
};

// Uploads the results, always with the runners and in the extended format.
class TUploadErgForm : public TAutoUpload<TQVRptErgKategorienForm> {
protected:
    TUploadErgForm(QWidget* owner, const TUploadInfo& info);

    void ReadSettings() override;
    void WriteSettings() override;
    void PostFile(const QString& fileName) override;

private:
    bool listMitNamen_ = true, listOffzExt_ = true; // settings of the printed list
};

class TUploadSpErgForm : public TAutoUpload<TQVRptErgSpKategorienForm> {
public:
    using TAutoUpload::Link;

protected:
    TUploadSpErgForm(QWidget* owner, const TUploadInfo& info);
};

class TUploadFpForm : public TUploadList<TQVRptSpFunkpostenForm> {
public:
    void WriteXMLBody(TWartebox& box, TTextWriter& file) override;

protected:
    TUploadFpForm(QWidget* owner, const TUploadInfo& info);

    void WriteAll() override;
};
