/*
 * Drives the label layout editor by mouse, keys and menus, and checks what reaches the window's
 * layout, the layout file, the screen and a printed PDF. The fixture stores a known layout with
 * two texts, on which EditLabel opens the editor. Inside the callback a test sees the editor's own
 * state, while Stored and Layout show the window's copy, which changes once the editor posts.
 * Answers to boxes and actions for dialogs are queued before the click that opens them, because
 * they apply to the next one.
 */
#include "Editors.h"

#include "framework/dialogs/ZNFileDlg.h"
#include "platform/devices/Printers.h"
#include "reports/editors/ZNFontDlg.h"
#include "reports/editors/ZNLayoutTextDlg.h"
#include "reports/labels/ZNLabelPrintDlg.h"
#include "reports/print/Sheets.h"
#include "support/engine/DiskLimit.h"

namespace {

// Returns the middle of a square millimetre.
QPoint At(int x, int y) {
    // At 4 pixels per mm, 2 pixels are half a millimetre: At(5, 8) gives (22, 34).
    return {MMToPix(x) + 2, MMToPix(y) + 2};
}

// A distance gets no half millimetre, so a drag from At by By ends in the middle of a square
// again.
QPoint By(int x, int y) {
    return {MMToPix(x), MMToPix(y)};
}

// The label of about 70 x 37 mm has two texts, 20 mm wide.
class LabelEditor : public EditorTest {
protected:
    LabelEditor() {
        Open();
        TZNLabelLayout& layout = Layout();
        // The print tests read their output back from a PDF file.
        layout.Drucker = PdfPrinterName;
        layout.DefListe = {{"Lang", 3}, {"Kurz", 15}};
        layout.InsertCommonFeldDef();
        // The numbers are X, Y and width in mm, so A spans 5 to 25 and B 10 to 30. The text stands
        // above its Y, which is why the tests grab A, with Y 10, at a height of 8.
        layout.FeldListe = {{"Text", "A", 5, 10, 20}, {"Text", "B", 10, 20, 20}};
        EXPECT_TRUE(layout.SaveLayoutSettings() && layout.ReadFromFile({}, 0, false));
    }
    // The choosers of the print tests capture a local path by reference, which is gone once the
    // test body has ended.
    ~LabelEditor() override { SetPdfFileChooser({}); }

    TZNLabelLayout& Layout() const { return window->LabelLayout; }
    // Reads the window's layout, so changes that weren't posted don't show up. Text A at 5,10 with
    // width 20 gives "A:5,10,20".
    QString Stored() const {
        QStringList places;
        for (const TLabelFeld& f : Layout().FeldListe) {
            places += QString("%1:%2,%3,%4").arg(f.FixedText).arg(f.XPos).arg(f.YPos).arg(f.Breite);
        }
        return places.join(' ');
    }
};

} // namespace

TEST_F(LabelEditor, FieldsCanBeMovedWithTheMouse) {
    EditLabel([&](TZNLabelEditorForm& editor) {
        QWidget& canvas = *editor.LabelFieldsEditor;
        Drag(canvas, At(1, 1), By(25, 25)); // doesn't cover the second field
        EXPECT_TRUE(editor.miDuplicate->isEnabled() && !editor.miAdjustFields->isEnabled());
        Drag(canvas, At(1, 1), By(40, 25));
        EXPECT_FALSE(editor.Geaendert());
        Drag(canvas, At(5, 8), By(3, 2)); // drags the edge of one field, but both are selected

        // A click on an empty place ends the joint selection. B now spans 13 to 33, so the drag at
        // 32 takes its right edge and widens it from 20 to 30.
        ClickAt(&canvas, At(50, 30));
        Drag(canvas, At(32, 20), By(10, 0));
        Click(editor.miDuplicate);
        // The copy lies 1 mm right of and below its original, at 14,23, and the drag brings it to
        // 24,33.
        Drag(canvas, At(25, 21), By(10, 10));
        Picture(&editor, "label");
        Click(editor.miPost);
        EXPECT_EQ(Stored(), "A:8,12,20 B:13,22,30 B:24,33,30");

        Drag(canvas, At(1, 1), By(60, 34));
        ClickAt(&canvas, At(15, 10));
        Click(editor.miAdjustFields);
        Click(FindPart(&editor, "miAFRight"));
        Drag(canvas, At(15, 10), By(4, 0));
        Drag(canvas, At(19, 10), By(0, 60)); // leaves the label
        Click(editor.miCancel);
        EXPECT_FALSE(editor.Geaendert());

        Drag(canvas, At(1, 1), By(60, 34));
        // The field clicked last is the model for the alignment: both B fields take over the left
        // edge of A, 8, and keep their widths.
        ClickAt(&canvas, At(15, 10));
        Click(editor.miAdjustFields);
        Click(FindPart(&editor, "miAFLeft"));
        AnswerNextBox("Ja");
        Click(editor.miClose);
    });
    EXPECT_EQ(Stored(), "A:8,12,20 B:8,22,30 B:8,33,30");
}

