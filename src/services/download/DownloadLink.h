// A link from whose service data can be downloaded, and what describes one download.
//
// A download is an import: its dialog (DownloadForms.h) fetches the file, its run (DownloadRuns.h)
// imports it. A service names each pair by a description:
//
//     inline constexpr TDownloadInfo MyKat{ptMine, "MyDownloadKatForm", "MyRptDownloadKatForm",
//                                          83020001, 83020};
//     using TMyDownloadKatForm = TDownloadDialogOf<TDownloadKatForm, MyKat>;
//     using TMyRptDownloadKatForm = TDownloadRunOf<TRptDownloadKatForm, MyKat>;
#pragma once

#include "services/link/ServiceLink.h"

enum TDownloadKind { dkKat, dkMld, dkStrecken, dkArchivClubs, dkArchivTeiln };

QString DownloadTitle(TDownloadKind kind); // native

class TDownloadLink : public TServiceLink {
public:
    virtual QString Download(TDownloadKind kind) const = 0; // the reply's file
    // For the downloads into the archive, which have nothing to do with the event.
    virtual void AddServerGroup(TControlPlace to) const {}
    // The first options in the protocol. By default only that of the classes names the event.
    virtual QStringList ProtocolLines(TDownloadKind kind) const;
    virtual QString TeilnIdentCaption() const {
        return "Staffeln identifizieren mit";
    } // of entries

protected:
    using TServiceLink::TServiceLink;

    virtual QString EventText() const = 0; // its id and name
    QString EventLine() const;
};

struct TDownloadInfo {
    TPortal Portal;
    const char* DialogName; // of their sections in the settings files
    const char* RunName;
    int ReportId;
    int Help;
    int DialogHelp = Help;

    TDownloadLink& Link() const { return dynamic_cast<TDownloadLink&>(AktLink(Portal)); }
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
