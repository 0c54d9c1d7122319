// The base of the start lists: the fields of teams and runners, groups, labels and exports. A list
// declares its selection and says in WriteRecord who makes a group:
//
//     const auto staffeln = Liste().Staffeln([&](const TRaceTeam& s) { return …; });
//     WriteStaffeln({.IdNr = nr, .Felder = {{Feld::Verein, name}}}, staffeln);
#pragma once

#include "startlists/lists/StartAuswahl.h"
#include "startlists/rules/Startliste.h"

class TQVRptStlBaseForm : public TStartAuswahlForm {
public:
    TZNGroupbox* gb_Staffeln;
    TZNCheckbox* fld_MitNamen;
    TZNGroupbox* gb_LabelSelect;
    TZNCheckCombobox* fld_SelectLNr;

    void CloseTables() override;
    void WriteLabels() override;
    void WriteLabelFields(int idNr) override;
    QString GetCSVHeader() override;
    QString GetCSVRecord(int idNr) override;   // the whole team, also for a runner's line
    QString WriteXMLRecord(int idNr) override; // the same

protected:
    // What a line of layout 1 shows, and whose IdNr it has. A team has its runners below it and a
    // label for each; a runner stands with the start of his leg.
    enum TZeilen { zlStaffeln, zlLaeufer };
    TQVRptStlBaseForm(QWidget* owner, const char* name, const QString& title, int reportId,
                      TZeilen zeilen = zlStaffeln);

    // --- For constructors ---

    // Some orders of the teams in a group.
    static inline const TSubIndex ByStartNr{"Startnr", Teiln::ByStartNr};
    static inline const TSubIndex ByKat{"Kategorie", Teiln::ByKatNr};
    static inline const TSubIndex ByClub{"Verein", Teiln::ByClubNr};
    static inline const TSubIndex ByEntry{"Eingabereihenfolge", {}};

    void AuswahlClubs();
    // IOF XML, with a class for each group.
    void OfferStartXML(TExportText groupV3, TExportText groupV2);
    void OfferKatXML();

    // --- While the tables are open ---

    const TStartliste& Liste(); // read once, in the order that the user has chosen

    struct TGruppe {
        int IdNr;
        std::vector<std::pair<int, QString>> Felder; // of its header
        QString KatTx = {};
    };
    TGruppe KatGruppe(const TRaceKat& kat, const QString& zusatz, std::size_t anz, int start);
    TGruppe ClubGruppe(const TRaceTeam& staffel, std::size_t anz);
    static QString WithAnzahl(const QString& text, std::size_t anz); // "H21  (25)"
    QString StartText(int zeit) const;                               // "Start: 10:00:00"

    // The header stays on one page with so many lines for each of the first teams.
    void WriteStaffeln(const TGruppe& gruppe, const TStartliste::TStaffeln& staffeln,
                       int linesPerTeam = 6);
    void WriteStarts(const TGruppe& gruppe, const std::vector<TStlStart>& starts);
    // Without a running number its column stays empty.
    void WriteStaffel(const TRaceTeam& staffel, int lfdNr = 0);
    void WriteStart(const TStlStart& start, int lfdNr = 0);
    // Those of them who have no start in their restart, below what has to be done about it.
    void WriteOhneStart(std::vector<TStlStart> starts);
    // Those of them whom the calculation of their restart would give another start by now.
    void WriteNeueStarts(const std::vector<TStlStart>& starts);

    virtual void WriteTeamColumns(ILabelFields& zeile, const TRaceTeam& staffel, int lfdNr);
    virtual void WriteStartColumns(ILabelFields& zeile, const TStlStart& start, int lfdNr);
    virtual int LabelStart(int lNr); // on a runner's label; the tables stand on his team and class

    // --- Hooks of the bases ---
    void DefineLabelFields() override;
    void CreateObjects() override;
    void BeforeWrite() override;

    TKarteiTable& BahnenDB = Table(Bahnen::Table);

private:
    TQVExportDBs ExportDBs() { return {TeilnDB, TeilnStDB, ClubDB, KatDB, &BahnTeilDB}; }
    bool HasLaeufer() const { return zeilen_ == zlStaffeln && fld_MitNamen->isChecked(); }
    void WriteGruppe(const TGruppe& gruppe, int linesToKeep);
    std::optional<int> TeamOfLine(int idNr);
    void WriteLabel(int stIdNr);

    TKarteiTable& TeilnDB = Table(Teiln::Table);
    TKarteiTable& TeilnStDB = Table(TeilnSt::Table, TeilnSt::ByStLNr);
    TKarteiTable& ClubDB = Table(Club::Table);
    TKarteiTable& BahnTeilDB = Table(BahnTeil::Table, BahnTeil::ByTbNrVar);
    const TZeilen zeilen_;
    std::optional<TStartliste> liste_;
};
