// Lays labels out on sheets, row by row. The printer and PDF files derive from it.
//
//     layout.SavePrinterSettings(); // the layout is read back from its file
//     TZNLabelPrintout labels("Startnummern", layout);
//     labels.WriteNewLabel();
//     labels.WriteFeld("Altdorf 1", feldId);
//     labels.Print();
#pragma once

#include "framework/controls/forms/Messages.h"
#include "reports/model/ZNLabelLayout.h"
#include "reports/print/OutputSurface.h"
#include "reports/window/LabelPrint.h"

// Posted to the layout's window by a quiet output: some fields don't fit on the label.
struct TLabelFitMsg : TZNMessageOf<0x418> {};

class TZNLabelPrintBase : public ILabelPrint {
public:
    TZNLabelPrintBase(const TZNLabelPrintBase&) = delete;

    bool testModus = false; // frames around labels and fields
    bool KeepQuiet = false; // TLabelFitMsg instead of a box
    bool ShowBox = true;    // while printing

    void WriteNewHeader(int headerIndex = -1) override;
    void WriteNewLabel() override;
    void WriteFeld(const QString& text, int feldId, int index = 0) override;
    void WriteFeldtextAll(const QString& text) override;
    void WriteDaze(const QString& dateiname) override; // the file is deleted once it is drawn
    void DeleteFields(int feldId) override;
    void WriteTestSheet(); // a whole sheet, with the names of the fields for their values

    // What was written since the last time. Raises what goes wrong, and aborts when the user
    // cancels.
    virtual void Print() = 0;

protected:
    // The title is native. Raises EFileError when the layout's file isn't there.
    TZNLabelPrintBase(const QString& title, const TZNLabelLayout& layout);

    // The sizes of PrintLabelLayout must be those of the surface by now. Once only, it takes fields
    // and pictures from millimetres to its units, and warns of those that don't fit.
    void BeginOutput(TOutputSurface& surface);
    void PrintLabels(); // from a new page on; empties the list
    int LabelCount() const;

    virtual bool NeedsOwnPage() const { return false; } // the next label
    virtual void NewPage() { surface_->NewPage(); }     // also for the first one
    virtual void AfterLabel() {}

    const QString Titel; // translated
    TZNLabelLayout PrintLabelLayout;
    bool IsPDF = false;       // what lies outside the label is drawn all the same
    bool IsNewHeader = false; // the next label is the first of its group
    int aktHeaderIndex = TUploadFile::KeinHeader;

private:
    struct TEntry {
        enum TKind { Feld, NewLabel, NewHeader, Daze } Kind;
        int Index = 0; // of the field, or of the header's line
        QString Text = {};
    };

    bool ConvertFields(); // false: some don't fit
    bool ScalePictures();
    void ConfirmMisfits() const;

    void NextLabel();
    void DrawEntry(const TEntry& entry);
    void DrawFixedFields();
    void DrawLabelField(const TLabelFeld& feld, QString text);
    void DrawFieldText(const TLabelFeld& feld, const QString& text, const TZNFont& font);
    void DrawPicture(const TGrafikFeld& feld, const QImage& picture);
    void DrawDazePicture(const QString& dateiname);
    const TZNFont& FontOf(const TLabelFeld& feld) const;

    std::vector<TEntry> DruckListe;
    TOutputSurface* surface_ = nullptr;
    TPictureCache pictures_;
    int Weight = 1;
    bool hasPage_ = false;
    int labelsOnPage_ = 0; // labels so far
    QPoint aktPos;   // upper left corner of the label
};
