// The window "Zuordnung Kategorie - Bahn": a row for each class, a course for each of its legs.
#pragma once

#include "courses/rules/BahnDefs.h"
#include "courses/windows/BahnWorkForm.h"

class TQVBahnKategorienForm : public TBahnWorkForm {
public:
    explicit TQVBahnKategorienForm(QWidget* owner);

    TZNGridView* tvBahnenListe;

protected:
    void ValidateRecord() override;

private:
    void AddLegColumn(int leg);
    void HandleFirstLegChange();
    void RestoreVarianteNumbers(const TBahnDefs& bahnen); // of forks, which runners have

    TKarteiTable& BahnenDB = AddTable(Bahnen::Table);
    TKarteiTable& BahnTeilDB = AddTable(BahnTeil::Table);
    // The courses of the legs before leg 1 was changed. Typing a name passes other courses on its
    // way, and they must leave nothing behind.
    std::optional<QList<int>> legsBefore_;
};
