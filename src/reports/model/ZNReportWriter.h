// The report model. Every list of the program is a sequence of typed lines. One layout describes
// the group headers, and five layouts, numbered 1 to 5, describe the other lines.
//
// A report window owns a TZNReportWriter, and builds a report like this:
//
//     writer.BeginUpdate();
//     writer.CalcSizes();
//     writer.ClearReport();
//     QString zeile = writer.InitRptZeile(1);
//     writer.WriteRptColumn(1, zeile, IntFeldToRptStr(nr), 5);
//     writer.WriteList(1, zeile, idNr);
//     writer.EndUpdate();
#pragma once

#include "framework/config/ExportTyp.h"
#include "reports/model/ReportLayouts.h"
#include "reports/model/RptLabelListe.h"

#include <array>

class IReportPreview;

enum TZeilenTyp {
    ztHeader = 1, // header of a group: class, club, course …
    ztLog,        // a message
    ztLeer,
    ztStrich,      // horizontal line across the page
    ztFF,          // page break
    ztCondFF,      // page break unless the number of lines in Zeilentext fits on the page
    ztResetPageNo, // page numbers start again at 1
    ztListe = 100, // plus the number of the layout: 101 to 105
};

struct TReportZeile {
    static constexpr int KeinSatz = -1;      // the line doesn't show a record
    static constexpr int Fortsetzung = -100; // the line continues the record of the line before

    int zTyp;
    int IdNr; // of the record that the line shows
    QString Zeilentext;
};

enum class TPublishTyp : quint8 { TXT, HTML, PDF };
enum TTeilnReportTyp { trtKeine, trtKategorie, trtClub, trtBahn, trtNation, trtRegion };

// An array for the five layouts, with indexes from 1.
template <class T>
class TPerLayout {
public:
    static constexpr int Anzahl = 5;
    T& operator[](int n) { return items_.at(n - 1); }
    const T& operator[](int n) const { return items_.at(n - 1); }
    auto begin() { return items_.begin(); }
    auto end() { return items_.end(); }
    auto begin() const { return items_.begin(); }
    auto end() const { return items_.end(); }

private:
    std::array<T, Anzahl> items_{};
};

class TZNReportWriter : public TReportLayouts {
public:
    // Both pointers may be null. The report owns neither, and the preview must outlive it.
    TZNReportWriter(QWidget* reportForm, IReportPreview* reportGrid);
    ~TZNReportWriter() override;

    IReportPreview* const ReportGrid;

    // --- The lines ---

    std::vector<TReportZeile> ZeilenListe;

    void ClearReport(); // afterwards the report has one blank line
    void BeginUpdate();
    void EndUpdate();     // appends a blank line and shows the report
    void RefreshReport(); // repaints

    void WriteHeader(const QString& zeile, int idNr);
    void WriteList(int n, const QString& zeile, int idNr);
    void WriteLeer();
    void WriteStrich();
    void WriteFF();
    void WriteCondFF(int anz);
    void ResetPageNo();
    // Lines written between these two calls stay on one page if they fit.
    [[nodiscard]] std::size_t BeginUnbrokenBlock();
    void EndUnbrokenBlock(std::size_t block);
    // Appends a message unless it is empty. If `showAtOnce` is set, a log window scrolls to the end
    // and processes events, during which the user may close the window.
    void WriteLog(const QString& zeile, bool showAtOnce = false, int idNr = TReportZeile::KeinSatz);
    // Appends `zeile`, a line with the columns of layout 1.
    void WriteLogFormat(const QString& zeile, bool showAtOnce = false,
                        int idNr = TReportZeile::KeinSatz);

    // A log window shows each line at once. Above LogLinesLimit lines, it deletes the oldest fifth.
    bool IsLogWindow = false;
    int LogLinesLimit = 1000;

    // --- Layouts of lines ---

    TPerLayout<TRptLabelListe> RptLabelListe;
    TRptLabelListe HeaderLabelListe;
    // Returns the layout of a line type, or layout 1 for messages and other lines without a layout.
    const TRptLabelListe& ColumnsOfLineType(int zTyp) const;

    // If set, lines of layout SubHeaderLabelNr are headings inside a group, and are repeated after
    // a page break.
    bool SubHeaderAktiv = false;
    int SubHeaderLabelNr = 1;

    // Number of the layout whose lines are headings of the lines below them; 0 for none. After a
    // page break, the last heading is repeated if lines that belong to it follow.
    int BlockLabelNr = 0;

    QString InitRptZeile(int n) const { return RptLabelListe[n].InitRptZeile(); }
    QString InitHeaderZeile() const { return HeaderLabelListe.InitRptZeile(); }
    void WriteRptColumn(int n, QString& zeile, const QString& text, int feldId,
                        int index = 0) const {
        RptLabelListe[n].WriteRptColumn(zeile, text, feldId, index);
    }
    void WriteHeaderColumn(QString& zeile, const QString& text, int feldId, int index = 0) const {
        HeaderLabelListe.WriteRptColumn(zeile, text, feldId, index);
    }
    QString GetRptColumnText(int n, const QString& zeile, int feldId, int index = 0) const {
        return RptLabelListe[n].GetRptColumnText(zeile, feldId, index);
    }
    QString GetHeaderColumnText(const QString& zeile, int feldId, int index = 0) const {
        return HeaderLabelListe.GetRptColumnText(zeile, feldId, index);
    }

