// A result list whose code tells what it shows (ErgListen.h). It has the lines, labels and exports
// of teams and runners; a derived window declares its selection and says in WriteRecord which of
// them make a group.
#pragma once

#include "results/rules/Zwischenzeiten.h"
#include "results/window/ErgListen.h"
#include "results/window/QVRptErgBase.h"

struct TXMLRunnerResult;

class TErgListForm : public TQVRptErgBaseForm {
public:
    // Runners with place and difference on their leg, and the team's standing after it.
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

    // Of the open tables. They are read when first asked for, and go when the tables are closed.
    const TErgebnisse& Ergebnisse();

    // The layouts of the lines. In lists of single legs the first is a runner's.
    enum TLayout { lyRecord = 1, lyLaeufer, lyKatTx, lyPosten, lyZwischenzeiten };

    struct TGruppe {
        int IdNr = 0; // for the exports and e-mails
        // Those of the first get the numbers of entries behind them: "H21  (12/15)".
        std::vector<std::pair<TFeld, QString>> Names;
        std::vector<std::pair<TFeld, QString>> Felder = {};
        QString Text = {}; // a line below the header
        int BahnNr = 0;    // split times only of this course
    };
    // Nothing is written of a group without entries.
    void WriteStaffeln(const TGruppe& gruppe, TErgebnisse::TStaffeln staffeln);
    // The ranking of each leg, with those of its runners who have a result.
    void WriteStrecken(TGruppe gruppe, const std::function<bool(const TErgTeamRunner&)>& isWanted);
    void WriteStaffel(const TErgStaffel& staffel, int bahnNr = 0); // without a group

    // By class, and in it by place: for groups such as clubs.
    TErgebnisse::TStaffeln StaffelnByKat(const std::function<bool(const TErgStaffel&)>& isWanted);

    // For lists of winners: only the first places, as many as the user says.
    void AddPlaceLimit();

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
    void WriteLaeufer(const TErgTeamRunner& start);
    void WriteZwischenzeiten(const TErgTeamRunner& start, const std::vector<TZwischenzeit>& zeiten);
    void WritePresse(const TErgStaffel& staffel);
    QString GetCSVLaeufer(const TErgTeamRunner& start);
    TXMLRunnerResult XMLRunnerResult(const TErgTeamRunner& start);

    TKarteiTable& ChipDB = AddTable(Chip::Table);
    TKarteiTable& PosReservDB = AddTable(PosReserv::Table);
    TZNSpinEdit* fld_AnzPlaetze = nullptr;
    TErgOptions builtOptions_;           // exports and labels rank as the list does
    std::optional<QString> earlierCardsText_; // what is said of them; none: not asked yet
    std::optional<TErgebnisse> ergebnisse_;
    std::optional<TZwischenzeiten> zwischenzeiten_;
};
