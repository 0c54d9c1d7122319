// Base of the start lists, with columns, groups, labels and exports. A list defines its selection
// in the constructor, and writes a group in WriteRecord():
//
//     const auto staffeln = Startliste().Staffeln([&](const TRaceTeam& s) { return …; });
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
    // Both return the whole team, also for a runner's line.
    QString GetCSVRecord(int idNr) override;
    QString WriteXMLRecord(int idNr) override;

protected:
    // What the main lines of a list show. zlStaffeln: teams, with their runners below them.
    // zlLaeufer: runners, with the starts of their legs.
    enum TLineKind { zlStaffeln, zlLaeufer };
    TQVRptStlBaseForm(QWidget* owner, const char* name, const QString& title, int reportId,
                      TLineKind zeilen = zlStaffeln);

    // --- For constructors ---

    // Sort orders for the teams of a group.
    static inline const TSubIndex ByStartNr{"Startnr", Teiln::ByStartNr};
    static inline const TSubIndex ByKat{"Kategorie", Teiln::ByKatNr};
    static inline const TSubIndex ByClub{"Verein", Teiln::ByClubNr};
    static inline const TSubIndex ByEntry{"Eingabereihenfolge", {}};

    void DefineClubAuswahl();
    // For exports to IOF XML, in which each group is a class.
    void DefineStartXMLExport(TExportText groupV3, TExportText groupV2);
    void DefineKatXMLExport();

    // --- While the tables are open ---

    const TStartliste& Startliste(); // read once, in the user's order

    struct TGroupHeader {
        int IdNr;
        std::vector<std::pair<int, QString>> Felder; // columns of the header line
        QString KatTx = {};
    };
    TGroupHeader KatHeader(const TRaceKat& kat, const QString& zusatz, std::size_t anz, int start);
    TGroupHeader ClubHeader(const TRaceTeam& staffel, std::size_t anz);
    static QString TitleWithCount(const QString& text, std::size_t anz); // "H21  (25)"
    QString StartText(int zeit) const;                                   // "Start: 10:00:00"

    // Keeps the header on the same page as the first teams. Each has linesPerTeam lines.
    void WriteStaffeln(const TGroupHeader& gruppe, const TStartliste::TStaffeln& staffeln,
                       int linesPerTeam = 6);
    void WriteStarts(const TGroupHeader& gruppe, const std::vector<TStlStart>& starts);
    // If lfdNr is 0, the column of the running number stays empty.
    void WriteStaffel(const TRaceTeam& staffel, int lfdNr = 0);
    void WriteStart(const TStlStart& start, int lfdNr = 0);
    // Lists the runners of restarts who have no start yet, and tells the user what to do.
    void WriteMissingStarts(std::vector<TStlStart> starts);
    // Lists the runners who would start at another time if their restart were calculated again.
    void WriteOutdatedStarts(const std::vector<TStlStart>& listedStarts);

    virtual void WriteTeamColumns(ILabelFields& zeile, const TRaceTeam& staffel, int lfdNr);
    virtual void WriteStartColumns(ILabelFields& zeile, const TStlStart& start, int lfdNr);
    // Returns the start time for a runner's label. His team and class are the current records.
    virtual int StartZeitForLabel(int lNr);

    // --- Hooks of the bases ---
    void DefineLabelFields() override;
    void CreateObjects() override;
    void BeforeWrite() override;

    TKarteiTable& BahnenDB = AddTable(Bahnen::Table);

private:
    TQVExportDBs ExportDBs() { return {TeilnDB, TeilnStDB, ClubDB, KatDB, &BahnTeilDB}; }
    bool ShowsLaeufer() const { return zeilen_ == zlStaffeln && fld_MitNamen->isChecked(); }
    void WriteGroupHeader(const TGroupHeader& gruppe, int linesToKeep);
    std::optional<int> FindTeamAndLocateRunnerOfLine(int idNr);
    void WriteLabel(int stIdNr);

    TKarteiTable& TeilnDB = AddTable(Teiln::Table);
    TKarteiTable& TeilnStDB = AddTable(TeilnSt::Table, TeilnSt::ByStLNr);
    TKarteiTable& ClubDB = AddTable(Club::Table);
    TKarteiTable& BahnTeilDB = AddTable(BahnTeil::Table, BahnTeil::ByTbNrVar);
    const TLineKind zeilen_;
    std::optional<TStartliste> liste_;
};
