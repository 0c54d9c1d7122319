#include "framework/work/ShownState.h"

#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/work/WorkServices.h"

void TShownState::Take() {
    if (AktWKDaten()) mark_ = AktWKDaten()->WKCfgMark();
}

bool TShownState::IsCurrent() const {
    return !AktWKDaten() || AktWKDaten()->WKCfgMark() == mark_;
}

void TShownState::Check(QWidget* window, const std::function<void()>& refresh) {
    if (IsCurrent()) return;
    refresh();
    Take();
    ShowFehlerCaptionAbort(
        window, "Hinweis",
        "Nullzeit oder Chip-Einstellungen wurden inzwischen geaendert.\\\\nBitte "
        "pruefen Sie die Zeiten und wiederholen Sie dann Ihre Eingabe.");
}
