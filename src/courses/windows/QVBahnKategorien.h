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
    void RestoreVarianteNumbers(const TBahnDefs& bahnen);

    TKarteiTable& BahnenDB = AddTable(Bahnen::Table);
    TKarteiTable& BahnTeilDB = AddTable(BahnTeil::Table);
    // The legs' courses before leg 1 was changed. Used to restore the other legs if a half-typed
    // name has matched another course, which was copied to them.
    std::optional<QList<int>> legsBefore_;
};
