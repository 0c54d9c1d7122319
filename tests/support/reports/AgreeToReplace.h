// Lets tests overwrite a list that they have written before.
#pragma once

#include "framework/dialogs/ZNDateiEdit.h"
#include "reports/output/OutputFiles.h"
#include "support/framework/Windows.h"

#include <QFileInfo>

// Call this before clicking OK in an output's dialog. If the file exists, queues "Ja" for the
// question whether to replace it, before all other answers.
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