TEST_F(LabelEditor, TheMenuOfAFieldChangesItsTextFontAndAlignment) {
    EditLabel([&](TZNLabelEditorForm& editor) {
        const auto menuAt = [&](int x, int y) {
            ClickAt(editor.LabelFieldsEditor, At(x, y), Qt::RightButton);
        };
        menuAt(15, 8);
        EXPECT_FALSE(editor.Geaendert());
        Picture(&editor, "label-menu");
        In<TZNLayoutTextForm>([](auto& dialog) { Press(&dialog, "Start", "Enter"); });
        Click(editor.miText);
        menuAt(15, 8);
        In<TZNFontForm>([](TZNFontForm& dialog) {
            Click(dialog.fld_Italic);
            Retype(dialog.fld_Size->lineEdit(), "18");
            Picture(&dialog, "font");
            Click(dialog.btn_OK);
        });
        Click(editor.miFont);
        menuAt(15, 8);
        Click(FindPart(&editor, "midtCenter"));
        menuAt(15, 8);
        // Makes the field fill the line: X goes from 5 to 0 and the width from 20 to 1000, far
        // more than the label has.
        Click(FindPart(&editor, "miXAll"));

        menuAt(15, 18);
        EXPECT_FALSE(editor.miswXAll->isChecked());
        editor.fld_DefListe->setFocus();
        // Home picks the entry Kurz, which turns the fixed text into a field with the id 15. Its
        // text is dropped, so miText has nothing to change.
        Press(&editor, "Home");
        EXPECT_FALSE(editor.miText->isEnabled());
        Retype(editor.fld_LayoutName, "Gross");
        Click(editor.miPost);
    });
    const TLabelFeldListe& felder = Layout().FeldListe;
    EXPECT_EQ(felder.at(0).WritetoIniString(),
              "Text,\"Start\",0,0,10,1000,1,ARIAL,18,I,1,clBlack,0");
    EXPECT_EQ(felder.at(1).WritetoIniString(), "Kurz,\"\",15,10,20,20,0,");
    EXPECT_EQ(window->fld_LabelLayoutNamen->currentText(), "Gross");
}

TEST_F(LabelEditor, PicturesAndTheDazeLabelCanBeInserted) {
    const QString logo = NewPicture();
    EditLabel([&](TZNLabelEditorForm& editor) {
        Click(editor.miInsertGrafik);
        ClickAt(editor.LabelFieldsEditor, At(35, 30), Qt::RightButton);
        Picture(&editor, "label-picture");
        In<TZNFileForm>([](TZNFileForm& dialog) {
            // The bare name is resolved in the user's folder, as the full path in the layout shows
            // below.
            Retype(dialog.fld_Dateiname, "Logo.bmp");
            Click(dialog.btn_OK);
        });
        Click(editor.fld_GrafikDateiname->RightButton());
        Click(editor.miInsertDazeLabel);
        Click(editor.miPost);
    });
    ASSERT_EQ(Layout().GrafikListe.size(), 2u);
    // This picture comes first in the list although it was inserted last.
    EXPECT_EQ(Layout().GrafikListe[0],
              (TGrafikFeld{AppCfg().GetAppDefaultVerz() + "DazeLabel.bmp", 0, 20, 40, true}));
    EXPECT_EQ(Layout().GrafikListe[1].Dateiname, logo);
    EXPECT_EQ(Layout().GrafikListe[1].Breite, 20);
}

