// The base of the lists of entries and fees. Writes the lines of teams and runners, the teams'
// labels, and the exports. A derived window defines the selection and the groups.
//
// "Nur gemietete Chips" turns a list of entries into another report, with its own id and layouts
// and a line for each runner with a rented card. The option takes effect at the next refresh, also
// for labels and exports.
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
        QString Title; // German, not translated
        int ReportId = 0;
        int RentedId = 0; // 0 for lists of fees, which have no runners, rented cards or XML
        int LabelId = 2010900;
    };
    TQVRptMldMeldungenBaseForm(QWidget* owner, const char* name, const TMldListe& liste);

    void DefineLabelFields() override;
    void DoRefresh() override;
    void SetListTitel() override;
    void AdjustColumnHeaders() override;
    void BeforeWrite() override;
    void AfterWrite() override;

    // Reads the entries on the first call. They are valid until the tables are closed.
    const TMeldungen& Meldungen();
    TQVExportDBs ExportDBs();

    // Writes the header and teams of a class or club, or nothing if there are no lines.
    void WriteGroup(TReportFelder header, int idNr, const TMldStaffeln& staffeln);
    static QString WithCount(const QString& name, const TMldStaffeln& staffeln); // "H21  (24)"
    // Writes the team's line, and its runners if the list shows them. The list of rented cards gets
    // only the runners. `lfdNr` is the line's number in the list, or 0 for none.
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
    void WriteKatAndStartFelder(TReportFelder& zeile, const TMldStaffel& staffel) const;
    void WriteMietChipLines(const TMldStaffel& staffel);
    void miExportLegsClick();

    TKarteiTable& TeilnStDB = AddTable(TeilnSt::Table);
    TKarteiTable& BahnenDB = AddTable(Bahnen::Table);
    TKarteiTable& BahnTeilDB = AddTable(BahnTeil::Table);

    const TMldListe liste_;
    bool showsRunners_ = false; // the displayed report contains runners
    std::optional<TMeldungen> meldungen_;
    std::unordered_map<int, TReportFelder> runnerLines_; // by the runner's IdNr, during a refresh
    int AnzGemietet = 0;
};

QString ExportBetragText(TCents betrag); // "12,50", for exports
