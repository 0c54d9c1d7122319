/*
 * Shows the lines of a report layout below each other, each in its own line editor, and lets the
 * user change their columns through two menus. LoadLayout() creates the line editors from the
 * report's lists; from then on the changes are made in their Columns and in DefaultFont, and reach
 * the report's lists only in SaveLayout(). The menus are shared by the lines and act on the
 * columns of ActiveLine, so whatever opens a menu must set ActiveLine first. Printer settings and
 * pictures are edited in dialogs that work on the report directly.
 */
#include "reports/editors/lines/ZNReportEditor.h"

#include "base/Abort.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "reports/editors/LayoutZoom.h"
#include "reports/editors/PageMeasures.h"
#include "reports/editors/fields/ZNReportGrafikEditor.h"
#include "reports/model/FormerColumns.h"
#include "reports/print/ZNPrintDlg.h"

namespace {

constexpr int HeaderLine = 0;
constexpr int MarkerWidth = 5;
// Free space after the longest line, so that its last column can be widened.
constexpr int SpareWidth = 50;

int ZeilenTyp(int n) {
    return n == HeaderLine ? ztHeader : ztListe + n;
}

} // namespace

// --- The window ---

TZNReportEditorForm::TZNReportEditorForm(QWidget* owner, TZNReportWriter& report)
    : TLayoutEditorForm(owner, "ZNReportEditorForm", 10140, report), OrgReportWriter(report) {
    setWindowTitle("Berichts-Layout Editor");
    miDrucker = AddBarItem("miDrucker", "Drucker-Einstellungen", "Drucker-Einstellungen aendern",
                           eiPrint, [this] { miDruckerClick(); });
    miReportGrafik = AddBarItem("miReportGrafik", "Grafik", "Grafiken im Bericht bearbeiten",
                                eiPicture, [this] { miReportGrafikClick(); });
    miSelectDefaultFont = AddBarItem("miSelectDefaultFont", "Vorgabe-Font",
                                     "Vorgabe-Font fuer den Bericht einstellen", eiFont,
                                     [this] { miSelectDefaultFontClick(); });
    BuildColumnFormatMenu();
    BuildColumnsMenu();

    pnSize = Named("pnSize", new QWidget);
    pnSize->setBackgroundRole(QPalette::Base);
    lines_ = new QVBoxLayout(pnSize);
    lines_->setContentsMargins(0, 0, 0, 0);
    lines_->setSpacing(0);
    // Keeps the lines at the top. It must stay the last item, because CreateLineEditor() inserts
    // new lines before it.
    lines_->addStretch();
    LayoutScroller->setWidgetResizable(true);
    LayoutScroller->setWidget(pnSize);

    // The marker is a child of pnSize but not in its layout, so it scrolls with the lines and has
    // to be placed and sized by hand.
    pnDruckerRand = Named("pnDruckerRand", new TZNStyledPanel(pnSize));
    pnDruckerRand->SetFill(Qt::magenta);
    pnDruckerRand->SetFrame(Qt::magenta, {});
    pnDruckerRand->setToolTip("Rechter Rand fuer den Drucker");
}

