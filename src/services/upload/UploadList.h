// A list that shows the linked event at its top and, in place of its export, writes itself as
// IOF XML 3.0 into the log folder and posts that. A list whose build has failed goes nowhere.
#pragma once

#include "framework/controls/forms/ZNMessageDlg.h"
#include "reports/window/ListForm.h"
#include "services/link/ServiceLink.h"
#include "services/upload/UploadLink.h"

QString UploadTitle(TUploadKind kind); // native
void SetUpAsUpload(TBaseReportForm& list, TServiceLink& link, TUploadKind kind);
// Returns the file. A failure is told and aborts, and leaves none.
QString WriteUploadFile(TBaseReportForm& list, const TServiceLink& link);

template <class List>
class TUploadList : public List {
protected:
    // What the list's constructor takes behind its name comes last.
    template <class... Args>
    TUploadList(QWidget* owner, const TUploadInfo& info, TUploadKind kind, Args... args)
        : List(owner, info.FormName, args...), info_(info), kind_(kind) {
        this->SetListInfo({.Title = UploadTitle(kind), .Help = info.Help});
        SetUpAsUpload(*this, Link(), kind);
    }

    TServiceLink& Link() const { return AktLink(info_.Portal); }
    QString UploadPath() const { return dynamic_cast<IUploadLink&>(Link()).UploadPath(kind_); }

    // Tells the outcome in a box.
    virtual void PostFile(const QString& fileName) {
        Link().Post(UploadPath(), UploadTitle(kind_ == ukLiveErgebnis ? ukErgebnis : kind_),
                    fileName);
    }

    // With a report id of its own it still begins with the layouts of its list.
    void InitForm() override {
        List::InitForm();
        if (!info_.ReportId) return;
        this->ReportWriter.SharedDefaultName = 'L' + this->ReportWriter.ReportIdStr;
        this->ReportWriter.SetReportId(info_.ReportId);
    }

    // The list as it was built last. An empty one would replace what the service shows.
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
