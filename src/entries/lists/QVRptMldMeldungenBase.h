// The base of the lists of entered teams and of their fees: the lines of teams and runners, the
// label of a team, and the exports. A window adds its selection and says what makes a group.
//
// With "Nur gemietete Chips" a list of entries is another report, with an id and layouts of its
// own, that has a line for each runner with a rented chip. The settings count from the next build:
// until then labels and exports go by the report that is shown.
#pragma once

#include "data/export/QVExport.h"
#include "entries/rules/Meldungen.h"
#include "reports/window/ListForm.h"

#include <unordered_map>

class TQVRptMldMeldungenBaseForm : public TListForm {
public:
    TZNGroupbox* gb_Staffeln;
    TZNCheckbox* fld_MitNamen;
    TZNCheckbox* fld_Rented;
    TZNMenuItem* miExportStandardFormat;
    TZNMenuItem* miExportLegs;

    void OpenTables() override;
    void CloseTables() override;
    QString GetCSVHeader() override;
    QString GetCSVRecord(int idNr) override;
    QString WriteXMLRecord(int idNr) override;
    void WriteLabelFields(int idNr) override;

protected:
    struct TMldListe {
        QString Title; // native
        int ReportId = 0;
        int RentedId = 0; // none: a list of fees, without runners, rented chips and XML
        int LabelId = 2010900;
    };
    TQVRptMldMeldungenBaseForm(QWidget* owner, const char* name, const TMldListe& liste);

    void DefineLabelFields() override;
    void DoRefresh() override;
    void SetListTitel() override;
    void AdjustColumnHeaders() override;
    void BeforeWrite() override;
    void AfterWrite() override;

    // Read when it is first asked for, and valid until the tables are closed.
    const TMeldungen& Meldungen();
    TQVExportDBs ExportDBs();

    // A class or club under its header; nothing when it has no line.
    void WriteGroup(TReportFelder header, int idNr, const TMldStaffeln& staffeln);
    static QString WithCount(const QString& name, const TMldStaffeln& staffeln); // "H21  (24)"
    // With its runners, if they are wanted; or its rented chips. A running number of 0 isn't shown.
    void WriteStaffel(const TMldStaffel& staffel, int lfdNr);
    virtual void WriteTeamLine(TReportFelder& zeile, const TMldStaffel& staffel, int lfdNr);

    TKarteiTable& KatDB = AddTable(Kat::Table);
    TKarteiTable& ClubDB = AddTable(Club::Table);
    TKarteiTable& AdressDB = AddTable(Adress::Table);
    TKarteiTable& TeilnDB = AddTable(Teiln::Table);

private:
    static constexpr int RunnerLine = 2;

    bool IsMietChipList() const { return ReportWriter.ReportId == liste_.RentedId; }
    bool IsRunnerExport() const { return IsMietChipList() || rpt_ztExport == ztListe + RunnerLine; }
    void BuildExportMenue();
    void EnableLabelsAndExports();
    void BuildRunnerLines();
    void WriteStaffelFelder(TReportFelder& zeile, const TMldStaffel& staffel) const;
    void WriteMietChipLines(const TMldStaffel& staffel);
    void miExportLegsClick();

    TKarteiTable& TeilnStDB = AddTable(TeilnSt::Table);
    TKarteiTable& BahnenDB = AddTable(Bahnen::Table);
    TKarteiTable& BahnTeilDB = AddTable(BahnTeil::Table);

    const TMldListe liste_;
    bool showsRunners_ = false; // the report that is shown has the runners below their teams
    std::optional<TMeldungen> meldungen_;
    std::unordered_map<int, TReportFelder> runnerLines_; // by the runner's IdNr, during a build
    int AnzGemietet = 0;
};

QString BetragText(TCents betrag); // "12,50 €", also for 0
QString ExportBetragText(TCents betrag); // "12,50", for exports