// Items that first ask the user, for a font or a text, are added with AddItem() and call
// SetGeaendert() in their own handler, as the user may cancel.
void TZNReportEditorForm::BuildColumnFormatMenu() {
    smReportLine = Named("smReportLine", new TZNSubMenu(this));
    TZNMenuPanel* const column = AddItemColumn(smReportLine);
    const auto separate = [&] { column->Items->addWidget(new TZNMenuSeparator(Qt::Vertical)); };
    AddAlignmentItems(column,
                      [this](int format) { ActiveColumns().SetFormatToSelectedColumns(format); });
    miFont = AddItem(column, "miFont", "Font", "Font fuer diese Spalte setzen", eiFont,
                     [this] { miFontClick(); });
    miText = AddItem(column, "miText", "Text", "Ueberschrift fuer diese Spalte aendern", eiText,
                     [this] { miTextClick(); });
    separate();
    AddEditItem(column, "miSetDefaultFont", "Vorgabe-Font",
                "Font fuer diese Spalte auf die Vorgabe zuruecksetzen", eiUndo,
                [this] { ActiveColumns().SetFontToSelectedColumns({}); });
    miSetStandardText =
        AddEditItem(column, "miSetStandardText", "Vorgabe-Text",
                    "Ueberschrift fuer diese Spalte auf die Vorgabe zuruecksetzen", eiUndo,
                    [this] { ActiveColumns().SetTextToSelectedColumns({}); });
    separate();
    miCloneColumns =
        AddEditItem(column, "miCloneColumns", "Serienspalten anpassen",
                    "Alle Spalten dieser Serie auf die aktuelle Spalte anpassen", eiCopy,
                    [this] { ActiveColumns().CloneLastClickedToSerienColumns(); });
    miAdjustColWidths = AddEditItem(column, "miAdjustColWidths", "Spaltenbreiten anpassen",
                                    "Breite der markierten Spalten anpassen", eiColumns,
                                    [this] { ActiveColumns().AdjustColWidthsOfSelectedColumns(); });
    auto* line = new QHBoxLayout;
    column->Items->addLayout(line);
    AddEditItem(line, "miSeitenBreite", "Seitenbreite", "Zeile auf die Seitenbreite anpassen",
                eiWidth, [this] { ScaleLineToPageWidth(); });
    miSeitenbreiteFont =
        AddCheckbox(line, "miSeitenbreiteFont", "Font skalieren", "Font mit skalieren");
}

void TZNReportEditorForm::BuildColumnsMenu() {
    smReportLineColumns = Named("smReportLineColumns", new TReportLineColumnsMenu(this));
    smReportLineColumns->AllowMoving = OrgReportWriter.EditErlaubt;
    smReportLineColumns->OnShowColumn = [this](int index, bool show) {
        ActiveColumns().SetColumnVisible(index, show);
        SetGeaendert();
    };
    // The menu has already moved its own entry when this is called, so the columns must follow
    // with the same indexes.
    smReportLineColumns->OnMoveColumn = [this](int from, int to) {
        ActiveColumns().MoveColumn(from, to);
        SetGeaendert();
    };
}

void TZNReportEditorForm::UpdateMenuState() {
    TLayoutEditorForm::UpdateMenuState();
    // The area must hold both the marker and the longest line: with the marker at 700 and a line
    // of 800 pixels, it gets 850.
    int width = pnDruckerRand->x() + 2 * MarkerWidth, height = 0;
    for (const auto& [n, line] : ReportLines) {
        // Must come before height() is read, as the marker is made as tall as all lines together.
        line->AdjustHeight();
        width = std::max(width, line->Columns.GetLineWidth() + SpareWidth);
        height += line->height();
    }
    // pnSize never gets narrower, so that the lines don't scroll while the user narrows a column.
    pnSize->setMinimumWidth(std::max(width, pnSize->minimumWidth()));
    pnDruckerRand->resize(MarkerWidth, height);
    // Lines created after the marker lie above it and would cover it.
    pnDruckerRand->raise();
}

void TZNReportEditorForm::FocusLayout() {
    if (ActiveLine) ActiveLine->setFocus();
}

void TZNReportEditorForm::UpdatePrinterMarker() {
    const int width = MMToPix(ActivatePrinterAndMeasurePage(OrgReportWriter).LineWidth);
    // The printable width starts where the first column starts, after the row header and its grid
    // line.
    pnDruckerRand->move(RowHeaderWidth + GridLineWidth + width, 0);
}

// --- Loading ---

TRptLabelListe& TZNReportEditorForm::LabelListeOf(int n) const {
    // Returns the report's own list rather than a copy; SaveLayout() writes through this
    // reference.
    return n == HeaderLine ? OrgReportWriter.HeaderLabelListe : OrgReportWriter.RptLabelListe[n];
}

