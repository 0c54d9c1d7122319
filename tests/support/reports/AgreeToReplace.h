// For tests that write a list over the one before.
#pragma once

#include "framework/dialogs/ZNDateiEdit.h"
#include "reports/output/OutputFiles.h"
#include "support/framework/Windows.h"

#include <QFileInfo>

// Before the click on OK of an output's dialog: if the question comes whether its file may be
// replaced, it is the next one, and answered with "Ja".
inline void AgreeToReplace(const QWidget& dialog) {
    const auto* const edit =
        dynamic_cast<TZNDateiEdit*>(dialog.findChild<QWidget*>("fld_Dateiname"));
    if (!edit) return;
    const QString name = edit->Dateiname();
    if (!QFileInfo(name).isFile() && !QFileInfo::exists(NumberedFileName(name, 1))) return;
    std::deque<WindowsDetail::Action>& waiting = WindowsDetail::Modals::Instance().Waiting;
    AnswerNextBox("Ja");
    std::ranges::rotate(waiting, waiting.end() - 1);
}
