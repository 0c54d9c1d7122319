// The dialogs that start a download, for all services; see DownloadLink.h.
//
// OK downloads a file into the log folder. If that fails, or the file has no records of the wanted
// kind, the dialog stays open and nothing is changed.
#pragma once

#include "archive/import/ArchivImport.h"
#include "imports/OLImportBaseDlg.h"
#include "services/download/DownloadLink.h"
#include "services/link/DateRange.h"

class TDownloadForm : public TOLImportBaseForm {
protected:
    TDownloadForm(QWidget* owner, const TDownloadInfo& info, const QString& iniDateiName,
                  TDownloadKind kind);

    void ReadImportOptions() override {}
    void ValidateData() override;
    void SaveData() override; // sets ImportOptions, beginning with Link.SourceLinesForProtocol()

    TDownloadLink& Link;

private:
    const TDownloadKind kind_;
    QString dateiname_; // file of the reply
};

class TDownloadKatForm : public TDownloadForm {
protected:
    TDownloadKatForm(QWidget* owner, const TDownloadInfo& info, const QString& iniDateiName);

    void WriteImportOptions() override;
};

class TDownloadMldForm : public TDownloadForm {
protected:
    TDownloadMldForm(QWidget* owner, const TDownloadInfo& info, const QString& iniDateiName);

    void ReadImportOptions() override;
    void WriteImportOptions() override;

private:
    TImportChoice action_, ident_, clubs_, kategorien_;
    TZNGroupbox* gb_Datum;
    TDateRangeEdits dates_;
};

class TDownloadStreckenForm : public TDownloadForm {
protected:
    TDownloadStreckenForm(QWidget* owner, const TDownloadInfo& info, const QString& iniDateiName);

    void ReadImportOptions() override;
    void WriteImportOptions() override;

private:
    TImportChoice action_, ident_;
};

class TDownloadArchivForm : public TArchivImportDialog<TDownloadForm> {
protected:
    using TArchivImportDialog::TArchivImportDialog;

    void InitData() override;
};

class TDownloadArchivClubsForm : public TDownloadArchivForm {
protected:
    TDownloadArchivClubsForm(QWidget* owner, const TDownloadInfo& info,
                             const QString& iniDateiName);

    void WriteImportOptions() override;

private:
    TImportChoice action_;
};

class TDownloadArchivTeilnForm : public TDownloadArchivForm {
protected:
    TDownloadArchivTeilnForm(QWidget* owner, const TDownloadInfo& info,
                             const QString& iniDateiName);

    void WriteImportOptions() override;

private:
    TImportChoice action_, clubs_, kategorien_;
};

QString ArchivTitel(const TArchivDaten& archiv); // its name and its folder
