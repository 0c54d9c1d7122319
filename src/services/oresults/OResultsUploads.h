#pragma once

#include "services/upload/UploadForms.h"

inline constexpr TUploadInfo OResultsStl{ptOResults, "QVRptOResultsUploadStlForm", 83520};
using TQVRptOResultsUploadStlForm = TUploadOf<TUploadStlForm, OResultsStl>;

inline constexpr TUploadInfo OResultsErg{ptOResults, "QVRptOResultsUploadErgForm", 83530};
using TQVRptOResultsUploadErgForm = TUploadOf<TUploadErgForm, OResultsErg>;

inline constexpr TUploadInfo OResultsSpErg{ptOResults, "QVRptOResultsUploadSpErgForm", 83540};
using TQVRptOResultsUploadSpErgForm = TUploadOf<TUploadSpErgForm, OResultsSpErg>;

inline constexpr TUploadInfo OResultsFp{ptOResults, "QVRptOResultsUploadFpForm", 83550, 83550001};
using TQVRptOResultsUploadFpForm = TUploadOf<TUploadFpForm, OResultsFp>;
