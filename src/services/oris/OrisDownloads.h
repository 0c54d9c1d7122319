// The dialogs and import windows for downloads from ORIS.
#pragma once

#include "services/download/DownloadForms.h"
#include "services/download/DownloadRuns.h"

inline constexpr TDownloadInfo OrisKat{ptOris, "OLOrisDownloadKatForm", "QVRptOrisDownloadKatForm",
                                       83220001, 83220};
using TOLOrisDownloadKatForm = TDownloadDialogOf<TDownloadKatForm, OrisKat>;
using TQVRptOrisDownloadKatForm = TDownloadRunOf<TRptDownloadKatForm, OrisKat>;

inline constexpr TDownloadInfo OrisMld{ptOris, "QVOrisDownloadMldForm", "QVRptOrisDownloadMldForm",
                                       83230001, 83230};
using TQVOrisDownloadMldForm = TDownloadDialogOf<TDownloadMldForm, OrisMld>;
using TQVRptOrisDownloadMldForm = TDownloadRunOf<TRptDownloadMldForm, OrisMld>;

inline constexpr TDownloadInfo OrisStrecken{ptOris, "QVOrisDownloadStreckenForm",
                                            "QVRptOrisDownloadStreckenForm", 83280001, 83280};
using TQVOrisDownloadStreckenForm = TDownloadDialogOf<TDownloadStreckenForm, OrisStrecken>;
using TQVRptOrisDownloadStreckenForm = TDownloadRunOf<TRptDownloadStreckenForm, OrisStrecken>;

inline constexpr TDownloadInfo OrisArchivClubs{ptOris, "OLOrisDownloadArchivClubsForm",
                                               "OLRptOrisDownloadArchivClubsForm", 83240001, 83240};
using TOLOrisDownloadArchivClubsForm = TDownloadDialogOf<TDownloadArchivClubsForm, OrisArchivClubs>;

// Skips foreign clubs and counts them. If all clubs are foreign, the import changes nothing.
class TOLRptOrisDownloadArchivClubsForm : public TRptDownloadArchivClubsForm {
public:
    explicit TOLRptOrisDownloadArchivClubsForm(QWidget* owner)
        : TRptDownloadArchivClubsForm(owner, OrisArchivClubs) {}

protected:
    void InitImport() override;
    bool AcceptFile() override;
    bool AcceptClub(const TImportLine& line) override;
    void WriteTotals() override;

private:
    int NoCsosAnz = 0;
};

inline constexpr TDownloadInfo OrisArchivTeiln{ptOris, "OLOrisDownloadArchivTeilnForm",
                                               "OLRptOrisDownloadArchivTeilnForm", 83250001, 83250};
using TOLOrisDownloadArchivTeilnForm = TDownloadDialogOf<TDownloadArchivTeilnForm, OrisArchivTeiln>;

class TOLRptOrisDownloadArchivTeilnForm : public TRptDownloadArchivTeilnForm {
public:
    explicit TOLRptOrisDownloadArchivTeilnForm(QWidget* owner)
        : TRptDownloadArchivTeilnForm(owner, OrisArchivTeiln) {}

protected:
    void InitImport() override;
    bool AcceptFile() override;
    bool AcceptLine(const TImportLine& line) override;
    void WriteTotals() override;

private:
    int NoCsosAnz = 0;
};
