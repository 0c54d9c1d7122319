#include "shell/QVWKWiederherstellen.h"

#include "data/competition/QVWKDaten.h"

namespace {

class TQVWKRestoreDaten : public TQVWKDaten {
protected:
    QString GetDatenUnvollstText() const override {
        return "Wettkampfdaten in der Sicherungsdatei sind nicht vollstaendig";
    }
};

} // namespace

TQVWKWiederherstellenForm::TQVWKWiederherstellenForm(QWidget* owner)
    : TOLWKWiederherstellenForm(owner, "QVWKWiederherstellenForm") {}

void TQVWKWiederherstellenForm::OpenRestoreDaten() {
    WKDaten = std::make_unique<TQVWKRestoreDaten>();
    WKDaten->Create(TempVerz);
}

void TQVWKWiederherstellenForm::SetWKApp() {
    WKapp = WettkampfKind.WKApp;
}
