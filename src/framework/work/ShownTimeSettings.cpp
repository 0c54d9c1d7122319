#include "framework/work/ShownTimeSettings.h"

#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/work/WorkServices.h"

void TShownTimeSettings::MarkAsShown() {
    if (AktWKDaten()) mark_ = AktWKDaten()->RefreshAndGetTimeBasisVersion();
}

bool TShownTimeSettings::IsCurrent() const {
    return !AktWKDaten() || AktWKDaten()->RefreshAndGetTimeBasisVersion() == mark_;
}

void TShownTimeSettings::AbortIfOutdated(QWidget* window, const std::function<void()>& refresh) {
    if (IsCurrent()) return;
    refresh();
    MarkAsShown();
    ShowFehlerCaptionAbort(
        window, "Hinweis",
        "Nullzeit oder Chip-Einstellungen wurden inzwischen geaendert.\\\\nBitte "
        "pruefen Sie die Zeiten und wiederholen Sie dann Ihre Eingabe.");
}