TEST_F(LabelEditor, TextsDoNotCoverTheMessageOfAMissingPicture) {
    Layout().FeldListe.clear();
    // Puts 15 empty texts, 60 mm wide and at heights from 6 to 34, over the place of the picture.
    for (int y = 6; y < 36; y += 2) Layout().FeldListe.push_back({"Text", "", 0, y, 60});
    const auto middle = [&](const QString& file) {
        Layout().GrafikListe = {{file, 5, 35, 12}};
        QImage shown;
        EditLabel([&](TZNLabelEditorForm& editor) {
            shown = editor.LabelFieldsEditor->grab({At(6, 12), At(44, 24)}).toImage();
        });
        return shown;
    };
    // The two runs differ only in the file name, so the images differ only if the message can be
    // seen. Behind the texts both would look the same.
    EXPECT_NE(middle("gone.bmp"), middle("lost.jpg"));
}

TEST_F(LabelEditor, WarnsOfFieldsOutsideTheLabelAndPrintsATestPage) {
    const QString pdf = Folders.User("test.pdf");
    SetPdfFileChooser([&](QWidget*, const QString&) { return pdf; });
    // Ends at 45 + 20 = 65 mm, which fits the label of about 70 mm but not the narrower one of a
    // sheet with 4 columns.
    Layout().FeldListe.push_back({"Kurz", "", 45, 30, 20, 0, 15});
    EditLabel([&](TZNLabelEditorForm& editor) {
        In<TZNLabelPrintDlgForm>([](TZNLabelPrintDlgForm& dialog) {
            EXPECT_EQ(dialog.btn_OK->text(), "OK");
            dialog.Sheet.fld_AnzSpalten->SetValue(4);
            Click(dialog.btn_OK);
        });
        AnswerNextBox("OK");
        Click(editor.miLayoutDef);
        EXPECT_TRUE(ShownBoxes().last().contains("einige Felder außerhalb"));
        ClickAt(editor.LabelFieldsEditor, At(47, 28));
        // Brings the field from 45 to 15 mm, so it ends at 35, inside the label again.
        Drag(*editor.LabelFieldsEditor, At(48, 28), By(-30, 0));
        AnswerNextBox("Ja");
        Click(editor.miDrucker);
        EXPECT_FALSE(editor.Geaendert());
    });
    const QStringList pages = PdfPages(pdf);
    ASSERT_EQ(pages.size(), 1);
    // The sheet has 4 columns of 8 labels, and each label shows the field once.
    EXPECT_EQ(pages[0].count("Kurz"), 4 * 8);
}

