// Lists that are uploaded to an online service. Each is first written into an IOF XML 3.0 file in
// the log folder.
#pragma once

#include "framework/controls/forms/ZNMessageDlg.h"
#include "reports/window/ListForm.h"
#include "services/link/ServiceLink.h"
#include "services/upload/UploadLink.h"

QString UploadTitle(TUploadKind kind); // German, for MLText
void SetUpAsUpload(TBaseReportForm& list, TServiceLink& link, TUploadKind kind);
// Writes the list into a new XML file, and returns the file's name. Aborts with a message on
// failure.
QString WriteUploadFile(TBaseReportForm& list, const TServiceLink& link);

template <class List>
class TUploadList : public List {
protected:
    // `args` are the arguments of the list's constructor after the name.
    template <class... Args>
    TUploadList(QWidget* owner, const TUploadInfo& info, TUploadKind kind, Args... args)
        : List(owner, info.FormName, args...), info_(info), kind_(kind) {
        this->SetListInfo({.Title = UploadTitle(kind), .Help = info.Help});
        SetUpAsUpload(*this, Link(), kind);
    }

    TServiceLink& Link() const { return AktLinkOrAbort(info_.Portal); }
    QString UploadPath() const { return dynamic_cast<IUploadLink&>(Link()).UploadPath(kind_); }

    // Uploads the file and shows the result in a message box.
    virtual void PostFile(const QString& fileName) {
        Link().Post(UploadPath(), UploadTitle(kind_ == ukLiveErgebnis ? ukErgebnis : kind_),
                    fileName);
    }

    // The default layouts are those of the ordinary list, even if the upload has its own report id.
    void InitForm() override {
        List::InitForm();
        if (!info_.ReportId) return;
        this->ReportWriter.SharedDefaultName = 'L' + this->ReportWriter.ReportIdStr;
        this->ReportWriter.SetReportId(info_.ReportId);
    }

    // Refuses an empty list, which would replace the service's list.
    QString WriteListFile() {
        if (this->AuswahlVisible && this->tvReportAuswahl->SelectedCount() == 0) {
            ShowFehlerAbort(this, "Keine Kategorie ausgewaehlt");
        }
        return WriteUploadFile(*this, Link());
    }

    void DoExport() override {
        Link().SetOwner(this);
        const QString fileName = WriteListFile();
        const TWaitCursor wait;
        PostFile(fileName);
    }

private:
    const TUploadInfo info_;
    const TUploadKind kind_;
};
