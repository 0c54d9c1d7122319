// The base class of all report windows: lists, and protocols of imports and checks.
//
// A derived class adds its controls and columns in its constructor, with German texts for MLText,
// and overrides hooks. Most lists only need the declarations of TListForm (ListForm.h).
//
// The panel "Auswahl" is shown if tvReportAuswahl has columns. Without it, WriteAll writes the
// report. The panel "Einstellungen" is shown if it has visible controls.
//
// While a report is built, printed or exported, the window is disabled and can't be closed. To
// close it from a hook, post the call:
//     PostCall(this, [this] { Close(); });
// The window deletes itself when it closes.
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

    // --- Title bar, with the sub-menus of its items. gb_ZeitFormat is hidden ---
    TZNMenuItem* miAuswahlGridLayout;
    TZNMenuItem* miAuswahlGridColumns; // hidden by default

    TZNSubMenu* smAuswahlGridLayout;
    TZNMenuItem* miOptimizeAuswahlGrid;
    TZNMenuItem* miRestoreAuswahlGrid;
    TWorkColumnChooser* smAuswahlGridColumns;

    TZNCheckbox* fld_ShowReportMenue;
    TZNCheckbox* fld_ShowReportMenueCaptions;
    TZNCheckbox* fld_ShowLayoutMenue;
    TZNCheckbox* fld_ShowLayoutMenueCaptions;

    // --- Outputs; derived windows add items to the menu's Items ---
    TZNMenuBar* mnReportMenue;
    TZNMenuItem* miRefresh;
    TZNMenuItem* miDrucker;
    TZNMenuItem* miPdf;
    TZNMenuItem* miLabel;
    TZNMenuItem* miLabelPdf;
    TZNMenuItem* miPublish;
    TZNMenuItem* miExport;
    TZNMenuItem* miSendEMails; // hidden by default; a window that shows it must handle its items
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

    // --- Settings; derived windows add theirs to gb_Settings or pnSettingsTop ---
    TZNSlidePanel* spReportLeft;
    TZNToolBar* tbReportLeft; // for further groups of settings
    TZNMenuPanel* pnSettingsTop;
    TZNGroupbox* gb_RptSubIndex; // hidden until InitSubIndexes is called
    TZNCombobox* fld_RptSubIndex;

    // --- Work area ---
    TZNReportGrid* ReportGrid;

    TZNSlidePanel* spAuswahl;
    TZNMenuBar* AuswahlMenu;
    TZNButton* btn_RefreshAuswahl;
    TZNButton* btn_Alles;
    TZNTextPanel* fld_Anz;
    TZNMenuPanel* mp_KatTyp; // hidden by default
    TZNCheckCombobox* fld_KatTyp;
    TZNAuswahlGrid* ReportAuswahlGrid;
    TZNAuswahlView* tvReportAuswahl;

    TZNStatusLine* ReportStatusLine; // hidden by default, like its entry in "Ansicht"

    // --- The report and its labels ---
    TZNReportWriter ReportWriter;
    TZNLabelLayout LabelLayout;
    QString WKTitel; // title of the open competition; empty if there is none

    QString GetReportIniDateiName() const;

    // Builds the report without asking the user, for timers and messages. If the build can't start,
    // the old report stays. If it fails later, the report ends with an error message. If the window
    // is busy, the returned failure has no text.
    TOutcome RefreshUnattended(std::chrono::milliseconds lockWait);

    // --- Outputs. Each has a flag for its dialog and a flag for its success ---

    bool ShowPrintDialog = true, LastDruckerOK = false;
    bool ShowPdfDialog = true, LastPdfOK = false;
    bool ShowLabelPrintDialog = true, LastLabelOK = false;
    bool ShowLabelPdfDialog = true, LastLabelPdfOK = false;
    bool ShowPublishDialog = true, LastPublishOK = false;
    bool ShowExportDialog = true, LastExportOK = false;
    bool IsAutoReport = false; // the dialogs are shown only the first time
    bool PrintDoPrintHeader = true;
    TEMailTyp EMailTyp = emHTML;
    QString LastExportDateiName;

    // The types of the lines that are exported or get a label. Lines without an IdNr are left out.
    int rpt_ztExport = ztListe + 1;
    int rpt_ztLabel = ztListe + 1;

    // For XML exports. An element xmlxtHeader encloses the lines of each group.
    QString xmlListenTyp; // "ResultList"; empty: no XML export
    QString xmlxtHeader;  // "ClassResult"; empty: no elements for groups
    bool xml3IncludeEvent = true;

    // Call these two functions in the constructor of a simple list. Other windows override the
    // virtual functions below. The callbacks get a line's IdNr, and return the text of its record
    // or group.
    using TExportText = std::function<QString(int idNr)>;
    void DefineCSVExport(std::function<QString()> header, TExportText record);
    void DefineXMLExport(const QString& listenTyp, TExportText record, const QString& groupTag = {},
                         TExportText group = {});

    virtual QString GetCSVHeader();
    virtual QString GetCSVRecord(int idNr);
    virtual void InitXMLExport() {}
    virtual QString WriteXMLRecord(int idNr); // returns an empty text to omit the record
    virtual QString WriteXMLGroup(int idNr);  // returns the first elements inside the group
    // An override must call WriteXMLHeader first and WriteXMLFooter last.
    virtual void WriteXMLBody(TWartebox& box, TTextWriter& file);
    void WriteXMLHeader(TTextWriter& file);
    void WriteXMLFooter(TTextWriter& file);
    // Writes the file LastExportDateiName without a dialog. If writing fails, shows the error,
    // clears LastExportOK and aborts. The old file stays.
    void WriteExportFile();

    // The output to which WriteLabels() writes. Set it and open the tables before the call.
    ILabelPrint* LabelPrintout = nullptr;
    bool IsDoingLabels = false;
    virtual void WriteLabels();
    virtual void WriteLabelFields(int idNr);

    // Set if each label is printed together with a small report.
    bool IsKombiLabel = false;
    TZNReportWriter* KombiReport = nullptr;
    QString LastMainDateiname; // of the last PDF file with such labels
    void WriteKombiLabel(int idNr, TZNReportWriter& report);
    virtual void WriteKombiReport(int idNr, TZNReportWriter& report);

    // Builds the report again before an output, since the data may have changed. If the build
    // fails, shows the error and returns false. Protocols aren't built again.
    bool RebuildForOutput();
    // Disables the window, calls RebuildForOutput() and, if that succeeds, the command.
    void RebuildAndRun(const std::function<void(TBaseReportForm& report)>& command);

    // OpenTablesForOutput is for labels and exports. It must select the data of the shown report.
    virtual void OpenTables();
    virtual void OpenTablesForOutput() { OpenTables(); }
    virtual void CloseTables();

    // Also processes events. A disabled window takes no input and can't be closed.
    virtual void EnableControls(bool enable);

    // --- The commands of the menus ---
    void miRefreshClick();
    void miLabelClick();
    void miExportClick();
    void SendEMails();
    virtual void DoLabels();

