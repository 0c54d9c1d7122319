// The windows for downloads from the service olEvents, and for uploads to it.
#pragma once

#include "services/download/DownloadForms.h"
#include "services/download/DownloadRuns.h"
#include "services/upload/UploadForms.h"

// --- Downloads ---

inline constexpr TDownloadInfo olEventsKat{ptolEvents, "OLolEventsDownloadKatForm",
                                           "QVRptolEventsDownloadKatForm", 83320001, 83320};
using TOLolEventsDownloadKatForm = TDownloadDialogOf<TDownloadKatForm, olEventsKat>;
using TQVRptolEventsDownloadKatForm = TDownloadRunOf<TRptDownloadKatForm, olEventsKat>;

inline constexpr TDownloadInfo olEventsMld{ptolEvents, "QVolEventsDownloadMldForm",
                                           "QVRptolEventsDownloadMldForm", 83330001, 83330};
using TQVolEventsDownloadMldForm = TDownloadDialogOf<TDownloadMldForm, olEventsMld>;
using TQVRptolEventsDownloadMldForm = TDownloadRunOf<TRptDownloadMldForm, olEventsMld>;

inline constexpr TDownloadInfo olEventsStrecken{ptolEvents, "QVolEventsDownloadStreckenForm",
                                                "QVRptolEventsDownloadStreckenForm", 83390001,
                                                83390};
using TQVolEventsDownloadStreckenForm = TDownloadDialogOf<TDownloadStreckenForm, olEventsStrecken>;
using TQVRptolEventsDownloadStreckenForm =
    TDownloadRunOf<TRptDownloadStreckenForm, olEventsStrecken>;

// --- Uploads ---

inline constexpr TUploadInfo olEventsStl{ptolEvents, "QVRptolEventsUploadStlForm", 83350};
using TQVRptolEventsUploadStlForm = TUploadOf<TUploadStlForm, olEventsStl>;

inline constexpr TUploadInfo olEventsErg{ptolEvents, "QVRptolEventsUploadErgForm", 83360};
using TQVRptolEventsUploadErgForm = TUploadOf<TUploadErgForm, olEventsErg>;

inline constexpr TUploadInfo olEventsSpErg{ptolEvents, "QVRptolEventsUploadSpErgForm", 83370};
using TQVRptolEventsUploadSpErgForm = TUploadOf<TUploadSpErgForm, olEventsSpErg>;

inline constexpr TUploadInfo olEventsFp{ptolEvents, "QVRptolEventsUploadFpForm", 83380, 83380001};
using TQVRptolEventsUploadFpForm = TUploadOf<TUploadFpForm, olEventsFp>;
