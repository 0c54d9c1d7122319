// Arranges labels on sheets, row by row. Derived classes print them or write them to PDF files.
//
//     layout.SavePrinterSettings(); // TZNLabelPrintout reads the layout's file
//     TZNLabelPrintout labels("Startnummern", layout);
//     labels.WriteNewLabel();
//     labels.WriteFeld("Altdorf 1", feldId);
//     labels.Print();
#pragma once

#include "framework/controls/forms/Messages.h"
#include "reports/model/ZNLabelLayout.h"
#include "reports/print/OutputSurface.h"
#include "reports/window/LabelPrint.h"

// Posted to the layout's window if some fields don't fit on the label and KeepQuiet is set.
struct TLabelFitMsg : TZNMessageOf<0x418> {};

class TZNLabelPrintBase : public ILabelPrint {
public:
    TZNLabelPrintBase(const TZNLabelPrintBase&) = delete;

    bool testModus = false; // draws frames around labels and fields
    bool KeepQuiet = false; // posts TLabelFitMsg instead of asking the user
    bool ShowBox = true;

    void WriteNewHeader(int headerIndex = -1) override;
    void WriteNewLabel() override;
    void WriteFeld(const QString& text, int feldId, int occurrence = 0) override;
    void WriteFeldtextAll(const QString& text) override;
    void WriteDaze(const QString& dateiname) override; // deletes the file after drawing it
    void DeleteFields(int feldId) override;
    void WriteTestSheet(); // fills a sheet with labels that show the names of their fields

    // Outputs the labels written since the last call. Throws on failure or if the user cancels.
    virtual void Print() = 0;

protected:
    // Translates the German `title`. Throws EFileError if the layout's file can't be read.
    TZNLabelPrintBase(const QString& title, const TZNLabelLayout& layout);

    // Sets the surface for the labels. The first call also converts the fields and pictures to the
    // units of `surface`, and warns if some don't fit. Before the first call, set the label's size
    // in PrintLabelLayout, in the same units.
    void BeginOutput(TOutputSurface& surface);
    void PrintLabels(); // starts on a new page, and clears the list of labels
    int LabelCount() const;

    virtual bool NeedsNewFile() const { return false; }
    virtual void NewPage() { surface_->NewPage(); } // also called for the first page
    virtual void AfterLabel() {}

    const QString Titel; // translated
    TZNLabelLayout PrintLabelLayout;
    bool IsPDF = false;       // fields outside the label are drawn too
    bool IsNewHeader = false; // the next label is the first of its group
    int aktHeaderIndex = TUploadFile::KeinHeader;

private:
    struct TEntry {
        enum TKind { Feld, NewLabel, NewHeader, Daze } Kind;
        int Index = 0; // index of the field, or of the header line
        QString Text = {};
    };

    bool ConvertFields();               // returns whether some fields don't fit
    bool ScalePicturesAndHideMisfits(); // returns whether it hid some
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
    int labelsOnPage_ = 0;
    QPoint aktPos; // upper left corner of the current label
};
