// "Schnellwertung - Auswahl": lists the selected runners, and prints their tickets.
#pragma once

#include "finish/cards/CardTables.h"
#include "finish/lists/QVRptZielChipsBase.h"

class TQVRptZielChipsSchnellwertungAuswahlForm : public TQVRptZielChipsBaseForm {
public:
    explicit TQVRptZielChipsSchnellwertungAuswahlForm(QWidget* owner);

    void CloseTables() override;
    void WriteLabelFields(int idNr) override;

protected:
    void DefineLabelFields() override;
    bool ReadLabelLayout() override;
    void SaveLayoutGeneral() override;
    void BeforeWrite() override;
    TReportFelder BuildLaeuferZeile(const TZielLaeufer& laeufer) override;

private:
    std::map<int, TPersonKey> listed_;        // runners in the report, by IdNr
    std::optional<TCardTables> ticketTables_; // while tickets are printed
};
