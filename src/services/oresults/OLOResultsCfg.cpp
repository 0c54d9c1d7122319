#include "services/oresults/OLOResultsCfg.h"

#include "services/oresults/OResultsWKDaten.h"

TOLOresultsCfgForm::TOLOresultsCfgForm(QWidget* owner)
    : TKeyCfgForm(
          owner, {"OLOresultsCfgForm", 83510, "API-Key", "fld_OResWKApiKey", "btn_ApiKeySuchen"},
          OResWKDatenOrAbort(), OResWKDatenOrAbort().Event, OResWKDatenOrAbort().OResWKApiKey) {}

void TOLOresultsCfgForm::InitData() {
    TKeyCfgForm::InitData();
    shownKey_ = TypedKey();
}

TApiKeyEvent TOLOresultsCfgForm::RequestEventOrAbort(const QString& apiKey) {
    const TApiKeyEvent event = OResWKDatenOrAbort().OResGetEvent(apiKey);
    shownKey_ = apiKey;
    return event;
}

// Rejects a key that was changed after the search for its event. Otherwise uploads would go to
// another event than the one shown.
void TOLOresultsCfgForm::ValidateData() {
    if (TypedKey() != shownKey_) return SetNoEventFehler(gb_Event->fld_WebWKBez);
    TKeyCfgForm::ValidateData();
}