    int GetAnzReihenFelder(int n, int feldId) const {
        return RptLabelListe[n].GetAnzReihenFelder(feldId, true);
    }
    void SetAnzReihenFelder(int n, int feldId, int count) {
        RptLabelListe[n].SetAnzReihenFelder(feldId, count);
    }
    void UpdateRptColumnHeader(int n, const QString& text, int feldId, int index = 0) {
        RptLabelListe[n].UpdateRptColumnHeader(text, feldId, index);
    }
    void StripRptSerienColumnHeader(int n, int feldId, int index = 0) {
        RptLabelListe[n].StripRptSerienColumnHeader(feldId, index);
    }
    bool IsDefaultHeader(int n, int feldId, int index = 0) const {
        return RptLabelListe[n].IsDefaultHeader(feldId, index);
    }
    void ShowRptLabel(int n) { RptLabelListe[n].HeaderAusgeben = true; }
    bool RptLineisVisible(int n) const { return RptLabelListe[n].IsVisible(); }
    int VisibleLineCount() const;

    void WriteLabel(int n, const QString& text, bool showField, int xPos, int breite, int format,
                    int feldId, const TZNFont* font = nullptr) {
        RptLabelListe[n].InsertLabel(text, feldId, showField, xPos, breite, format, font);
    }
    void WriteHeaderLabel(const QString& text, bool showField, int xPos, int breite, int format,
                          int feldId, const TZNFont* font = nullptr) {
        HeaderLabelListe.InsertLabel(text, feldId, showField, xPos, breite, format, font);
    }

    // --- For the outputs. Only group headers and lines of the five layouts can have records ---

    QString FindFirstzTypLine(int zTyp) const; // the first line with a record
    int CountzTypRecords(int zTyp) const;
    QString GetExportDateiname() const; // starts with the time if the user has chosen that

    // --- On the screen, in pixels at 96 dpi ---

    int ZoomFaktor = 75; // percent
    int maxZeilenBreite = 0;
    int ColW = 0; // average character width, also the left margin and the gap between columns
    int DefaultRowHeight = 19;
    int HeaderHeight = 0; // height of the captions above the lines

    void CalcSizes(); // call it after a change of layout or zoom
    int CalcRowHeight(int index) const;
    void UpdateMaxLineWidth(int width);
    int ScaleToScreen(double value) const;          // applies the zoom
    QFont GetScreenFont(const TZNFont& font) const; // with the zoom

    static int GetMMFromPixel(int pixel); // tenths of a millimetre
    static int GetPixelFromMM(int zehntelMM);
    int GetMMFromSpalten(int count) const;

    // --- Settings of the layout in use ---

    int ORand = 0, URand = 0, LRand = 0, RRand = 0; // printer margins, tenths of a millimetre
    int Kopien = 1;
    bool SeitenTrennen = false; // each group on a new page

    // --- Settings for all layouts of the report ---

    QString ListTitel;
    QString ListDatum; // when the list was built; empty for logs, which use the current time
    QString GetListDatumOrNow() const;
    bool EditErlaubt = true; // the layout editor may change the columns

    TExportTyp ExportTyp = TExportTyp::CSV;
    QString CSVFilename, XMLFilename, PresseExportFilename, ExportDLLFilename;
    bool ExportToDLL = false;
    bool ExportToWeb = false;
    bool ExportUniqueFileNames = false;
    TWebServer ExportHost;
    bool XMLExportUtf8 = true;

    TPublishTyp PublishTyp = TPublishTyp::HTML;
    QString HTMLFileName, TXTFilename;
    bool PublishToWeb = false;
    bool PublishUniqueFileNames = false;
    TWebServer PublishHost;
    bool TxtInsertTabs = false;
    bool HTMLExportUTF8 = true;
    bool HTMLCSSinSeiten = false;
    bool HTMLSeitentrennen = false; // each group in its own file
    bool HTMLColorEven = true;
    TPerLayout<bool> HTMLColorZeile; // layouts whose lines have alternating colours

    QString EMailBetreff;
    QStringList EMailtext;

    // --- What the report window allows ---

    bool AllowXML3 = false; // IOF 3.0
    bool AllowXML = false;  // IOF 2.0.3
    bool AllowHTML = true;
    int TeilnReportTyp = trtKeine; // the kind of groups, for links between HTML pages

    bool RereadLayout() override; // also rearranges the lines to fit the new columns

    // --- Saving; see TReportLayouts ---

    bool SaveLayoutSettings(const QString& fileName = {}, bool withNameAndDate = true);
    bool SaveExportSettings(const QString& fileName = {});
    bool SavePublishSettings(const QString& fileName = {});
    bool SaveEMailSettings(const QString& fileName = {});

    void Clear(bool layoutOnly);
    void ClearDruckerLayout();
    void ClearReportLayout();

protected:
    QString ReadReleaseDate(const IniFile& ini) const override;
    void ReadGeneralSettings(const IniFile& ini) override;
    void WriteGeneralSettings(IniFile& ini) override;
    bool ReadLayout(const IniFile& ini) override;
    void WriteLayout(IniFile& ini) override;
    void WritePrinterSettings(IniFile& ini) override;

private:
    static const TKind& Kind();
    void AddLine(int zTyp, const QString& zeile, int idNr = TReportZeile::KeinSatz);
    void ReduceLines();
    void ScrollAndProcessMessages();
    bool CanHaveRecords(int zTyp) const;

    void ReadOutputSettings(const IniFile& ini);
    QString LineSectionName(int n) const; // of the current layout
    void WriteColumns(IniFile& ini, const QString& section, const TRptLabelListe& liste) const;
    std::vector<TSetting> CommonExportSettings();
    std::vector<TSetting> SettingsOfExportType(TExportTyp typ);
    std::vector<TSetting> CommonPublishSettings();
    std::vector<TSetting> SettingsOfPublishType(TPublishTyp typ);
    std::vector<TSetting> PageSettings();
};