protected:
    // `name` is also the window's section in the settings file.
    TBaseReportForm(QWidget* owner, const char* name);

    // --- Hooks beside those of TFensterForm, in the order of their calls ---
    virtual void DefineLabelFields() {} // called after InitForm, and when the label id changes
    bool ReadReportLayout();            // false if the layout can't be read
    virtual bool ReadLabelLayout();
    virtual void AfterReadConfig() {} // called after the competition's settings were read again
    virtual void LinkTables();        // connects the tables to the open competition
    virtual void FillAuswahl();       // opens the dataset of the selection
    virtual void RestoreSelections();
    virtual void CreateObjects() {}

    void AdjustAuswahlGrid(); // called after AdjustLayout

    // --- Called when the window closes, after WriteSettings ---
    virtual void SaveLayoutGeneral();
    virtual void CloseAuswahl();

    // --- Called when the window moves to a screen with another resolution, in this order ---
    virtual void BeforeScale() {}
    virtual void ScaleAuswahlGrid(int oldDpi, int newDpi) {}
    // Called when all grids have been adjusted to the new resolution.
    virtual void AfterScale() {}

    // --- Building the report ---
    // DoRefresh never throws. It calls RefreshReport, which calls OpenTables, BeforeWrite,
    // WriteSelectedRecords or WriteAll, AfterWrite, CloseTables and AfterRefresh.
    virtual void DoRefresh();
    virtual void RefreshReport();
    virtual void SetListTitel();
    virtual void AdjustColumnHeaders() {} // sets the captions that depend on settings
    virtual void BeforeWrite() {}
    virtual void WriteAll(); // for windows without a selection
    // Calls WriteRecord for each selected row, in the grid's order.
    virtual void WriteSelectedRecords();
    // Writes a selected record into the report. idNr is the record's key. Read the columns of its
    // row in the selection with tvReportAuswahl->Value(row, name).
    virtual void WriteRecord(int idNr, TGridRecord row);
    virtual void AfterWrite() {}
    virtual void AfterRefresh() {} // also called after a failed build
    bool CanAutoRefresh();         // whether a change of the layout builds the report again
    void ZoomChanged();            // recalculates all sizes after a change of zoom or layout
    void SetSubIndex(TKarteiTable& table); // sets the sort order that the user has chosen
    virtual void CheckInput() {}           // called only by windows that override it

    // --- Outputs. Windows override the virtual ones to do more than the base class ---
    void DoPrint();
    void DoPdf();
    void DoPublish();
    virtual void DoExport();
    void DoKombiLabels();
    void DoLabelsPdf();
    void DoKombiLabelsPdf();

    // --- The selection ---
    // Selects the rows with these keys, each followed by ";", or all rows if none of them exists.
    virtual void SelectAuswahlRows(const QString& list);
    virtual QString GetSelections(); // empty if all rows are selected, or too many to store
    virtual QString CurrentWKIdentity();
    void QuickSelectKatTyp();
    void SelectRows(const std::function<bool(TGridRecord row)>& isWanted);
    void ShowAuswahlCount(bool updatesAllSelected = false);
    virtual void RestoreOrgGridLayout();
    void OptimizeAuswahlGrid();
    virtual void FocusGrid();

    // --- Times ---
    virtual void ApplyZeitFormat(); // called when the format of times or the stage has changed

    // --- For windows to call ---
    // Opens a table that the window also needs between builds. If a lock conflict closes the table,
    // the window opens it again.
    void OpenTablePermanently(TKarteiTable& table);
    void RegisterWindow() { UpdateCaptionInFensterListe(); }
    // Show a text (German, for MLText) or one of the usual hints until a report is built.
    void ShowInstruction(const QString& text);
    void ShowGridHint(bool refreshing);
    void ShowStatusHint(const QString& text); // German, for MLText
    void SetGeaendertText(const QString& text) { ShowText(stf_Geaendert, text); }

    struct TSubIndex {
        QString Caption;   // German, for MLText
        QString IndexName; // index of the table; empty: the table's default order
    };
    void InitSubIndexes(const std::vector<TSubIndex>& indexes);

    // Switches to the layouts reportIdOn and labelIdOn if toVariant is set, otherwise to
    // reportIdOff and labelIdOff. Then adds newly shipped layouts.
    void InsertNewLayouts(bool toVariant, int reportIdOff, int labelIdOff, int reportIdOn,
                          int labelIdOn, bool refresh);

    // --- Marks for errors in controls; the texts are German, for MLText ---
    void ClearDlgFehler() { Marks.ClearFehler(); }
    void SetDlgFehler(QWidget* control, const QString& text) { Marks.SetFehler(control, text); }
    // If input fields are marked as wrong, moves the focus to the first one and throws EAbort.
    void CheckDlgFehler() { Marks.CheckFehler(); }

    // --- Set by the constructor, InitForm or a later hook ---
    QString AuswahlKey; // the key field of the selection's rows
    // If this table is very large, the user is asked before a report over all its records.
    TDataSet* ReportMainTable = nullptr;
    // Set this if a build does more than list data, such as an import. A change of the layout then
    // doesn't start a build.
    bool IsWorkReport = false;
    bool IsAppendingReport = false; // a build appends to the existing lines
    // If set, the settings file's name contains AppCfg().GetSpecialIniText().
    bool IsSpecialFormat = false;
    const TZNImageList* FixedIconImages = nullptr; // an icon that the window always shows
    int FixedIconImageIndex = -1;
    QString ReportIniDateiName; // set it to use another settings file

    // --- State of the window ---
    // Set if InsertNewLayouts must be called before the next build.
    bool DoSwitchReport = false;
    QString AuswahlCaption; // translated

    void InitForm() override;
    void ReadSettings() override;
    void TranslateForm() override;
    void SaveGridLayout() override;
    void WriteSettings() override;
    void FormCloseQuery(bool& canClose) override;
    bool FormKeyDown(QKeyEvent* e) override;

