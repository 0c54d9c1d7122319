// The base of all report windows: lists, protocols and runs over the open competition.
//
// It brings the frame with the outputs, the layout toolbar, a settings panel, the grid in which
// people select what they want in the report, and the preview. F5 builds the report anew. A window
// adds its controls and columns in its constructor, in the native language, and overrides hooks.
// Lists derive from TListForm (ListForm.h), which serves most of them from declarations.
//
// The panel "Auswahl" is there when tvReportAuswahl has columns; without it WriteAll writes the
// whole report. The panel "Einstellungen" is there when something in it can be seen.
//
// While a report is built, printed or exported, the window is disabled and can't be closed: no hook
// of a build has to fear that it is gone. Whoever wants to close it from there posts that:
//     PostCall(this, [this] { Close(); });
// It frees itself when it closes.
#pragma once

#include "framework/controls/edits/ZNCheckCombobox.h"
#include "framework/controls/forms/Unattended.h"
#include "framework/grid/ZNAuswahlGrid.h"
#include "framework/work/FensterForm.h"
#include "reports/model/ZNLabelLayout.h"
#include "reports/model/ZNReportWriter.h"
#include "reports/window/LabelPrint.h"
#include "reports/window/ReportLayoutBox.h"
#include "reports/window/ReportOutputs.h"
#include "reports/window/ZNReportGrid.h"

class TKarteiTable;
class TTextWriter;
class TWartebox;
class TWorkColumnChooser;

enum TEMailTyp { emHTML = 1, emPDF, emLabelPDF };

class TBaseReportForm : public TFensterForm {
public:
    ~TBaseReportForm() override;

    // --- Title bar, with the sub-menus that its items open. gb_ZeitFormat is hidden ---
    TZNMenuItem* miAuswahlGridLayout;
    TZNMenuItem* miAuswahlGridColumns; // hidden unless the window shows it

    TZNSubMenu* smAuswahlGridLayout;
    TZNMenuItem* miOptimizeAuswahlGrid;
    TZNMenuItem* miRestoreAuswahlGrid;
    TWorkColumnChooser* smAuswahlGridColumns;

    TZNCheckbox* fld_ShowReportMenue;
    TZNCheckbox* fld_ShowReportMenueCaptions;
    TZNCheckbox* fld_ShowLayoutMenue;
    TZNCheckbox* fld_ShowLayoutMenueCaptions;

    // --- Outputs; further items go into the menu's Items ---
    TZNMenuBar* mnReportMenue;
    TZNMenuItem* miRefresh;
    TZNMenuItem* miDrucker;
    TZNMenuItem* miPdf;
    TZNMenuItem* miLabel;
    TZNMenuItem* miLabelPdf;
    TZNMenuItem* miPublish;
    TZNMenuItem* miExport;
    TZNMenuItem* miSendEMails; // hidden unless the window shows it and handles its items
    TZNSubMenu* smSendEMails;
    TZNMenuItem* miSendEMailsHTML; // hidden
    TZNMenuItem* miSendEMailsPDF;
    TZNMenuItem* miSendEMailsLabelsPDF;

    // --- Layouts ---
    TZNMenuBar* mnReportLayoutMenue;
    TZNMenuPanel* mpReportLayout;
    TZNCombobox* fld_LayoutNamen;
    TZNSpinEdit* fld_ZoomFaktor;
    TZNMenuItem* miLayout;
    TZNMenuItem* miAddLayout;
    TZNMenuItem* miDeleteLayout;
    TZNMenuItem* miResetToDefault;
    TZNMenuSeparator* sepReportLayout;
    TZNMenuItem* miResetLabelToDefault;
    TZNMenuItem* miDeleteLabelLayout;
    TZNMenuItem* miAddLabelLayout;
    TZNMenuItem* miLabelLayout;
    TZNMenuPanel* mpLabelLayout;
    TZNCombobox* fld_LabelLayoutNamen;

    // --- Settings; the window's own go into gb_Settings or pnSettingsTop ---
    TZNSlidePanel* spReportLeft;
    TZNToolBar* tbReportLeft; // further groups
    TZNMenuPanel* pnSettingsTop;
    TZNGroupbox* gb_RptSubIndex; // InitSubIndexes shows it
    TZNCombobox* fld_RptSubIndex;

    // --- Work area ---
    TZNReportGrid* ReportGrid;

    TZNSlidePanel* spAuswahl;
    TZNMenuBar* AuswahlMenu;
    TZNButton* btn_RefreshAuswahl;
    TZNButton* btn_Alles;
    TZNTextPanel* fld_Anz;
    TZNMenuPanel* mp_KatTyp; // hidden unless the window shows it
    TZNCheckCombobox* fld_KatTyp;
    TZNAuswahlGrid* ReportAuswahlGrid;
    TZNAuswahlView* tvReportAuswahl;