void TZNReportEditorForm::LoadLayout() {
    for (const auto& [n, line] : std::exchange(ReportLines, {})) delete line;
    // Must be set before the loop, since CreateLineEditor() passes it on to the columns.
    DefaultFont = OrgReportWriter.DefaultFont;
    // UpdateMenuState() only lets this width grow, so without the reset a new layout would keep
    // the width of the former one.
    pnSize->setMinimumWidth(0);
    for (int n = HeaderLine; n <= OrgReportWriter.RptLabelListe.Anzahl; ++n) {
        // Empty lists get no editor, so the numbers in ReportLines may have gaps, such as 0, 1 and
        // 3. It also ensures that the columns menu has at least one entry to show.
        if (!LabelListeOf(n).IsEmpty()) CreateLineEditor(n);
    }
    UpdatePrinterMarker();
}

void TZNReportEditorForm::CreateLineEditor(int n) {
    const QString kind =
        n == HeaderLine ? MLText("rpt_Header") : MLText("rpt_Line") + ' ' + QString::number(n);
    TReportLineColumns columns(LabelListeOf(n), OrgReportWriter.FindFirstzTypLine(ZeilenTyp(n)));
    columns.DefaultFont = DefaultFont;
    auto* line = new TZNReportLineEditor(kind + ": " + MLText(LabelListeOf(n).Name),
                                         std::move(columns), OrgReportWriter.EditErlaubt);
    // The handlers capture the line itself, so they still act on the right one if the user works
    // on several lines in turn.
    line->btnColumns->OnClick = [this, line] { ShowColumnsMenu(*line); };
    line->ReportLine->OnShowLayoutMenu = [this, line] { ShowLayoutMenu(*line); };
    line->ReportLine->OnChange = [this, line] {
        // Set before SetGeaendert(), so that whatever reacts to the change already finds the
        // edited line as the active one.
        ActiveLine = line;
        SetGeaendert();
    };
    lines_->insertWidget(lines_->count() - 1, line);
    ReportLines[n] = line;
    if (!ActiveLine) ActiveLine = line;
}

void TZNReportEditorForm::RereadLayoutFile() {
    TLayoutEditorForm::RereadLayoutFile();
    OrgReportWriter.CalcSizes(); // for the report, which is visible behind the editor
}

// --- Saving ---

void TZNReportEditorForm::ConfirmSerienFehler(const QStringList& names, const char* one,
                                              const char* several) {
    // Without names there is no question, so SaveLayout() can call this for each check of each
    // line.
    if (names.isEmpty()) return;
    const QString text = MLText(names.size() > 1 ? several : one) + ": " + names.join(';') + '\n' +
                         MLText("Trotzdem speichern?");
    if (!FrageNein(this, "Warnung", text)) Abort();
}

bool TZNReportEditorForm::SaveLayout() {
    // All lines are checked before the first one is written, so the user's refusal comes while the
    // report still has its former columns and font.
    for (const auto& [n, line] : ReportLines) {
        ConfirmSerienFehler(line->Columns.CheckSerienSpaltenAnzeige(),
                            "Diese Spalte sollte nicht versteckt werden",
                            "Diese Spalten sollten nicht versteckt werden");
        ConfirmSerienFehler(line->Columns.CheckSerienSpaltenReihenfolge(),
                            "Diese Spalte ist aus der Reihe", "Diese Spalten sind aus der Reihe");
    }
    TZNReportWriter& report = OrgReportWriter;
    // Has to be created before CopyTo() overwrites the lists, as it is needed afterwards both to
    // restore them and to adapt the report's lines.
    const TFormerColumns former(report);
    const TZNFont font = std::exchange(report.DefaultFont, DefaultFont);
    for (const auto& [n, line] : ReportLines) line->Columns.CopyTo(LabelListeOf(n));
    // On failure the report gets back its columns and its font. The edited columns are still in
    // the line editors, because CopyTo() only reads them, so the user can save again.
    if (!report.SaveLayoutSettings()) {
        former.Restore();
        report.DefaultFont = font;
        return false;
    }
    // Only after a successful save, since until then the former columns may have to return.
    former.AdaptLinesToNewColumns();
    return true;
}