private:
    class TDisabledScope {
    public:
        explicit TDisabledScope(TBaseReportForm& form);
        ~TDisabledScope();
        TDisabledScope(const TDisabledScope&) = delete;

    private:
        TBaseReportForm& form_;
        const bool wasEnabled_;
    };
    // Shows an error if the derived window doesn't override a function that `step` calls.
    void RunOrShowUnimplemented(const std::function<void()>& step);

    // --- Building the frame: BaseReportFrame.cpp ---
    static const TReportLayoutBox::TTexts ReportLayoutTexts, LabelLayoutTexts;
    TZNMenuItem* AddItem(QBoxLayout* items, const char* name, const QString& caption,
                         const QString& hint, int image, std::function<void()> click);
    TZNMenuItem* AddLayoutItem(const char* name, const QString& caption, const QString& hint,
                               int image, std::function<void()> click);
    TZNMenuPanel* AddLayoutNamenPanel(const char* name, TZNCombobox* namen, const QString& hint,
                                      std::function<void()> change);
    void BuildReportMenue();
    void BuildMailMenue();
    void BuildLayoutMenue();
    void BuildLabelLayoutMenue();
    void BuildWorkArea();
    void BuildAuswahlSlider();
    void BuildAuswahlGrid();
    void BuildAuswahlGridMenues();
    void BuildViewMenue();

    // --- The steps of TFensterForm: BaseReport.cpp ---
    void HideEmptyPanelsAndNameIniFile() override;
    void ReadLayoutsAndKatTypen() override;
    void OpenData() override;
    void AfterOpening() override { CreateObjects(); }
    void ReopenClosedTables() override;
    void PrepareGridForFirstShow() override { AdjustAuswahlGrid(); }
    void FocusInput() override { FocusGrid(); }
    void BecameVisible() override;
    void ZeitFormatChanged() override { ApplyZeitFormat(); }
    void Rescale(int dpi) override;
    void SaveSettingsAndCloseTables() override;
    const char* CannotOpenWindowText() const override;
    const QString& IniDateiName() const override { return ReportIniDateiName; }
    IFensterListe::TFensterArt FensterArt() const override;
    std::optional<TFormate> GetSharedFormate() const override;
    void InsertNewShippedLayouts();

    // --- Building the report: BaseReportBuild.cpp ---
    bool CheckLongReport();
    void WriteReport();
    void WriteErrorLine(const QString& error);
    void WriteNoteIfListIsEmpty();
    void UpdateUnsavedInputHint();
    void HandleLayoutChange();

    // --- Settings: BaseReportSettings.cpp ---
    void fld_ZoomFaktorChange();

    // --- The selection: BaseReportAuswahl.cpp ---
    QString KeyOf(TGridRecord row) const;
    QSet<QString> SelectedKeys() const;
    void SelectKeysOrAll(const QSet<QString>& keys);
    void ReopenAuswahl();
    void RefreshAuswahl();
    void RefreshOrKeepAuswahl();
    void btn_RefreshAuswahlClick();
    void btn_AllesClick();
    void fld_KatTypCloseUp();
    void miRestoreAuswahlGridClick();

    // --- Outputs: BaseReportOutputs.cpp ---
    bool RunOutputOrShowUnimplemented(TReportOutput output, const TZNMenuItem& item);
    void miLabelPdfClick();

    std::function<QString()> csvHeader_;
    TExportText csvRecord_, xmlRecord_, xmlGroup_;
    TReportLayoutBox reportLayouts_;
    TReportLayoutBox labelLayouts_;
    // In the order of the entries of fld_RptSubIndex.
    std::vector<QString> indexNames_;
    std::vector<TKarteiTable*> permanentTables_;
    // The widget that lost the focus when the window was disabled, and the one to which Qt gave it.
    std::pair<QPointer<QWidget>, QPointer<QWidget>> lostFocus_;
    QString unsavedHint_;     // shown by the last build; empty if there was no unsaved input
    QSet<QString> builtKeys_; // keys of the selected rows in the report; empty: all rows
    bool isComplete_ = false; // the last build succeeded
    bool isEnabled_ = true;
    bool isSelectingRows_ = false; // the window itself changes the selection, not the user
    bool mustStayOpen_ = false; // the window refuses to close, because running code still needs it
};