    TZNStatusLine* ReportStatusLine; // hidden, as its entry in "Ansicht" is

    // --- The report and its labels ---
    TZNReportWriter ReportWriter;
    TZNLabelLayout LabelLayout;
    QString WKTitel; // the open competition; empty without one

    QString GetReportIniDateiName() const; // the window's settings file

    // Builds the report, for timers and messages. One that couldn't even begin stays as it was; one
    // that fails half way says so in its last line. Fails without a text while the window is busy.
    TOutcome RefreshUnattended(std::chrono::milliseconds lockWait);

    // --- For the outputs. They show their dialog unless its flag is off, and set the flag behind
    // it when the user has agreed. ---

    bool ShowPrintDialog = true, LastDruckerOK = false;
    bool ShowPdfDialog = true, LastPdfOK = false;
    bool ShowLabelPrintDialog = true, LastLabelOK = false;
    bool ShowLabelPdfDialog = true, LastLabelPdfOK = false;
    bool ShowPublishDialog = true, LastPublishOK = false;
    bool ShowExportDialog = true, LastExportOK = false;
    bool IsAutoReport = false; // the dialogs come only once
    bool PrintDoPrintHeader = true;
    TEMailTyp EMailTyp = emHTML;
    QString LastExportDateiName;

    // Lines of these types with a record are exported, and each becomes a label.
    int rpt_ztExport = ztListe + 1;
    int rpt_ztLabel = ztListe + 1;

    // Exports. Without a list type there is no XML; a group element is written around the lines
    // that follow a header.
    QString xmlListenTyp; // "ResultList"
    QString xmlxtHeader;  // "ClassResult"; empty: no groups
    bool xml3IncludeEvent = true;

    // The short way to say what a list exports, in its constructor; else it overrides the hooks.
    // The texts of records and groups are asked for by the IdNr of their lines.
    using TExportText = std::function<QString(int idNr)>;
    void DefineCSVExport(std::function<QString()> header, TExportText record);
    void DefineXMLExport(const QString& listenTyp, TExportText record, const QString& groupTag = {},
                         TExportText group = {});

    virtual QString GetCSVHeader();
    virtual QString GetCSVRecord(int idNr);
    virtual void InitXMLExport() {}
    virtual QString WriteXMLRecord(int idNr); // empty: leaves the record out
    virtual QString WriteXMLGroup(int idNr);  // what follows the start of the group
    // The whole document, which begins and ends with the next two.
    virtual void WriteXMLBody(TWartebox& box, TTextWriter& file);
    void WriteXMLHeader(TTextWriter& file);
    void WriteXMLFooter(TTextWriter& file);
    // Writes LastExportDateiName as the settings say, without a dialog. A failure is told, clears
    // LastExportOK and aborts; the old file is as it was then.
    void WriteExportFile();

    // Labels. The output that runs puts itself here, opens the tables and calls WriteLabels.
    ILabelPrint* LabelPrintout = nullptr;
    bool IsDoingLabels = false;
    virtual void WriteLabels();
    virtual void WriteLabelFields(int idNr);

    // Each label together with a small report.
    bool IsKombiLabel = false;
    TZNReportWriter* KombiReport = nullptr;
    QString LastMainDateiname; // of the last PDF file with them
    void WriteKombiLabel(int idNr, TZNReportWriter& report);
    virtual void WriteKombiReport(int idNr, TZNReportWriter& report);

    // Builds the report for an output: people and other PCs have gone on since it was shown. False
    // when that has failed, which was told then. Protocols stay as they are.
    bool RebuildForOutput();
    // Runs an output behind it, with the window disabled.
    void RebuildAndRun(const std::function<void(TBaseReportForm& report)>& command);

    // The tables that a build reads. Labels and exports get them as that build has read them.
    virtual void OpenTables();
    virtual void OpenTablesAsBuilt() { OpenTables(); }
    virtual void CloseTables();

    // Off while a command works: the window takes no input and stays open. Lets events through.
    virtual void EnableControls(bool enable);

    // --- The commands of the menus ---
    void miRefreshClick();
    void miLabelClick();
    void miExportClick();
    void SendEMails();
    virtual void DoLabels();

protected:
    // The name is that of the window's section in its settings file.
    TBaseReportForm(QWidget* owner, const char* name);