// --- The menus of a line ---

void TZNReportEditorForm::ShowLayoutMenu(TZNReportLineEditor& line) {
    ActiveLine = &line;
    const TReportLineColumns& columns = line.Columns;
    // Needs a last clicked column: with -1, the access would throw.
    const TRptLabel& column = columns[columns.LastClickedCol()].Label;
    ShowAlignment(column.Format);
    miText->setEnabled(columns.HeaderAusgeben);
    miSetStandardText->setEnabled(columns.HeaderAusgeben);
    // Hidden columns count too, as cloning also changes them.
    miCloneColumns->setEnabled(columns.GetAnzReihenFelder(column.FeldId) > 1);
    miAdjustColWidths->setEnabled(columns.SelectedCount() > 1);
    smReportLine->PopupFromPos(line.mapTo(this, line.GetLayoutMenuCoord()));
}

void TZNReportEditorForm::ShowColumnsMenu(TZNReportLineEditor& line) {
    ActiveLine = &line;
    // The menu may become as tall as the visible part of the layout; a longer list scrolls.
    smReportLineColumns->Popup(line.lblCaption->text(), line.Columns,
                               line.mapTo(this, line.GetColumnsMenuCoord()),
                               LayoutScroller->height());
}

void TZNReportEditorForm::miFontClick() {
    // The dialog starts with the font of the last clicked column, but the chosen font goes to all
    // selected ones.
    const auto font = AskFont(*miFont, ActiveColumns().FontOf(ActiveColumns().LastClickedCol()));
    if (!font) return;
    ActiveColumns().SetFontToSelectedColumns(font);
    SetGeaendert();
}

void TZNReportEditorForm::miTextClick() {
    // Only the last clicked column supplies the name and the initial text. The entered text is set
    // for each selected column, and compared with that column's own name.
    const TZNReportLineColumnDef& column = ActiveColumns()[ActiveColumns().LastClickedCol()];
    const auto text = AskText(*miText, column.Feldname, column.Label.GetDisplayText());
    if (!text) return;
    ActiveColumns().SetTextToSelectedColumns(*text);
    SetGeaendert();
}

// Scales the line twice: the second time compensates for the grid lines, whose width is fixed.
void TZNReportEditorForm::ScaleLineToPageWidth() {
    // Three columns of 100 pixels make a line of 324. For a target of 624 the first factor is 604
    // / 304, which gives 199 per column and a line of 621; the second, 604 / 601, gives 200 and
    // exactly 624. Fonts are scaled by both factors too.
    for (int i = 0; i < 2; ++i) {
        ActiveColumns().ScaleLine(pnDruckerRand->x() - 2, miSeitenbreiteFont->isChecked());
    }
}

// --- The menu bar ---

void TZNReportEditorForm::miDruckerClick() {
    const TFormPtr dialog(CreateForm<TZNPrintDlgForm>(this, OrgReportWriter));
    if (!AskPrinterSettings(*miDrucker, *dialog.get())) return;
    // Other printer settings may change the printable width, so the marker is measured again.
    UpdatePrinterMarker();
    SetGeaendert();
}

void TZNReportEditorForm::miReportGrafikClick() {
    const TFormPtr editor(CreateForm<TZNReportGrafikEditorForm>(this, OrgReportWriter));
    CopyFormIcon(miReportGrafik, editor.get());
    editor->ShowModal();
    if (!editor) return; // the dialog was closed with this window
    if (editor->Geaendert()) SetGeaendert();
    HorzRuler->update(); // it may show the zoom of the picture editor
}

void TZNReportEditorForm::miSelectDefaultFontClick() {
    const auto font = AskFont(*miSelectDefaultFont, DefaultFont);
    if (!font) return;
    DefaultFont = *font;
    // Each line has its own copy of the default font. Columns with a font of their own don't
    // change, and the report gets the new default only in SaveLayout().
    for (const auto& [n, line] : ReportLines) line->Columns.DefaultFont = DefaultFont;
    SetGeaendert();
}
