// Who starts when: the teams with their runners and the starts of their legs. A copy of the tables,
// read in one pass each, from which the start lists and the lists of mass starts are made.
#pragma once

#include "data/export/ClubExport.h"
#include "data/export/QVExport.h"
#include "data/rules/XtraLNr.h"
#include "startlists/rules/KatStarts.h"

#include <map>

// The texts of fields, kept to be written later.
class TStlFelder : public ILabelFields {
public:
    void WriteFeld(const QString& text, int feldId, int = 0) override {
        texts_.emplace_back(feldId, text);
    }
    void WriteTo(ILabelFields& to) const;
    QString operator[](int feldId) const;

private:
    std::vector<std::pair<int, QString>> texts_;
};

struct TStlLaeufer {
    int IdNr = 0;
    int LNr = 0;
    TStlFelder Felder = {}; // those of LaeuferFelder

    int Leg() const { return SplitLNr(LNr).Leg; }
};

struct TStlStrecke {
    int Start = Zeit::Keine; // as it counts; none while the runner waits
    bool IsFest = false;     // in the mass start, whenever the handover is
    // Of the leg before: its finish, and whether the team never started. Both for legs with a mass
    // start or a restart only.
    int ZielVorher = Zeit::Keine; // or Zeit::NichtAngetreten
    bool IsNichtAngetreten = false;
};

struct TStlStaffel : TExtraFelder {
    int IdNr = 0;
    QVariant StartNr, ClubNr, KatNr;
    QString StBez;
    bool AKKen = false;
    bool HasZiel = false;            // in any leg
    const TKatStarts* Kat = nullptr; // none for an unknown class
    const TOLClubExport* Club = nullptr;
    std::vector<TStlStrecke> Strecken; // of its class
    std::vector<TStlLaeufer> Laeufer;  // by leg, as SortTeilnstDB has them

    bool IsReserve() const { return KatNr == QVariant(ReserveKatNr); } // only holds a second chip
    TStlStrecke Strecke(int lNr) const;
    QString ClubText(bool abkFirst = true) const; // "OLG Altdorf", or "Altdorf, OLG"
    QString KatKurz() const;
    QString KatLang() const;
    QString AKPrefix() const; // "AK " for a team outside the competition
    QString Name() const;     // with that in front
};

// A runner with his team.
struct TStlStart {
    const TStlStaffel* Staffel;
    const TStlLaeufer* Laeufer;

    TStlStrecke Strecke() const { return Staffel->Strecke(Laeufer->Leg()); }
    // Of those of a mass start: he is in it, or will be unless his handover comes first.
    bool IsImNotstart() const;
    bool IsWaiting() const;
    // In a restart: nothing says when he starts, though he can. Not of vacant places.
    bool LacksStart() const;
};

class TStartliste {
public:
    // The tables must have no filter; all four are moved. With a class, only its teams are read.
    TStartliste(const TQVExportDBs& dbs, int nameLayout, std::optional<int> onlyKatNr = {});
    TStartliste(const TStartliste&) = delete;

    const TKatStarts* FindKat(int katNr) const; // or null
    const TStlStaffel* FindStaffel(int idNr) const;
    std::optional<TStlStart> FindLaeufer(int idNr) const;
    int CountStaffeln(const QVariant& katNr) const { return counts_.value(katNr.toInt()); }

    // In the order that the table of teams had; none of the reserve class.
    using TStaffeln = std::vector<const TStlStaffel*>;
    TStaffeln Staffeln(const std::function<bool(const TStlStaffel&)>& isWanted = {}) const;
    // Of these teams, in their order: the runners of all restarted legs, or of one of them.
    static std::vector<TStlStart> RestartLaeufer(const TStaffeln& staffeln, int onlyLNr = 0);
    // The runners of the legs whose mass start is at that time, also those who were sent off before
    // it, by start number and leg. Without vacant places that never finished a leg.
    std::vector<TStlStart> NotstartLaeufer(int zeit) const;

private:
    void ReadStaffeln(const TQVExportDBs& dbs, std::optional<int> onlyKatNr);
    void ReadLaeufer(TDataSet& teilnStDB, int nameLayout);

    std::map<int, TKatStarts> kats_;
    std::map<int, TOLClubExport> clubs_;
    std::map<int, TStlStaffel> staffeln_; // by IdNr
    QHash<int, int> counts_;              // of teams, by class
    QHash<int, TStlStart> laeufer_;
    TStaffeln order_;
};
