// A list of results that can also upload itself at an interval.
//
// A step refreshes the list, writes it to a file and posts it in the background. The next step is
// scheduled when the reply has arrived, even after a failure. The progress bar shows the time and
// outcome of the last step. If it failed, the status line shows the reason.
#pragma once

#include "results/lists/QVRptErgKategorien.h"
#include "services/upload/UploadList.h"
#include "speaker/intermediate/QVRptErgSpKategorien.h"

class TBackgroundRequest;

template <class List>
class TAutoUpload : public TUploadList<List> {
public:
    ~TAutoUpload() override;

    TZNProgressbar* Progressbar;
    TZNIntegerEdit* fld_MaxLogDateien;

protected:
    TAutoUpload(QWidget* owner, const TUploadInfo& info, TUploadKind kind, int reportCode);

    void ReadSettings() override;
    void InitStatusLine() override;
    void SetErgListTitel() override;
    void CloseQuery(bool& canClose) override;
    void btn_AutoStartClick() override;
    void DoAutoReport() override;

private:
    int MaxLogFiles() const;
    void StartPost(const QString& fileName);
    void HandlePostReply(const TServiceReply& reply);
    void FailStep(const QString& outcome, const QString& reason = {}); // both texts are translated
    void EndStep(const QString& reason);
    std::chrono::milliseconds RequestTimeout() const;
    void EnableCommands(bool enable);

    std::unique_ptr<TBackgroundRequest> request_; // of the last step; continues after a stop
};

extern template class TAutoUpload<TQVRptErgKategorienForm>;
extern template class TAutoUpload<TQVRptErgSpKategorienForm>;
