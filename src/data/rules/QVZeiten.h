// The rules of a relay: from the stored start and finish times of a team to its times. The
// places that follow from them are in Ranking.h.
//
// Stored times count from the competition's zero time; Zeit::Keine is no time. Leg 1 starts at the
// class's StartZ1. A later leg starts at the handover, or in its mass start when that came first.
// Nothing here writes a competition table.
#pragma once

#include "framework/basics/WKZeit.h"
#include "tables/dataset/Dataset.h"

#include <array>

// Times of the team that teilnDB stands on. katDB is moved to the team's class where it stands on
// another one. What can't be calculated, because a value is Null or its field missing, is no time.
//
// Fields are looked up once: make the object after the tables were opened and keep it.
class TQVZeiten {
public:
    // nullZeit is the competition's zero time. teilnStDB is needed for extra runners only.
    TQVZeiten(int nullZeit, TDataSet& teilnDB, TDataSet& katDB, TDataSet* teilnStDB = nullptr);

    int CalcStartzeit(int lNr);
    // Of a leg up to 10, else of the extra runner that teilnStDB stands on; so too the next.
    TWKZeit CalcZielzeit(int lNr, bool absolut, TWKZeitFormat format);
    TWKZeit CalcEinzelzeit(int lNr, TWKZeitFormat format);
    // Total and result code over the legs up to calcLNr. Penalty and credit count only when that is
    // the whole team. notstartOK: a leg from 2 on started in its mass start.
    TWKZeit CalcGesamtzeit(int calcLNr, bool& notstartOK, TWKZeitFormat format);

    bool IsImNotstart(int lNr); // the leg started in its mass start

    // --- Of the class that katDB stands on ---

    bool IsRestartLeg(int lNr) const;
    bool HatRestart() const;
    // The race time at a control. After a restart it is the leader's time at the restart and the
    // time since. Raises where a value is Null.
    int CalcSpKatZeit(int zeit, int lNr, int lastRestartStrecke, int restartLeaderzeit) const;

private:
    struct TLegFields {
        TField* Start;
        TField* Ziel;
        TField* NCKen;
        TField* NotStart;
        TField* Restart;
    };

    const TLegFields& Leg(int lNr) const { return legs_.at(static_cast<std::size_t>(lNr) - 1); }
    bool FindKat();
    int TeamNCKen(int legCount) const;
    bool HasAllZiele(int legCount, bool& notstartOK) const;
    int SumEinzelzeiten(int legCount, TWKZeitFormat format);
    int MitStrafeUndGutschrift(int zeit) const;

    int nullZeit_;
    TDataSet& katDB_;
    TDataSet* teilnStDB_;
    TField& teilnKatNr_;
    TField& katNr_;
    TField& anzL_;
    TField* startZ1_;
    TField* strafZeit_;
    TField* gutZeit_;
    TField* xtraZiel_ = nullptr;
    TField* xtraNCKen_ = nullptr;
    std::array<TLegFields, 10> legs_;
};

// --- Texts of runners, teams and controls ---

int GetTeilnStLNr(TDataSet& teilnStDB); // the leg of a runner, extra runners included
QString GetTeamBezText(TDataSet& teilnDB, TDataSet& clubDB);
QString GetStaffelText(TDataSet& teilnDB, TDataSet& clubDB); // "12  OLG Altdorf 1"
QString FormatTeamBez(const QString& club, const QString& stBez);
// "3 (47)": place in the course and code; code 999 is the finish.
QString GetZielstempelText(int pos, int code);
void ParseZielstempelText(const QString& text, int& pos, int& code);
