#include "Race.h"

#include "Preparation.h"
#include "data/race/RaceReader.h"
#include "data/rules/courses/BahnKombi.h"
#include "data/rules/courses/BahnPosten.h"
#include "data/rules/names/StaffelTexte.h"
#include "data/rules/times/LegResult.h"
#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"
#include "finish/cards/CardIntake.h"
#include "finish/cards/ManualDecision.h"
#include "finish/stations/StationPunches.h"
#include "finish/timing/log/LogRow.h"
#include "framework/basics/AllgemeinText.h"
#include "online/update/PunchUpdate.h"
#include "startlists/rules/Neustart.h"

namespace {

constexpr int ClearCode = 1, CheckCode = 2;
constexpr int ReadStationCode = 50; // its memory was read, like the check station's
constexpr int Mistakes = 14;        // the runner searches one control in this many

enum TIncident { None, MissesControl, OtherFork, IsLost, GivesUp, IsDisqualified, StaysAway };
const QStringList IncidentTexts{"",
                                "misses a control",
                                "punches another fork",
                                "is lost for long",
                                "gives up",
                                "is disqualified",
                                "stays away"};

class TDemoRace {
public:
    explicit TDemoRace(const TDemoText& text) : text_(text) {}

    void RunLeg(int leg) {
        for (const TDemoRow& kat : text_["Kat"]) {
            if (leg > kat.Number("AnzL")) continue;
            db_.Kat.Locate(Kat::KatNr, kat.Number("KatNr"));
            if (ReadKat(db_.Kat).IsRestartLeg(leg)) {
                BerechneNeustart(db_.Kat, kat.Number("KatNr"), leg, false);
            }
        }
        db_.Refresh();
        QList<int> runners;
        for (db_.TeilnSt.First(); !db_.TeilnSt.Eof(); db_.TeilnSt.Next()) {
            if (GetTeilnStLNr(db_.TeilnSt) == leg && Runner(TeilnSt::ChipNr) > 0) {
                runners += db_.IdNr();
            }
        }
        for (const int idNr : runners) Run(idNr, leg);
    }

    // Writes the times as if a light beam had taken them.
    void WriteFinishLog() {
        TTableCursor log(wk_.CreateWKTable(FinishLog::Table));
        std::ranges::stable_sort(finishes_, {}, &TLogRow::Zeit);
        for (const TLogRow& row : finishes_) {
            log.Append();
            InitFinishLogRec(log);
            row.WriteTo(log);
            PutValues(log, {{FinishLog::ChipLesezeit, Clock(row.Zeit)}});
            log.Post();
        }
    }

    void ReadStations() {
        for (auto& [code, punches] : memories_) {
            std::ranges::stable_sort(punches, {}, &TBaseOnlineStempel::CodeZeit);
            const QDateTime made = wk_.NzDatum.addYears(-2);
            const TPostenDaten station{
                .wPeriod = {.ModeId = code == CheckCode ? SIMode::Check : SIMode::Posten,
                            .CodeNr = code},
                .CfgValid = true,
                .Boardnumber = 500000 + code,
                .BoardVersionAlt = 8,
                .SoftVersion = "656",
                .ProdDate = made,
                .BattKap = 1000,
                .BattVerbrauch = 200,
                .BattDatum = made,
                .BMS = 128};
            StoreStationAndPunches(wk_.CreateWKTable(SIPunch::Table),
                                   wk_.CreateWKTable(SIStation::Table), station, punches,
                                   [](int) {});
        }
        UpdateWKZeiten(wk_);
    }

private:
    int Runner(const char* field) const { return db_.TeilnSt.FieldByName(field).AsInteger(); }
    int StartNr() const { return db_.Teiln.FieldByName(Teiln::StartNr).AsInteger(); }
    QDateTime Clock(int zeit) const {
        return wk_.NzDatum.addSecs((wk_.NullZeit + zeit) / Zeit::Sekunde);
    }
    TStempelRec Punch(int code, double zeit) const {
        const int whole = static_cast<int>(zeit) / Zeit::Sekunde * Zeit::Sekunde;
        return {code, WochenTag(wk_.NzDatum.date()), wk_.NullZeit + whole};
    }

    // Returns what happens to the current runner on this leg. If his team stays away, this applies
    // to all its legs.
    TIncident IncidentOf(int leg) const {
        for (const TDemoRow& row : text_["Incidents"]) {
            const qsizetype what = IncidentTexts.indexOf(row.Text("What"));
            if (what < 0) throw EError("Unknown incident: " + row.Text("What").toStdString());
            if (row.Number("StartNr") != StartNr()) continue;
            if (row.Number("LNr") == leg || what == StaysAway) return TIncident(what);
        }
        return None;
    }

