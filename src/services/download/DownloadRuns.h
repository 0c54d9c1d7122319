// Windows that import downloaded files (DownloadLink.h).
#pragma once

#include "archive/import/OLRptArchivImportClubs.h"
#include "archive/import/OLRptArchivImportTeilnehmer.h"
#include "entries/import/QVRptMldImport.h"
#include "entries/import/classes/QVRptImportKategorien.h"
#include "entries/import/runners/QVRptMldImportStrecken.h"
#include "services/download/DownloadLink.h"
#include "services/link/DateRange.h"

// The constructors of these classes are protected, so a window is created through a derived class,
// such as the TDownloadRunOf aliases in EventorDownloads.h, which also supply the TDownloadInfo.
class TRptDownloadKatForm : public TQVRptImportKategorienForm {
protected:
    TRptDownloadKatForm(QWidget* owner, const TDownloadInfo& info);

    void WriteTotals() override;
};

// Imports the entries of the chosen days, and all entries without a date.
class TRptDownloadMldForm : public TQVRptMldImportForm {
protected:
    TRptDownloadMldForm(QWidget* owner, const TDownloadInfo& info);

    void ReadSettings() override;
    bool AcceptLine(const TImportLine& line) override;
    void WriteTotals() override;

private:
    // Filled by ReadSettings from the report's ini file and then consulted by AcceptLine for the
    // entry time of a line.
    TDateRange dates_;
};

class TRptDownloadStreckenForm : public TQVRptMldImportStreckenForm {
protected:
    TRptDownloadStreckenForm(QWidget* owner, const TDownloadInfo& info);
};

class TRptDownloadArchivClubsForm : public TOLRptArchivImportClubsForm {
protected:
    TRptDownloadArchivClubsForm(QWidget* owner, const TDownloadInfo& info);

    void CreateObjects() override;

private:
    // Set by the constructor, but without the title until CreateObjects has run, because the title
    // comes from ArchivDaten.
    TZNTextEdit* fld_ArchivBez;
};

class TRptDownloadArchivTeilnForm : public TOLRptArchivImportTeilnehmerForm {
protected:
    TRptDownloadArchivTeilnForm(QWidget* owner, const TDownloadInfo& info);

    void CreateObjects() override;

private:
    // Follows the same two steps as the field in the clubs form.
    TZNTextEdit* fld_ArchivBez;
};
