// The link to a service from which data can be downloaded, and the description of a download.
//
// A download consists of a dialog that fetches the file (DownloadForms.h) and a window that imports
// it (DownloadRuns.h). A service declares both with a TDownloadInfo:
//
//     inline constexpr TDownloadInfo MyKat{ptMine, "MyDownloadKatForm", "MyRptDownloadKatForm",
//                                          83020001, 83020};
//     using TMyDownloadKatForm = TDownloadDialogOf<TDownloadKatForm, MyKat>;
//     using TMyRptDownloadKatForm = TDownloadRunOf<TRptDownloadKatForm, MyKat>;
#pragma once

#include "services/link/ServiceLink.h"

enum TDownloadKind { dkKat, dkMld, dkStrecken, dkArchivClubs, dkArchivTeiln };

QString DownloadTitle(TDownloadKind kind); // German, for MLText

class TDownloadLink : public TServiceLink {
public:
    virtual QString DownloadToFile(TDownloadKind kind) const = 0; // returns the reply's file
    // Adds fields that show the server, for downloads into the archive.
    virtual void AddServerGroupBox(TControlPlace place) const {}
    // Returns the protocol's first lines. By default, a download of classes has a line with the
    // event's name, and other downloads have none.
    virtual QStringList SourceLinesForProtocol(TDownloadKind kind) const;
    // The caption above the choice of the field by which teams are identified.
    virtual QString TeilnIdentCaption() const { return "Staffeln identifizieren mit"; }

protected:
    using TServiceLink::TServiceLink;

    virtual QString EventText() const = 0; // id and name
    QString EventLine() const;
};

struct TDownloadInfo {
    TPortal Portal;
    const char* DialogName; // section in the settings files
    const char* RunName;
    int ReportId;
    int Help;
    int DialogHelp = Help;

    TDownloadLink& Link() const { return dynamic_cast<TDownloadLink&>(AktLinkOrAbort(Portal)); }
};

template <class Dialog, const TDownloadInfo& Info>
class TDownloadDialogOf : public Dialog {
public:
    TDownloadDialogOf(QWidget* owner, const QString& iniDateiName)
        : Dialog(owner, Info, iniDateiName) {}
};

template <class Run, const TDownloadInfo& Download>
class TDownloadRunOf : public Run {
public:
    explicit TDownloadRunOf(QWidget* owner) : Run(owner, Download) {}
};
