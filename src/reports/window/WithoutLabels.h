/*
 * Takes the label commands out of a report window and tells whether a window still offers any.
 */
#pragma once

#include "reports/window/BaseReport.h"

// Hides everything for labels. Call it in the window's constructor.
inline void HideLabels(TBaseReportForm& form) {
    for (QWidget* item : std::initializer_list<QWidget*>{
             form.miLabel, form.miLabelPdf, form.sepReportLayout, form.miResetLabelToDefault,
             form.miDeleteLabelLayout, form.miAddLabelLayout, form.miLabelLayout,
             form.mpLabelLayout}) {
        item->hide();
    }
}

// isHidden() doesn't depend on the parents as isVisible() does, so this also works before the
// window is shown.
inline bool HasLabels(const TBaseReportForm& form) {
    return !form.miLabel->isHidden() || !form.miLabelPdf->isHidden() ||
           !form.mpLabelLayout->isHidden();
}
