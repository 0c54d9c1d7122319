// The base of windows that list or correct read cards. "Chips" and "Fehlstempel" write the punches
// below each runner's line.
#pragma once

#include "chips/card/ChipSatz.h"
#include "finish/lists/ZielListForm.h"

namespace ChipReport {
constexpr int Chips = 5070001, Fehlstempel = 5070002, PruefStempel = 5070003,
              Schnellwertung = 5070004, CodeKontrolle = 5070005, PostenWerten = 5070006,
              Daze99 = 5070007;
} // namespace ChipReport

class TQVRptZielChipsBaseForm : public TZielListForm {
protected:
    TQVRptZielChipsBaseForm(QWidget* owner, const char* name, const TListInfo& info);

    std::optional<TChipSatz> ChipTeilnRpt; // the current card, while the list is built

    bool LoadChipTeilnRpt(const TZielLaeufer& laeufer); // false if he has no card
    virtual bool AcceptChip() { return true; }          // whether the card is listed
    void WriteHintIfNoChipsFound();

    void SetListTitel() override;
    void BeforeWrite() override;
    void ProcessLaeufer(const TZielLaeufer& laeufer) override;
    TReportFelder BuildLaeuferZeile(const TZielLaeufer& laeufer) override;

private:
    struct TCell {
        QString Code, Zeit;
    };

    bool IsStempelReport() const { return reportId_ == ChipReport::Chips || IsSollReport(); }
    bool IsSollReport() const { return reportId_ == ChipReport::Fehlstempel; }
    std::vector<TCell> PunchCells() const;
    void WritePunchRows(const std::vector<TCell>& cells);

    const int reportId_;
    TKarteiTable& ChipDB = AddTable(Chip::Table);
    TKarteiTable& PosReservDB = AddTable(PosReserv::Table);
    int RptAnzStempelSpalten = 0;
};
