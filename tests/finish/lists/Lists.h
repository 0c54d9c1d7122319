// The relay of Relay.h with clubs, for lists and corrections at the finish.
#pragma once

#include "finish/lists/ZielListForm.h"
#include "support/finish/Relay.h"

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

class ListsTest : public RelayTest {
protected:
    ListsTest() {
        Wk.Add("Club", {{"ClubNr", Club}, {"Ort", "Uri"}});
        Wk.Add("Bahnen", {{"BahnNr", 1}, {"Bez", "Lang"}});
        Wk.Set("Kat", 1, {{"KatLang", "Herren"}});
        for (const int team : {A, B}) Wk.Set("Teiln", team, {{"ClubNr", Club}});
    }
    static constexpr int Club = 7;

    int Runner(const QString& name) const { return Wk.Find("TeilnSt", "Name", name); }

    void Vacate(const QString& stBez, int legs) const {
        for (int leg = 1; leg <= legs; ++leg) {
            Wk.Set("TeilnSt", Runner(stBez + QString::number(leg)), {{"Name", "N.N."}});
        }
        Wk.Set("Teiln", Wk.Find("Teiln", "StBez", stBez), {{"StBez", "1"}});
    }

    // Stores a card without processing it. See SimCard for the text.
    void PutCard(const QString& runner, const QString& text,
                 const std::function<void(TChipSatz&)>& change = {}) const {
        TChipSatz chip(Wk.Daten(), Runner(runner));
        chip.ReadFromSIKarte(SimCard("8000099 day=0 " + text));
        if (change) change(chip);
        TKarteiTable chipDB = Wk.Table("Chip");
        chipDB.Open();
        chip.WriteToDB(chipDB, false);
    }
    // Stores a punch some minutes after the zero time. Its competition time (WKZeit) is out of
    // date.
    void PutStationPunch(int chipNr, int mode, const QString& minutes) const {
        Wk.Add("SIPunch", {{"ChipNr", chipNr},
                           {"ModeId", mode},
                           {"ChipStempelTag", 0},
                           {"ChipStempel", 10 * Zeit::Stunde + RaceTime(minutes)},
                           {"WKZeit", 777}});
    }

    // Refreshes the report with times in minutes.
    static void Refresh(TBaseReportForm* form) {
        form->fld_ZeitFormat->SetWKZeitFormat(MMMSS);
        form->fld_ZeitAbs->SetWKZeitAbs(false);
        Click(form->miRefresh);
    }

    // Returns these fields of the lines in layout 1, and the text of other lines.
    static std::vector<std::string> Lines(const TBaseReportForm* form,
                                          const std::vector<int>& fields = {Feld::Nachname}) {
        const TZNReportWriter& report = form->ReportWriter;
        std::vector<std::string> lines;
        for (const TReportZeile& zeile : report.ZeilenListe) {
            QString text = zeile.zTyp == ztCondFF ? QString() : zeile.Zeilentext;
            if (zeile.zTyp == ztListe + 1) {
                text.clear();
                for (const int feld : fields) {
                    text += report.GetRptColumnText(1, zeile.Zeilentext, feld) + ' ';
                }
            }
            text = text.remove(QChar(1)).remove(QChar(2)).simplified();
            if (!text.isEmpty()) lines.push_back(text.toStdString());
        }
        return lines;
    }
    // Returns the names in the lines of layout 1.
    static QString Listed(const TBaseReportForm* form) {
        QStringList names;
        for (const TReportZeile& zeile : form->ReportWriter.ZeilenListe) {
            if (zeile.zTyp != ztListe + 1) continue;
            names += form->ReportWriter.GetRptColumnText(1, zeile.Zeilentext, Feld::Nachname);
        }
        return names.join(' ');
    }

    static void SelectLeg(TZielListForm* form, int leg) {
        for (int i = 0; i < form->fld_SelectLNr->count(); ++i) {
            form->fld_SelectLNr->SetChecked(i, i > 0 && i == leg);
        }
        form->fld_SelectLNr->OnCloseUp();
    }
};
