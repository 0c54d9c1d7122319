// The downloads from Eventor. Each consists of a dialog that fetches a file and a run that imports
// it.
#pragma once

#include "services/download/DownloadForms.h"
#include "services/download/DownloadRuns.h"

// Each constant goes to both aliases below it, so the dialog and its run agree on names and
// numbers. The two strings are the alias names without the leading T; keep them in step when
// renaming. As template arguments the constants must be constexpr, and inline makes each a single
// object for all files that include the header, so that the aliases mean the same types there.
inline constexpr TDownloadInfo EventorKat{ptEventor, "OLEventorDownloadKatForm",
                                          "QVRptEventorDownloadKatForm", 83020001, 83020};
using TOLEventorDownloadKatForm = TDownloadDialogOf<TDownloadKatForm, EventorKat>;
using TQVRptEventorDownloadKatForm = TDownloadRunOf<TRptDownloadKatForm, EventorKat>;

inline constexpr TDownloadInfo EventorMld{ptEventor, "QVEventorDownloadMldForm",
                                          "QVRptEventorDownloadMldForm", 83030001, 83030};
using TQVEventorDownloadMldForm = TDownloadDialogOf<TDownloadMldForm, EventorMld>;
using TQVRptEventorDownloadMldForm = TDownloadRunOf<TRptDownloadMldForm, EventorMld>;

// The additional last value repeats the 83030 of EventorMld; the other constants leave it out.
// Both downloads request the same entries file from Eventor.
inline constexpr TDownloadInfo EventorStrecken{
    ptEventor, "QVEventorDownloadStreckenForm", "QVRptEventorDownloadStreckenForm", 83080001, 83080,
    83030};
using TQVEventorDownloadStreckenForm = TDownloadDialogOf<TDownloadStreckenForm, EventorStrecken>;
using TQVRptEventorDownloadStreckenForm = TDownloadRunOf<TRptDownloadStreckenForm, EventorStrecken>;

// This and the next download do not depend on the linked event: their requests carry no event id,
// and their runs show the server instead.
inline constexpr TDownloadInfo EventorArchivClubs{ptEventor, "OLEventorDownloadArchivClubsForm",
                                                  "OLRptEventorDownloadArchivClubsForm", 83040001,
                                                  83040};
using TOLEventorDownloadArchivClubsForm =
    TDownloadDialogOf<TDownloadArchivClubsForm, EventorArchivClubs>;
using TOLRptEventorDownloadArchivClubsForm =
    TDownloadRunOf<TRptDownloadArchivClubsForm, EventorArchivClubs>;

inline constexpr TDownloadInfo EventorArchivTeiln{ptEventor, "OLEventorDownloadArchivTeilnForm",
                                                  "OLRptEventorDownloadArchivTeilnForm", 83050001,
                                                  83050};
using TOLEventorDownloadArchivTeilnForm =
    TDownloadDialogOf<TDownloadArchivTeilnForm, EventorArchivTeiln>;
using TOLRptEventorDownloadArchivTeilnForm =
    TDownloadRunOf<TRptDownloadArchivTeilnForm, EventorArchivTeiln>;
