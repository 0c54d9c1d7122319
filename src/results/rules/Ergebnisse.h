// The results of the whole competition at one moment: times by TQVZeiten, places by TRangliste.
//
//     const TErgebnisse ergebnisse(dbs, {.NotstartAmEnde = true});
//     for (const TErgStaffel* staffel : ergebnisse.Staffeln(isOfMyClub)) …
//
// Each table is read once. So a list is quick over a network too, and its places fit its times
// while results keep coming in. Reserve teams and vacant places without a result are left out.
#pragma once

#include "data/export/ClubExport.h"
#include "data/export/QVExport.h"
#include "data/rules/ErgWert.h"

#include <QHash>

#include <deque>
#include <map>

class TQVZeiten;

struct TErgKat {
    int KatNr = 0;
    QString KatKurz, KatLang, KatTx;
    QList<int> Bahnen; // one for each leg; 0 is none
};

struct TErgLaeufer : TPersonExport {
    int IdNr = 0;
    int LNr = 0; // as stored: XtraLNr.h
    QString Name, ChipNr, Kombi;
    int SimpleTbNr = -1; // the course in simple mode
    int Ziel = Zeit::Keine;
    TErgWert Einzel; // among those who ran the same leg; an extra runner has no place

    int Leg() const;
    bool IsXtra() const;
    QString KombiText() const; // "ABA", "#3"
};

struct TErgStrecke {
    int Start = Zeit::Keine, Ziel = Zeit::Keine;
    TErgWert Einzel;
    TErgWert Gesamt;         // the team after this leg
    bool ImNotstart = false; // this leg or one before it
};

struct TErgStaffel : TExtraFelder {
    int IdNr = 0;
    int StartNr = 0; // 0 is none
    int ClubNr = -1;
    QString StBez, Name, NCKommentar;
    int GutZeit = Zeit::Keine, StrafZeit = Zeit::Keine;
    bool AKKen = false;
    const TErgKat* Kat = nullptr;
    const TOLClubExport* Club = nullptr; // an empty one when it has none
    std::vector<TErgStrecke> Strecken;   // one for each leg of the class, and at least one
    std::vector<TErgLaeufer> Laeufer;    // by leg; extra runners only with a result

    const TErgWert& Gesamt() const { return Strecken.back().Gesamt; }
    const TErgStrecke& StreckeOf(const TErgLaeufer& laeufer) const;
    int BahnOf(const TErgLaeufer& laeufer) const;
    int LegsDone() const;   // after which it has a total time
    bool HasResult() const; // on any leg
};

struct TErgStart { // a runner with his team
    const TErgStaffel* Staffel = nullptr;
    const TErgLaeufer* Laeufer = nullptr;
};

struct TErgOptions {
    bool NotstartAmEnde = false;
    // Teams of all classes that have the same courses are ranked together, and so are all runners
    // who have the same course on the same leg.
    bool NachBahnen = false;
    int NameLayout = 0;
    bool MitVakanten = false; // also the vacant places that have no result
};

class TErgebnisse {
public:
    // The tables are open, without filters, and are left so.
    TErgebnisse(const TQVExportDBs& dbs, const TErgOptions& options);
    TErgebnisse(const TErgebnisse&) = delete;

    const std::map<int, TErgKat>& Kategorien() const { return kategorien_; }

    // As lists show them: by place, then out of competition, those who are still running by how
    // far they are, and those with a result code.
    using TStaffeln = std::vector<const TErgStaffel*>;
    TStaffeln Staffeln(const std::function<bool(const TErgStaffel&)>& isWanted) const;
    // In that order by the times of their legs.
    std::vector<TErgStart> Laeufer(const std::function<bool(const TErgStart&)>& isWanted) const;

    const TErgStaffel* FindStaffel(int idNr) const { return staffelById_.value(idNr); }
    TErgStart FindLaeufer(int idNr) const { return laeuferById_.value(idNr); } // or two nulls

    // The class or course within which the runner is compared with others.
    int GruppeOf(const TErgStaffel& staffel, int leg) const;

private:
    void ReadStaffeln(const TQVExportDBs& dbs, TQVZeiten& zeiten);
    void ReadLaeufer(const TQVExportDBs& dbs);
    void ReadXtras(TErgStaffel& staffel, const TQVExportDBs& dbs, TQVZeiten& zeiten);
    void RechneErgebnisse();

    const TErgOptions options_;
    std::map<int, TErgKat> kategorien_;
    std::map<int, TOLClubExport> clubs_;
    std::deque<TErgStaffel> staffeln_;
    QHash<int, TErgStaffel*> staffelById_;
    QHash<int, TErgStart> laeuferById_;
};
