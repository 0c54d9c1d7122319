/*
 * Tests the editor for the lines of a report, together with its dialogs for columns, fonts,
 * printing and pictures. The helpers of the fixture drag, choose and tick columns in the grid of
 * the only line. Samples reads the columns of the editor, while Column reads those of the window,
 * which change once the editor posts. SaveAllShipped works without the sample window: it sends the
 * shipped layouts through an editor and compares their content before and after.
 */
#include "Editors.h"

#include "reports/editors/ZNFontDlg.h"
#include "reports/editors/ZNLayoutTextDlg.h"
#include "reports/editors/fields/ZNReportGrafikEditor.h"
#include "reports/print/ZNPrintDlg.h"
#include "support/engine/DiskLimit.h"

namespace {

using TGrid = TZNReportLineColumnGrid;

// Edits the list of classes with the columns Katnr, Kurz, Lang … and the samples 1, H21 ….
class ReportEditor : public EditorTest {
protected:
    TZNReportWriter& Report() const { return window->ReportWriter; }

    // ReportLines counts from 1, so at(1) is the only line here although the size is 1.
    static TGrid& Grid(TZNReportEditorForm& editor) {
        return *editor.ReportLines.at(1)->ReportLine;
    }
    static QPoint NameOf(TZNReportEditorForm& editor, int column) {
        return Grid(editor).CellRect(column, TGrid::rwName).center();
    }
    // Drags from the middle of one caption to that of another. The indexes are current places, so
    // a move changes what the next index means.
    static void Move(TZNReportEditorForm& editor, int from, int to) {
        Drag(Grid(editor), NameOf(editor, from), NameOf(editor, to) - NameOf(editor, from));
    }
    static void Choose(TZNReportEditorForm& editor, int column, const char* item) {
        ClickAt(&Grid(editor), NameOf(editor, column), Qt::RightButton);
        Click(FindPart(editor.smReportLine, item));
    }
    static void Tick(TZNReportEditorForm& editor, int column) {
        Click(editor.ReportLines.at(1)->btnColumns);
        QListWidget& list = *editor.smReportLineColumns->fld_ReportLineColumns;
        // Clicks 10 pixels from the left, on the check box of the row, which shows or hides the
        // column.
        ClickAt(list.viewport(), {10, list.visualItemRect(list.item(column)).center().y()});
    }
    // Returns the first three columns with their samples: "15:H21".
    static QString Samples(TZNReportEditorForm& editor) {
        const TReportLineColumns& columns = editor.ReportLines.at(1)->Columns;
        QStringList samples;
        for (int i = 0; i < 3; ++i) {
            samples += QString::number(columns[i].Label.FeldId) + ':' + columns[i].DemoText;
        }
        return samples.join(' ');
    }
    QString Column(int index) const { return Report().RptLabelListe[1][index].WriteToIniString(); }
};

// Returns the content of a layout. Hidden columns count only with their position.
QStringList Content(TZNReportWriter& report) {
    QStringList content{report.aktLayoutName, FontToStr(report.DefaultFont),
                        QString::number(report.LRand), QString::number(report.Orientation)};
    const auto add = [&](const TRptLabelListe& liste) {
        content += liste.Name + liste.SerienSpalten + QString::number(liste.HeaderAusgeben);
        std::vector<TRptLabel> columns(liste.begin(), liste.end());
        // Both steps have to be stable: the first orders the columns by X, the second puts the
        // hidden ones last without disturbing that order.
        std::ranges::stable_sort(columns, {}, &TRptLabel::XPos);
        std::ranges::stable_partition(columns, &TRptLabel::ShowField);
        for (TRptLabel& column : columns) {
            // A hidden column takes no room, so its X may change when the layout is saved. Its
            // place among the hidden ones still counts, through the order of the list.
            if (!column.ShowField) column.XPos = 0;
            content += column.WriteToIniString();
        }
    };
    add(report.HeaderLabelListe);
    std::ranges::for_each(report.RptLabelListe, add);
    return content;
}

QStringList Content(TZNLabelLayout& layout) {
    QStringList content{layout.aktLayoutName, FontToStr(layout.DefaultFont),
                        QString("%1 x %2").arg(layout.LabelBreite).arg(layout.LabelHoehe)};
    // Only the order among fields of the same type matters: the first one shows the first control,
    // the second one the second control, and so on.
    TLabelFeldListe felder = layout.FeldListe;
    // Needs a stable sort to keep that order, and a copy so that the layout itself isn't
    // rearranged.
    std::ranges::stable_sort(felder, {}, &TLabelFeld::FeldId);
    for (const TLabelFeld& feld : felder) content += feld.WritetoIniString();
    return content;
}

// Copies each shipped file over the file of report 1 and has one editor save each of its layouts.
// The layouts object is shared: this function reads a layout into it, and the editor takes it from
// there and saves through it.
template <class Editor, class Layouts>
void SaveAllShipped(Layouts& layouts, const char* mask) {
    const QDir shipped(AppCfg().GetAppDefaultVerz());
    layouts.SetReportId(1);
    const QString file = layouts.GetLayoutFileName();
    const TFormPtr editor(CreateForm<Editor>(nullptr, layouts));
    editor->show();
    // Without any file the loop would check nothing and the test would pass.
    ASSERT_FALSE(shipped.entryList({mask}).isEmpty());
    for (const QString& name : shipped.entryList({mask})) {
        CopyFileSafely(shipped.filePath(name), file);
        for (const TLayoutName& layout : layouts.ReadLayoutNamen()) {
            SCOPED_TRACE((name + ' ' + layout.Name).toStdString());
            ASSERT_TRUE(layouts.ReadFromFile({}, layout.Id, false));
            const QStringList before = Content(layouts);
            // Cancel comes first, so that the editor drops the previous layout and takes over the
            // one just read, which Post then saves. The blank added to the name gives both
            // something to do, and is gone when the layout is read back.
            for (TZNMenuItem* item : {editor->miCancel, editor->miPost}) {
                editor->fld_LayoutName->setText(layout.Name + ' ');
                item->Click();
                ASSERT_FALSE(editor->Geaendert());
            }
            ASSERT_TRUE(layouts.ReadFromFile({}, layout.Id, false));
            EXPECT_EQ(Content(layouts), before);
        }
        // The default of -1 makes the check fail if the saved file has no AppId.
        EXPECT_EQ(IniFile(file).ReadInteger("General", "AppId", -1), AppCfg().AppId);
    }
}

} // namespace

