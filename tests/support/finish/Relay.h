// A relay for tests of card readout: the class H21 with three legs, and the teams A and B with the
// bib numbers 1 and 2. Their runners A1 … B3 have the IdNrs 1 to 6 and the chips 8000011 … 8000023.
// All legs have the controls 31, 32 and 33, but leg 2 has 42 in place of 32.
#pragma once

#include "chips/card/ChipSatz.h"
#include "finish/cards/ManualDecision.h"
#include "support/chips/Devices.h"
#include "support/data/TimeZone.h"
#include "support/finish/LogWindow.h"

// In the time zone of these tests it is afternoon now, so all runners have started. A card that is
// read before its runner's start counts as a test.
class RelayTest : TTimeZone, public LogWindowTest {
protected:
    static constexpr int A = 1, B = 2;

    RelayTest() : TTimeZone(OfAfternoon()) {
        AddRace(Wk,
                "H21 AnzL=3 BahnNr1=1 BahnNr2=1 BahnNr3=1\nA - - - StartNr=1\nB - - - StartNr=2");
        for (const auto& [var, second] : {std::pair("A", 32), {"B", 42}}) {
            Wk.Add("BahnTeil", {{"BahnNr", 1},
                                {"TbNr", 1},
                                {"Var", var},
                                {"CodeNr1", 31},
                                {"CodeNr2", second},
                                {"CodeNr3", 33}});
        }
        for (int i = 0; i < 6; ++i) {
            Wk.Set("TeilnSt", i + 1,
                   {{"ChipNr", 8000011 + i / 3 * 10 + i % 3}, {"Var", i % 3 == 1 ? "B" : "A"}});
        }
        Wk.Daten().ChipSystem = TChipSystem::SportIdent;
        Wk.Daten().ChipOptions.ChipOptionsOK = true;
        Wk.Daten().WriteWKCfg(0);
    }

    // Creates a card. "11 31 32 33 @30" is chip 8000011 with a finish after 30 minutes and a
    // control in each minute before. "@30-" leaves out the finish punch.
    static TBaseControlCard Card(const QString& text) {
        QStringList words = text.split(' ');
        const QString ziel = words.takeLast().mid(1);
        const int minutes = ziel.section('-', 0, 0).toInt();
        const auto clock = [](int minute) {
            return QTime(10, 0).addSecs(minute * 60).toString("HH:mm");
        };
        QString line = QString::number(8000000 + words.takeFirst().toInt()) + " day=0";
        for (const QString& code : words)
            line += ' ' + code + '=' + clock(minutes - 10 + code.toInt() % 10);
        if (!ziel.endsWith('-')) line += " finish=" + clock(minutes);
        TBaseControlCard card = SimCard(line);
        card.LeseZeit = QDateTime::currentDateTime();
        return card;
    }

    // Sets a runner's result code like the dialog "Zeiten eingeben".
    void Judge(int runner, int ncKen) const {
        TCardTables db(Wk.Daten());
        db.LocateOrThrow(runner);
        StoreRunnerResult(db.Teiln, db.TeilnSt, db.Kat,
                          {.NCKen = StoreManualAndComputeNCKen(db, {.NCKen = ncKen})});
    }

    // Returns the runner's stored card as "8000011: 31 32 33", or an empty text.
    QString CardOf(int runner) const {
        TKarteiTable chipDB = Wk.Table("Chip");
        chipDB.Open();
        TChipSatz chip(Wk.Daten(), runner);
        if (!chip.ReadFromDB(chipDB)) return {};
        QString text = QString::number(chip.ChipNr) + ':';
        for (const TTeilnStempel& punch : chip.Stempel) text += QString(" %1").arg(punch.CodeNr);
        return text;
    }

    // Returns the chip and IdNr of each entry of the readout log: "8000011>1 8000012>-2".
    QString LogEntries(bool isNotfall = false) const {
        TKarteiTable log;
        isNotfall ? Wk.Daten().CheckNotfallChipLogDB(0, log) : Wk.Daten().CheckChipLogDB(0, log);
        QStringList entries;
        for (log.Open(); !log.Eof(); log.Next()) {
            entries +=
                log.FieldByName("ChipNr").AsString() + '>' + log.FieldByName("IdNr").AsString();
        }
        return entries.join(' ');
    }
    int ReserveTeams() const { return Wk.Count("Teiln") - 2; }
};