    // --- Hooks beside those of TFensterForm, in this order ---
    virtual void DefineLabelFields() {} // behind InitForm; also for another label id
    bool ReadReportLayout();            // the one in use; false when it can't be read
    virtual bool ReadLabelLayout();
    virtual void AfterReadConfig() {} // the competition's settings were read again
    virtual void LinkTables();        // to the open competition
    virtual void FillAuswahl();       // opens the dataset of the selection
    virtual void RestoreSelections();
    virtual void CreateObjects() {}

    void AdjustAuswahlGrid(); // behind AdjustLayout

    // --- When it closes, behind WriteSettings ---
    virtual void SaveLayoutGeneral();
    virtual void CloseAuswahl();

    // --- On another screen, in this order ---
    virtual void BeforeScale() {}
    virtual void ScaleAuswahlGrid(int oldDpi, int newDpi) {}
    // Then AdjustLayout and AdjustAuswahlGrid.
    virtual void AfterScale() {}

    // --- Building the report ---
    // DoRefresh tells what goes wrong and never raises. RefreshReport builds: OpenTables,
    // BeforeWrite, WriteSelectedRecords or WriteAll, AfterWrite, CloseTables, AfterRefresh.
    virtual void DoRefresh();
    virtual void RefreshReport();
    virtual void SetListTitel();
    virtual void AdjustColumnHeaders() {} // captions that depend on settings
    virtual void BeforeWrite() {}
    virtual void WriteAll();             // in windows without a selection
    virtual void WriteSelectedRecords(); // calls the next one in the order of the rows
    // idNr is the row's key; tvReportAuswahl->Value(row, "AdressTyp") has its other values.
    virtual void WriteRecord(int idNr, TGridRecord row);
    virtual void AfterWrite() {}
    virtual void AfterRefresh() {}         // also after a build that failed
    bool CanAutoRefresh();                 // after a change of layout
    void ZoomChanged();                    // zoom or layout: lays the lines out anew
    void SetSubIndex(TKarteiTable& table); // to the order that the user has chosen
    virtual void CheckInput() {} // for windows with a run of their own, before they start it

    // --- Outputs, for windows that do more than the base ---
    void DoPrint();
    void DoPdf();
    void DoPublish();
    virtual void DoExport();
    void DoKombiLabels();
    void DoLabelsPdf();
    void DoKombiLabelsPdf();

    // --- The selection ---
    // Selects the rows with these keys, each followed by ";"; all when there is none of them.
    virtual void SelectAuswahlRows(const QString& list);
    virtual QString GetSelections();   // empty: all, or too many to remember
    virtual QString SelectionsWKIdentity(); // the open competition's Kennung
    void QuickSelectKatTyp();
    void SelectRows(const std::function<bool(TGridRecord row)>& isWanted); // these and no others
    void ShowAuswahlCount(bool check = false);
    virtual void RestoreOrgGridLayout();
    void OptimizeAuswahlGrid();
    virtual void FocusGrid();

    // --- Times ---
    virtual void ApplyZeitFormat(); // time format, clock times or stage have changed

    // --- For windows to call ---
    // Opens a table that the window needs between builds too, as runs and protocols do. It is
    // opened again after a conflict of locks has closed it, and closed with the window.
    void OpenPermanentTable(TKarteiTable& table);
    void RegisterWindow() { UpdateFensterListeCaption(); }
    // Instead of a report, as long as none has been built; native. The other one has the usual
    // texts.
    void ShowGridText(const QString& text);
    void ShowGridHint(bool refreshing);
    void ShowStatusHint(const QString& text); // translates
    void SetGeaendertText(const QString& text) { ShowText(stf_Geaendert, text); }

    struct TSubIndex {
        QString Caption;   // native
        QString IndexName; // of the table; empty: its own order
    };
    void InitSubIndexes(const std::vector<TSubIndex>& indexes);

    // Another pair of layouts for a variant of the report. New ones that ship are taken over.
    void InsertNewLayouts(bool on, int reportIdOff, int labelIdOff, int reportIdOn, int labelIdOn,
                          bool refresh);

    // --- Marks of what is wrong; texts are native ---
    void ClearDlgFehler() { Marks.ClearFehler(); }
    void SetDlgFehler(QWidget* control, const QString& text) { Marks.SetFehler(control, text); }
    void CheckDlgFehler() { Marks.CheckFehler(); } // goes to the first; nothing without one

    // --- What the constructor, InitForm or a later hook sets ---
    QString AuswahlKey;                  // the field that tells the rows of the selection apart
    TDataSet* ReportMainTable = nullptr; // before a report over all of very many the user is asked
    bool IsWorkReport = false;           // a run or protocol: a layout doesn't start it again
    bool IsAppendingReport = false;      // a build goes on below what is there
    bool IsSpecialFormat = false;        // has the settings of the program's special format
    const TZNImageList* FixedIconImages = nullptr; // an icon that the window always has
    int FixedIconImageIndex = -1;
    QString ReportIniDateiName; // another settings file than usual