TEST_F(ReportEditor, SavingShippedLayoutsChangesNothing) {
    TZNReportWriter report(nullptr, nullptr);
    SaveAllShipped<TZNReportEditorForm>(report, "*.znrpt");
    TZNLabelLayout labels(nullptr);
    SaveAllShipped<TZNLabelEditorForm>(labels, "*.znlbl");
    Settle();
}

TEST_F(ReportEditor, ColumnsCanBeMovedResizedAndHidden) {
    Open();
    EditLines([&](TZNReportEditorForm& editor) {
        EXPECT_EQ(editor.ReportLines.size(), 1u);
        // Takes the focus away from the grid, which the next step depends on.
        Click(editor.fld_LayoutName);
        Move(editor, 1, 0);
        EXPECT_FALSE(editor.Geaendert()) << "the first press only gives the focus";
        Move(editor, 1, 0);
        const QRect kurz = Grid(editor).CellRect(0, TGrid::rwDemo);
        // Starts on the border to the next column. Widths are stored in tenths of a millimetre, so
        // 10 mm more turn 275 into 375.
        Drag(Grid(editor), {kurz.right() + 1, kurz.center().y()}, {MMToPix(10), 0});
        Tick(editor, 1);
        Picture(&editor, "lines-columns");
        Click(editor.miPost);

        // Saves again after another change.
        Click(editor.ReportLines.at(1)->btnColumns);
        QListWidget& list = *editor.smReportLineColumns->fld_ReportLineColumns;
        const QRect lang = list.visualItemRect(list.item(2));
        // Moves Lang up by two rows to the first place, this time in the list instead of the grid.
        Drag(*list.viewport(), lang.center(), {0, -2 * lang.height()});
        Click(editor.miPost);
        Move(editor, 0, 3);
        Click(editor.miCancel);
        // Cancel goes back to the last Post, not to the state at the start: Lang, whose sample is
        // empty, then Kurz, then the hidden column.
        EXPECT_EQ(Samples(editor), "3: 15:H21 9:1");
    });
    EXPECT_EQ(Column(0), "\"Lang\",\"\",3,1,0,460,0,");
    EXPECT_EQ(Column(1), "\"Kurz\",\"\",15,1,460,375,0,");
    // The hidden column keeps its width of 110 but takes no room. Its X is only 1 more than that
    // of Kurz, which is enough to keep it in third place.
    EXPECT_EQ(Column(2), "\"Nr\",\"\",9,0,461,110,2,");
    EXPECT_EQ(Lines(), "H21 D21 H40");
}