// The printed page must match the canvas within a millimetre.
TEST_F(LabelEditor, PrintedPageMatchesTheScreen) {
    const QString pdf = Folders.User("test.pdf");
    SetPdfFileChooser([&](QWidget*, const QString&) { return pdf; });
    const auto font = [](QColor color) { return TZNFont{.Size = 30, .Color = color}; };
    // Each element has its own colour, with the red of NewPicture as the third, so its extent can
    // be found from the pixels alone.
    Layout().FeldListe = {{"Text", "Jagd 17", 5, 12, 60, 0, lfText, font(Qt::blue)},
                          {"Text", "H21", 20, 32, 1000, 1, lfText, font(Qt::green)}};
    Layout().GrafikListe = {{NewPicture(), 3, 30, 15}};
    ASSERT_TRUE(Layout().SaveLayoutSettings());
    QImage screen;
    EditLabel([&](TZNLabelEditorForm& editor) {
        screen = editor.LabelFieldsEditor->grab().toImage();
        Click(editor.miDrucker);
    });
    PdfTool("pdftoppm", {"-r", "203.2", "-singlefile", pdf, pdf}); // 8 pixels per mm
    // The layout starts at the corner of the printable area, not of the paper. Multiplying comes
    // first because QPoint rounds a quotient to whole numbers: whole pixels this way, but whole
    // millimetres if the division came first.
    const QPoint corner = GetPrinterPage().Printable.topLeft() * 8 / Layout().HorzFaktor;
    const QImage paper = QImage(pdf + ".ppm").copy({corner, screen.size() * 2});

    // Returns the smallest rectangle around the pixels of this hue. White, grey and black have the
    // hue -1 and never match, and the limit for the saturation leaves out pale pixels at smoothed
    // edges.
    const auto inkOf = [](const QImage& picture, QColor color) {
        QRect ink;
        for (int y = 0; y < picture.height(); ++y) {
            for (int x = 0; x < picture.width(); ++x) {
                const QColor c = picture.pixelColor(x, y);
                if (c.hue() == color.hue() && c.saturation() > 128) ink |= QRect(x, y, 1, 1);
            }
        }
        return ink;
    };
    for (const QColor color : {Qt::blue, Qt::green, Qt::red}) {
        const QRect seen = inkOf(screen, color), printed = inkOf(paper, color);
        // An element missing in both pictures would give two empty rectangles, whose edges are
        // close enough to pass the comparisons below.
        ASSERT_FALSE(seen.isEmpty()) << color.hue();
        EXPECT_NEAR(seen.left() / 4.0, printed.left() / 8.0, 1) << color.hue();
        EXPECT_NEAR(seen.right() / 4.0, printed.right() / 8.0, 1) << color.hue();
        EXPECT_NEAR(seen.top() / 4.0, printed.top() / 8.0, 1) << color.hue();
        EXPECT_NEAR(seen.bottom() / 4.0, printed.bottom() / 8.0, 1) << color.hue();
    }
}

TEST_F(LabelEditor, AFailedSaveLosesNothing) {
    const QByteArray before = ReadWholeFile(Layout().GetLayoutFileName());
    EditLabel([&](TZNLabelEditorForm& editor) {
        Click(editor.miInsert);
        Retype(editor.fld_LayoutName, "");
        AnswerNextBox("OK");
        Click(editor.miPost);
        EXPECT_EQ(ShownBoxes().last(), "Bitte geben Sie eine Bezeichnung ein!");
        Retype(editor.fld_LayoutName, "Neu");
        {
            // Leaves room for the old content, but the inserted field has made the layout larger.
            // The block ends the limit before the last save, which has to succeed.
            const TDiskLimit full(before.size());
            AnswerNextBox("OK");
            Click(editor.miPost);
        }
        EXPECT_TRUE(ShownBoxes().last().startsWith("Datei konnte nicht gespeichert werden"));
        EXPECT_EQ(ReadWholeFile(Layout().GetLayoutFileName()), before);
        AnswerNextBox("Ja");
        Click(editor.miClose);
    });
    EXPECT_EQ(Layout().FeldListe.size(), 3u);
}

TEST_F(LabelEditor, AFieldInsertedAfterZoomingAndScrollingIsVisible) {
    EditLabel([&](TZNLabelEditorForm& editor) {
        for (int i = 0; i < 4; ++i) Click(editor.miZoomIn);
        EXPECT_EQ(PixPerMM(), 13);
        EXPECT_FALSE(editor.miZoomIn->isEnabled() || editor.Geaendert());
        editor.resize(editor.width(), 350);
        Settle();
        // The visible part now starts at 41 / 13 = 3.15 mm, so 4 is the first whole millimetre in
        // sight. At 3 mm, which is pixel 39, the field would begin above the edge.
        editor.LayoutScroller->verticalScrollBar()->setValue(41);
        Click(editor.miInsert);
        EXPECT_EQ(editor.LabelFieldsEditor->Fields.Master()->MMYPos, 4);
    });
    EXPECT_EQ(Stored(), "A:5,10,20 B:10,20,20") << "it wasn't saved";
}