    // --- What the window knows of itself ---
    bool DoSwitchReport = false; // windows with variants: InsertNewLayouts before the next build
    QString AuswahlCaption;      // translated

    void InitForm() override;
    void ReadSettings() override;
    void TranslateForm() override;
    void SaveGridLayout() override;
    void WriteSettings() override;
    void FormCloseQuery(bool& canClose) override;
    bool FormKeyDown(QKeyEvent* e) override;

private:
    // Disables the window for a scope. It may be gone afterwards.
    class TDisabledScope {
    public:
        explicit TDisabledScope(TBaseReportForm& form);
        ~TDisabledScope();
        TDisabledScope(const TDisabledScope&) = delete;

    private:
        TBaseReportForm& form_;
        const bool wasEnabled_;
    };
    // A step that the window may lack.
    void RunOptionalStep(const std::function<void()>& step);

    // Building the frame: BaseReportFrame.cpp
    static const TReportLayoutBox::TTexts ReportLayoutTexts, LabelLayoutTexts;
    TZNMenuItem* AddItem(QBoxLayout* items, const char* name, const QString& caption,
                         const QString& hint, int image, std::function<void()> click);
    TZNMenuItem* AddLayoutItem(const char* name, const QString& caption, const QString& hint,
                               int image, std::function<void()> click);
    TZNMenuPanel* AddLayoutNamen(const char* name, TZNCombobox* namen, const QString& hint,
                                 std::function<void()> change);
    void BuildReportMenue();
    void BuildMailMenue();
    void BuildLayoutMenue();
    void BuildLabelLayoutMenue();
    void BuildWorkArea();
    void BuildAuswahl();
    void BuildAuswahlGrid();
    void BuildAuswahlMenues();
    void BuildViewMenue();

    // The steps of TFensterForm: BaseReport.cpp
    void PrepareFrame() override;
    void ReadLayouts() override;
    void OpenData() override;
    void AfterOpening() override { CreateObjects(); }
    void ReopenTables() override;
    void PrepareGrid() override { AdjustAuswahlGrid(); }
    void FocusInput() override { FocusGrid(); }
    void BecameVisible() override;
    void ZeitFormatChanged() override { ApplyZeitFormat(); }
    void Rescale(int dpi) override;
    void CloseData() override;
    const char* CreationErrorText() const override;
    const QString& IniDateiName() const override { return ReportIniDateiName; }
    IFensterListe::TFensterArt FensterArt() const override;
    std::optional<TFormate> GetStdFormate() const override;
    void InsertNewShippedLayouts();

    // Building the report: BaseReportBuild.cpp
    bool CheckLongReport();
    void WriteReport();
    void WriteErrorLine(const QString& error);
    void WriteEmptyListNote();
    void ShowUnsavedInput();
    void HandleLayoutChange();

    // Settings: BaseReportSettings.cpp
    void fld_ZoomFaktorChange();

    // The selection: BaseReportAuswahl.cpp
    QString KeyOf(TGridRecord row) const;
    QSet<QString> SelectedKeys() const;
    void SelectKeys(const QSet<QString>& keys);
    void ReopenAuswahl();
    void RefreshAuswahl();
    void RefreshRowsForBuild();
    void btn_RefreshAuswahlClick();
    void btn_AllesClick();
    void fld_KatTypCloseUp();
    void miRestoreAuswahlGridClick();

    // Outputs: BaseReportOutputs.cpp
    bool RunOutput(TReportOutput output, const TZNMenuItem& item);
    void miLabelPdfClick();

    std::function<QString()> csvHeader_;
    TExportText csvRecord_, xmlRecord_, xmlGroup_;
    TReportLayoutBox reportLayouts_;
    TReportLayoutBox labelLayouts_;
    std::vector<QString> indexNames_; // of the tables, for the entries of fld_RptSubIndex
    std::vector<TKarteiTable*> permanentTables_;
    // Who had the focus before the window was disabled, and who got it then.
    std::pair<QPointer<QWidget>, QPointer<QWidget>> lostFocus_;
    QString unsavedHint_;     // of the last build; empty if nothing was unsaved
    QSet<QString> builtKeys_; // of the rows in the report; empty: all that there are
    bool isComplete_ = false; // the report
    bool isEnabled_ = true;
    bool isSelectingRows_ = false; // not the user, but the window itself
    bool mustStayOpen_ = false;    // refuses to close: code that runs needs it
};