TEST_F(ReportEditor, LinesOfAProtocolAreAdaptedToChangedColumns) {
    Open();
    window->IsWorkReport = true; // keeps the lines
    EditLines([&](TZNReportEditorForm& editor) {
        Move(editor, 1, 3);
        Click(editor.miPost);
    });
    EXPECT_EQ(Report().RptLabelListe[1].GetRptColumnIndex(15), 3);
    // The kept lines have to follow their columns: Kurz went from place 1 to 3, and the lines
    // still read the same.
    EXPECT_EQ(Lines(), "H21 D21 H40");
}

TEST_F(ReportEditor, StartsWithTheLayoutSavedByAnotherWindow) {
    Open();
    window->IsWorkReport = true; // keeps the lines
    // Works on the same layout file, while the window keeps the columns it has already read.
    TZNReportWriter other(nullptr, nullptr);
    other.SetReportId(Report().ReportId);
    ASSERT_TRUE(other.ReadFromFile({}, 0, false));
    std::swap(other.RptLabelListe[1][0], other.RptLabelListe[1][1]);
    other.RptLabelListe[1][2].Breite = 512;
    other.DefaultFont.Size = 11;
    ASSERT_TRUE(other.SaveLayoutSettings());
    // The window's copy is outdated by now, so saving its printer settings must not bring back the
    // old columns and font.
    EXPECT_TRUE(Report().SavePrinterSettings()); // as printing does

    // Not EditLines, which would first store the window's outdated layout over the new one. The
    // typed x gives Post a change to save.
    Edit<TZNReportEditorForm>(window->miLayout, [&](TZNReportEditorForm& editor) {
        Click(editor.fld_LayoutName);
        Press(editor.fld_LayoutName, "x");
        Click(editor.miPost);
    });
    EXPECT_EQ(Report().RptLabelListe[1][2].Breite, 512);
    EXPECT_EQ(Report().DefaultFont.Size, 11);
    EXPECT_EQ(Lines(), "H21 D21 H40");
}

TEST_F(ReportEditor, TheMenuOfAColumnChangesItsTextFontAndAlignment) {
    Open();
    EditLines([&](TZNReportEditorForm& editor) {
        ClickAt(&Grid(editor), NameOf(editor, 1), Qt::RightButton);
        Picture(&editor, "lines-menu");
        EXPECT_FALSE(editor.Geaendert() || editor.miCloneColumns->isEnabled() ||
                     editor.miAdjustColWidths->isEnabled());
        Click(editor.HorzRuler);
        EXPECT_TRUE(Grid(editor).hasFocus() && editor.smReportLine->isHidden());

        Choose(editor, 1, "midtRight");
        In<TZNLayoutTextForm>([](auto& dialog) { Press(&dialog, "Klasse", "Enter"); });
        Choose(editor, 1, "miText");
        const auto bold = [](TZNFontForm& dialog) {
            Click(dialog.fld_Bold);
            Click(dialog.btn_OK);
        };
        In<TZNFontForm>(bold);
        Choose(editor, 1, "miFont");
        In<TZNFontForm>(bold);
        Click(editor.miSelectDefaultFont);
        Click(editor.miPost);
    });
    // After the width of 275 come the alignment, 2 for right, and the column's own font.
    EXPECT_EQ(Column(1), "\"Kurz\",\"Klasse\",15,1,110,275,2,ARIAL,10,B,1,clBlack,0");
    EXPECT_TRUE(Report().DefaultFont.Bold);

    // The caption is kept even if the list shows no captions.
    Report().RptLabelListe[1].HeaderAusgeben = false;
    EditLines([&](TZNReportEditorForm& editor) {
        Choose(editor, 1, "miSetDefaultFont");
        Click(editor.miPost);
    });
    // Going back to the default font removes the font from the column, but not its caption or
    // alignment.
    EXPECT_EQ(Column(1), "\"Kurz\",\"Klasse\",15,1,110,275,2,");
}

TEST_F(ReportEditor, LineIsFittedToThePage) {
    Open();
    EditLines([&](TZNReportEditorForm& editor) {
        In<TZNPrintDlgForm>([](TZNPrintDlgForm& dialog) {
            dialog.fld_Orientation->setCurrentIndex(poLandscape);
            Click(dialog.btn_OK);
        });
        // The page has to be turned before the line is fitted, because the fitting uses the width
        // of the page.
        Click(editor.miDrucker);
        Choose(editor, 0, "miSeitenBreite");
        Click(editor.miPost);
    });
    EXPECT_EQ(Report().Orientation, poLandscape);
    // A4 in landscape is 297 mm wide. Margins of 15 and 10 mm leave 272 mm, or 2720 tenths, with a
    // tolerance of 1.5 mm.
    EXPECT_NEAR(Report().RptLabelListe[1].GetPrinterGesamtBreite(), 2970 - 150 - 100, 15);
}