    TBaseControlCard MakeCard(int leg, TIncident incident) {
        const int bahnNr = db_.Kat.FieldByName(Kat::BahnNr(leg)).AsInteger();
        const QString kombi = db_.TeilnSt.FieldByName(TeilnSt::Var).AsString();
        const int tbNr = VarToInt(db_.TeilnSt.FieldByName(TeilnSt::TbNr).Value());
        const QList<int> codes = BerechneQVSollPosten(bahnNr, kombi, tbNr, db_.BahnTeil);
        const int pace =
            LegOf(text_, db_.Kat.FieldByName(Kat::KatKurz).AsString(), leg).Time("Pace");
        const double toControl = CalcKombiLaenge(bahnNr, db_.BahnTeil, kombi, tbNr).Km * pace *
                                 dice_.Between(0.95, 1.25) / static_cast<double>(codes.size());
        double zeit = ReadLegsOfTeam(db_.Teiln, db_.Kat)[leg].Start;

        TBaseControlCard card{.ChipNr = Runner(TeilnSt::ChipNr), .ChipVersion = ChipTyp::SIAC};
        card.CheckStempel = Punch(CheckCode, zeit - dice_.Between(3, 9) * Zeit::Minute);
        card.ClearStempel = card.CheckStempel;
        card.ClearStempel.CodeNr = ClearCode;
        card.ClearStempel.CodeZeit -= 8 * Zeit::Sekunde;
        for (const int code : codes) {
            const double length = 0.6 + code * 7 % 9 / 10.0; // the same for all runners
            zeit += toControl * length * dice_.Between(0.92, 1.12);
            if (dice_.Below(Mistakes) == 0) zeit += dice_.Between(0.3, 2.5) * Zeit::Minute;
            if (incident == IsLost && card.Stempel.size() == 2) zeit += 25 * Zeit::Minute;
            card.Stempel.push_back(Punch(code, zeit));
        }
        if (incident == MissesControl) card.Stempel.erase(card.Stempel.begin() + 2);
        if (incident == OtherFork) card.Stempel[0].CodeNr += 1;
        if (incident == GivesUp) card.Stempel.resize(card.Stempel.size() / 3);
        card.ZielStempel = Punch(FinishCode, zeit + dice_.Between(22, 34) * Zeit::Sekunde);
        card.LeseZeit = Clock(card.ZielStempel.CodeZeit - wk_.NullZeit + Zeit::Minute);
        return card;
    }

    void Run(int idNr, int leg) {
        db_.LocateOrThrow(idNr);
        const TIncident incident = IncidentOf(leg);
        if (incident == StaysAway) return Judge(idNr, Wertung::NichtAngetreten);
        const TBaseControlCard card = MakeCard(leg, incident);
        if (Runner(TeilnSt::LNr) == leg) {
            TLogRow& row = finishes_.emplace_back();
            row.Assignment() = {.StartNr = StartNr(), .LNr = leg};
            row.Zeit = card.ZielStempel.CodeZeit - wk_.NullZeit;
            row.ChipCnt = LogFlag::Device | LogFlag::Numbered;
            row.FCode = LogFehler::None;
        }
        Remember(card, card.CheckStempel);
        for (const TStempelRec& punch : card.Stempel) {
            if (punch.CodeNr == ReadStationCode) Remember(card, punch);
        }
        const int owner = ProcessReadCard(db_, ToChipSatz(wk_, card), {}).IdNr;
        if (incident == GivesUp) Judge(owner, Wertung::Aufgegeben);
        if (incident == IsDisqualified) Judge(owner, Wertung::Disqu);
    }

    void Judge(int idNr, int ncKen) {
        db_.LocateOrThrow(idNr);
        StoreRunnerResult(db_.Teiln, db_.TeilnSt, db_.Kat,
                          {.NCKen = StoreManualAndComputeNCKen(db_, {.NCKen = ncKen})});
    }

    void Remember(const TBaseControlCard& card, const TStempelRec& punch) {
        TBaseOnlineStempel& kept = memories_[punch.CodeNr].emplace_back();
        kept.ChipNr = card.ChipNr;
        kept.CodeNr = punch.CodeNr;
        kept.CodeTag = punch.CodeTag;
        kept.CodeZeit = punch.CodeZeit;
    }

    const TDemoText& text_;
    const TQVWKDaten& wk_ = *AktWK();
    TCardTables db_{wk_};
    TDice dice_{3};
    std::vector<TLogRow> finishes_;
    std::map<int, std::vector<TBaseOnlineStempel>> memories_; // by station code
};

} // namespace

void RunRace(const TDemoText& text) {
    TDemoRace race(text);
    int legs = 0;
    for (const TDemoRow& kat : text["Kat"]) legs = std::max(legs, kat.Number("AnzL"));
    for (int leg = 1; leg <= legs; ++leg) race.RunLeg(leg);
    race.WriteFinishLog();
    race.ReadStations();
    TPunchUpdate radio(*AktWK(), FirstEvaluatedLesezeit(AktWK()->ChipOptions, Zeit::Keine));
    while (radio.Step()) continue;
}
