#include "finish/readout/SplitTicket.h"

#include "data/race/RaceReader.h"
#include "finish/readout/CardLines.h"
#include "framework/basics/ZNML.h"
#include "platform/files/IniFile.h"
#include "reports/window/BaseReport.h"

static constexpr char LabelLayoutKey[] = "LabelLayoutId";

std::vector<TSplitCell> GetSplitCells(TChipSatz card, TWKZeitFormat format, int maxCells) {
    const auto text = [&](int from, int to) {
        const int zeit = SubWKZeit(to, from);
        return TWKZeit().Init(zeit >= 0 ? zeit : Zeit::Keine, format).RptText();
    };
    // If the runner's start isn't known yet, the ticket shows times of day.
    const auto laufzeit = [&](int zeit) {
        if (zeit >= Zeit::Keine) return MLText("-----");
        if (card.Start < Zeit::Keine) return text(card.Start, zeit);
        int tag = 0;
        card.GetAbsStempelZeitsc6(zeit, tag, zeit);
        return TWKZeit().Init(zeit, SSMMSS).RptText();
    };
    int previousZeit = card.Start;
    const auto split = [&](int zeit) {
        if (zeit == Zeit::Credited) return previousZeit = Zeit::Keine, card.StempelZeitStr(zeit);
        return (laufzeit(zeit) + "  " + text(std::exchange(previousZeit, zeit), zeit)).trimmed();
    };

    if (!card.Sollposten.isEmpty()) card.CalcErgStempel();
    std::erase_if(card.Stempel, std::mem_fn(&TTeilnStempel::IsFromEarlierRun));
    card.ClearTimesOutsideRun();
    std::vector<TSplitCell> cells;
    for (int i = 0; i < card.Stempel.Count(); ++i) {
        cells.push_back({card.CodeNrStrPNr(i), split(card.Stempel[i].CodeZeit)});
    }
    if (std::ssize(cells) >= maxCells) cells.resize(std::max(0, maxCells - 1));
    cells.push_back({MLText("Ziel"), split(card.Ziel)});
    for (const TTeilnStempel& punch : card.FehlendeStempel) {
        cells.push_back({'*' + QString::number(punch.CodeNr), laufzeit(punch.CodeZeit)});
    }
    if (std::ssize(cells) > maxCells) cells.resize(maxCells);
    return cells;
}

void DefineSplitTicketFields(ILabelFieldDefs& labelLayout) {
    DefineTicketFields(labelLayout);
    labelLayout.InsertFeldDefs({Feld::Posten.As("Posten"), Feld::Stempel.As("Zwischenzeit")});
}

bool WriteSplitTicket(ILabelPrint& label, const TZNLabelLayout& layout, int idNr, TCardTables& db,
                      const TListFormats& formats) {
    if (!WriteTicketFields(label, idNr, ExportDBsOf(db), formats)) return false;
    std::optional<TChipSatz> card = db.LocateAndLoadCard(idNr);
    if (!card) return true;
    // Uses the same finish as the top of the ticket.
    card->Ziel = ReadLauf(db.TeilnSt, db.Teiln, db.Kat).Ziel.Wert;
    const auto places = std::ranges::count(layout.FeldListe, Feld::Stempel.Id, &TLabelFeld::FeldId);
    int index = 0;
    for (const TSplitCell& cell : GetSplitCells(*card, MMMSS, int(places))) {
        label.WriteFeld(cell.Posten, Feld::Posten, ++index);
        label.WriteFeld(cell.Zeit, Feld::Stempel, index);
    }
    return true;
}

bool LoadSplitTicketLayout(TBaseReportForm& form, const std::function<bool()>& readAsUsual) {
    TZNLabelLayout& layout = form.LabelLayout;
    if (!readAsUsual() && (layout.FileOK || !layout.ResetToDefault() || !readAsUsual())) {
        return false;
    }
    const int id =
        IniFile(form.GetReportIniDateiName())
            .ReadInteger(TBoundSettings::DefaultSection, LabelLayoutKey, SplitTicketLayoutId);
    const int index = form.fld_LabelLayoutNamen->findData(id);
    if (index < 0) return true;
    form.fld_LabelLayoutNamen->setCurrentIndex(index);
    return layout.SwitchLayout(id);
}

void SaveSplitTicketLayoutId(TBaseReportForm& form) {
    IniFile ini(form.GetReportIniDateiName());
    ini.WriteInteger(TBoundSettings::DefaultSection, LabelLayoutKey, form.LabelLayout.aktLayoutId);
    ini.Save();
}
