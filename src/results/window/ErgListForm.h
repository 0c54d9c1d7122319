// A result list. Its report code determines what it shows (ErgListen.h). Derived windows let the
// user select classes, clubs …, and write the results of each in WriteRecord().
#pragma once

#include "results/rules/Zwischenzeiten.h"
#include "results/window/ErgListen.h"
#include "results/window/QVRptErgBase.h"

struct TXMLRunnerResult;

class TErgListForm : public TQVRptErgBaseForm {
public:
    // If ticked, runners' lines also show the place on the leg and the team's place after the leg.
    TZNCheckbox* fld_ErgKatOffzExt;

    void CloseTables() override;
    void WriteLabelFields(int idNr) override;

    // --- Exports: ErgListExport.cpp. A record is a team; in lists of single legs a runner ---

    QString GetCSVHeader() override;
    QString GetCSVRecord(int idNr) override;
    QString WriteXMLRecord(int idNr) override;
    QString WriteXMLGroup(int katNr) override;
    void WriteXMLBody(TWartebox& box, TTextWriter& file) override;

protected:
    TErgListForm(QWidget* owner, const char* name, int reportCode);

    const TErgListe& Liste;
    bool ByBahnen = false; // see TErgOptions

    // Returns the results in the open tables. CloseTables() discards them.
    const TErgebnisse& Ergebnisse();

    // The line layouts. lyRecord is a team, or a runner in lists of single legs.
    enum TLayout { lyRecord = 1, lyLaeufer, lyKatTx, lyPosten, lyZwischenzeiten };

    struct TGruppe {
        int IdNr = 0; // for the exports and e-mails
        // Each name is followed by the counts of classified and all entries: "H21  (12/15)".
        std::vector<std::pair<TFeld, QString>> Names;
        std::vector<std::pair<TFeld, QString>> Felder = {};
        QString Text = {}; // a line below the header
        int BahnNr = 0;    // if set, only runners on this course get split times
    };
    // Writes nothing if the group has no entries.
    void WriteGroup(const TGruppe& gruppe, TErgebnisse::TStaffeln staffeln);
    // Writes a ranking for each leg, with all runners who have a result.
    void WriteLegRankings(TGruppe gruppe,
                          const std::function<bool(const TErgTeamRunner&)>& isWanted);
    // Writes no group header. If `splitsOnlyForBahnNr` isn't 0, only runners on this course get
    // split times.
    void WriteStaffel(const TErgStaffel& staffel, int splitsOnlyForBahnNr = 0);

    // Returns the teams by class, and within a class by place.
    TErgebnisse::TStaffeln StaffelnByKat(const std::function<bool(const TErgStaffel&)>& isWanted);

    void AddPlaceLimitField();

    void DefineLabelFields() override;
    void ReadSettings() override;
    void WriteSettings() override;
    void SetErgListTitel() override;
    void BeforeWrite() override;

private:
    TErgOptions Options() const;
    TZwischenzeiten& Zwischenzeiten();
    bool IsListed(const TErgStaffel& staffel) const;
    bool PrintsLaeufer() const;
    void WriteGroupHeader(const TGruppe& gruppe, int anzGewertet, int anz, int firstLines);
    void WriteLaeufer(const TErgTeamRunner& teamRunner);
    void WriteLaeuferWithSplits(const TErgTeamRunner& teamRunner,
                                const std::vector<TZwischenzeit>& zeiten);
    void WritePresse(const TErgStaffel& staffel);
    QString GetCSVLaeufer(const TErgTeamRunner& teamRunner);
    TXMLRunnerResult XMLRunnerResult(const TErgTeamRunner& teamRunner);

    TKarteiTable& ChipDB = AddTable(Chip::Table);
    TKarteiTable& PosReservDB = AddTable(PosReserv::Table);
    TZNSpinEdit* fld_AnzPlaetze = nullptr;
    TErgOptions builtOptions_;                // of the last build; exports and labels use them
    std::optional<QString> earlierCardsText_; // std::nullopt: not read yet
    std::optional<TErgebnisse> ergebnisse_;
    std::optional<TZwischenzeiten> zwischenzeiten_;
};