TEST_F(ReportEditor, SeriesAreValidatedAndAFailedSaveLosesNothing) {
    // Columns 3 to 7 of this layout are a series.
    TSampleReportForm::OnInit = [](auto& form) { form.ReportWriter.SetReportId(2010009); };
    Open();
    ASSERT_TRUE(Report().SaveLayoutSettings());
    const QByteArray before = ReadWholeFile(Report().GetLayoutFileName());
    EditLines([&](TZNReportEditorForm& editor) {
        Tick(editor, 3);
        // Hiding a column of the series only brings a warning, and Nein stops the save.
        AnswerNextBox("Nein");
        Click(editor.miPost);
        EXPECT_TRUE(ShownBoxes().last().startsWith("Diese Spalte sollte nicht versteckt werden: "));
        Tick(editor, 4);
        Click(editor.HorzRuler);
        // Breaks the order within the series, which leads to the second warning.
        Move(editor, 6, 5);

        const TDiskLimit full(100);
        // Used up in this order: save in spite of the hidden columns, save in spite of the order,
        // and confirm the failure.
        for (const char* answer : {"Ja", "Ja", "OK"}) AnswerNextBox(answer);
        Click(editor.miPost);
        // ShownBoxes starts anew after each call, so value(0) is the first box of this save. For a
        // missing box, value gives an empty text and the check simply fails.
        const QStringList boxes = ShownBoxes();
        EXPECT_TRUE(boxes.value(0).startsWith("Diese Spalten sollten nicht versteckt werden: "));
        EXPECT_TRUE(boxes.value(1).startsWith("Diese Spalte ist aus der Reihe: "));
        EXPECT_TRUE(boxes.value(2).startsWith("Datei konnte nicht gespeichert werden"));
        // A failed save must not leave the editor's columns in the window, where column 3 is still
        // visible.
        EXPECT_TRUE(Report().RptLabelListe[1][3].ShowField);
        EXPECT_EQ(ReadWholeFile(Report().GetLayoutFileName()), before);
        EXPECT_TRUE(editor.Geaendert());
    });
}

TEST_F(ReportEditor, StaysOpenIfSavingFailsWhenClosing) {
    Open();
    // Created directly, because Edit would close the editor itself, while this test needs it after
    // a failed attempt to close.
    const TFormPtr editor(CreateForm<TZNReportEditorForm>(window, Report()));
    editor->show();
    Retype(editor->fld_LayoutName, "Meins");
    {
        // The limit ends with the block, so that the second attempt can save.
        const TDiskLimit full(100);
        AnswerNextBox("Ja");
        AnswerNextBox("OK");
        Click(editor->miClose);
    }
    ASSERT_TRUE(editor->isVisible());
    AnswerNextBox("Ja");
    Click(editor->miClose);
    EXPECT_FALSE(editor->isVisible());
    EXPECT_EQ(Report().ReadLayoutNamen().at(0).Name, "Meins");
}

TEST_F(ReportEditor, PicturesCanBePlacedOnThePage) {
    Open();
    const QString logo = NewPicture();
    EditLines([&](TZNReportEditorForm& editor) {
        In<TZNReportGrafikEditorForm>([](auto& pictures) { Click(pictures.miClose); });
        Click(editor.miReportGrafik);
        EXPECT_FALSE(editor.Geaendert());

        In<TZNReportGrafikEditorForm>([&](TZNReportGrafikEditorForm& pictures) {
            QWidget& canvas = *pictures.LabelFieldsEditor;
            EXPECT_EQ(pictures.LabelFieldsEditor->MMMargins, QMargins(15, 10, 10, 10));
            Click(pictures.miInsertGrafik);
            ClickAt(&canvas, {50, 50}, Qt::RightButton);
            Retype(pictures.fld_GrafikDateiname, logo);
            Press(&pictures, "Enter"); // like miSetOrgPictureSize
            Click(pictures.miZoomOut);
            // Computed after zooming out, because MMToPix follows the current zoom. The way is 170
            // mm to the right and 20 mm up.
            Drag(canvas, {MMToPix(10), MMToPix(35)}, {MMToPix(170), MMToPix(-20)});
            Picture(&pictures, "page");
            Click(pictures.miClose);
        });
        Click(editor.miReportGrafik);
        EXPECT_EQ(PixPerMM(), 4);
        Click(editor.miPost);
    });
    // The numbers are X, Y and width: Enter has made the logo of 80 pixels 20 mm wide.
    EXPECT_EQ(Report().GrafikListe, (TGrafikFeldListe{{logo, 170, 20, 20}}));
}
