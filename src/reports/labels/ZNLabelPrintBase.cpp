#include "reports/labels/ZNLabelPrintBase.h"

#include "base/Abort.h"
#include "framework/basics/ZNML.h"
#include "framework/controls/forms/Unattended.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "platform/files/Files.h"

#include <algorithm>
#include <span>

namespace {
constexpr int NotDrawn = -1; // as a field's width or a picture's position
}

TZNLabelPrintBase::TZNLabelPrintBase(const QString& title, const TZNLabelLayout& layout)
    : Titel(MLText(title)), PrintLabelLayout(layout.ReportForm) {
    PrintLabelLayout.SetReportId(layout.ReportId);
    // If only some fields can't be read, the others are printed.
    const bool whole = PrintLabelLayout.ReadFromFile({}, layout.aktLayoutId, false);
    if (!whole && PrintLabelLayout.FeldListe.empty()) {
        throw EFileError("Datei konnte nicht geoeffnet werden", layout.GetLayoutFileName());
    }
}

// --- The list ---

void TZNLabelPrintBase::WriteNewHeader(int headerIndex) {
    DruckListe.push_back({TEntry::NewHeader, headerIndex});
}

void TZNLabelPrintBase::WriteNewLabel() {
    DruckListe.push_back({TEntry::NewLabel});
}

void TZNLabelPrintBase::WriteFeld(const QString& text, int feldId, int occurrence) {
    const TLabelFeldListe& felder = PrintLabelLayout.FeldListe;
    int number = 0;
    for (int i = 0; i < std::ssize(felder); ++i) {
        if (felder[i].FeldId != feldId) continue;
        if (++number == occurrence || occurrence <= 0)
            DruckListe.push_back({TEntry::Feld, i, text});
    }
}

void TZNLabelPrintBase::WriteFeldtextAll(const QString& text) {
    const TLabelFeldListe& felder = PrintLabelLayout.FeldListe;
    for (int i = 0; i < std::ssize(felder); ++i) {
        const bool isFixed = felder[i].FeldId == lfText || felder[i].FeldId == lfLinie;
        if (!isFixed) DruckListe.push_back({TEntry::Feld, i, text});
    }
}

void TZNLabelPrintBase::WriteTestSheet() {
    const TZNLabelLayout& layout = PrintLabelLayout;
    for (int label = 0; label < layout.AnzSpalten * layout.AnzReihen; ++label) {
        WriteNewLabel();
        const std::size_t first = DruckListe.size();
        WriteFeldtextAll({});
        for (TEntry& entry : std::span(DruckListe).subspan(first)) {
            entry.Text = layout.FeldListe[entry.Index].GetDescription();
        }
    }
}

void TZNLabelPrintBase::WriteDaze(const QString& dateiname) {
    DruckListe.push_back({TEntry::Daze, 0, dateiname});
}

void TZNLabelPrintBase::DeleteFields(int feldId) {
    const auto label =
        std::find_if(DruckListe.rbegin(), DruckListe.rend(),
                     [](const TEntry& entry) { return entry.Kind == TEntry::NewLabel; });
    const auto isOfField = [&](const TEntry& entry) {
        return entry.Kind == TEntry::Feld &&
               PrintLabelLayout.FeldListe[entry.Index].FeldId == feldId;
    };
    DruckListe.erase(std::remove_if(label.base(), DruckListe.end(), isOfField), DruckListe.end());
}

int TZNLabelPrintBase::LabelCount() const {
    return static_cast<int>(std::ranges::count(DruckListe, TEntry::NewLabel, &TEntry::Kind));
}

// --- Sizes ---

void TZNLabelPrintBase::BeginOutput(TOutputSurface& surface) {
    if (std::exchange(surface_, &surface)) return;
    if (PrintLabelLayout.LabelBreite <= 0 || PrintLabelLayout.LabelHoehe <= 0) {
        throw EError(MLText("Die Raender lassen keinen Platz auf der Seite").toStdString());
    }
    Weight = surface.Measure(PrintLabelLayout.DefaultFont).Step;
    const bool hasFieldMisfits = ConvertFields();
    const bool hasHiddenPictures = ScalePicturesAndHideMisfits();
    if (hasFieldMisfits || hasHiddenPictures) ConfirmMisfits();
}

bool TZNLabelPrintBase::ConvertFields() {
    TZNLabelLayout& layout = PrintLabelLayout;
    bool hasMisfits = false;
    for (TLabelFeld& feld : layout.FeldListe) {
        const bool toTheEdge = feld.Breite == TLabelFeld::GanzeBreite;
        feld.XPos = Rounded(feld.XPos * layout.HorzFaktor);
        feld.YPos = Rounded(feld.YPos * layout.VertFaktor);
        feld.Breite = Rounded(feld.Breite * layout.HorzFaktor);
        if (IsPDF) feld.YPos = std::abs(feld.YPos);

        if (feld.XPos < layout.LabelBreite && layout.LabelBreite < feld.XPos + feld.Breite) {
            feld.Breite = layout.LabelBreite - feld.XPos;
            if (!toTheEdge) hasMisfits = true;
        } else if (feld.XPos >= layout.LabelBreite || feld.YPos >= layout.LabelHoehe) {
            if (!IsPDF) feld.Breite = NotDrawn;
            hasMisfits = true;
        }
    }
    return hasMisfits;
}

bool TZNLabelPrintBase::ScalePicturesAndHideMisfits() {
    TZNLabelLayout& layout = PrintLabelLayout;
    bool hasMisfits = false;
    for (TGrafikFeld& feld : layout.GrafikListe) {
        feld.XPos = Rounded(feld.XPos * layout.HorzFaktor);
        feld.YPos = Rounded(feld.YPos * layout.VertFaktor);
        feld.Breite = Rounded(feld.Breite * layout.HorzFaktor);
        if (IsPDF) feld.YPos = std::abs(feld.YPos);

        if (feld.XPos >= layout.LabelBreite || (!IsPDF && feld.YPos >= layout.LabelHoehe)) {
            feld.XPos = feld.YPos = NotDrawn;
            hasMisfits = true;
        }
    }
    return hasMisfits;
}

void TZNLabelPrintBase::ConfirmMisfits() const {
    if (KeepQuiet) return PostMsg<TLabelFitMsg>(PrintLabelLayout.ReportForm);
    // Asks even for an automatic report, since the user is still there at its first output.
    const TAttendedScope starting;
    const TWaitCursor usual(false);
    if (!FrageNein(PrintLabelLayout.ReportForm, "Warnung",
                   MLText("Einige Felder passen nicht auf das verwendete Etikett.\\\\n"
                          "Ueberpruefen Sie bitte ggf. die Druckereinstellung und das Layout.") +
                       '\n' + MLText("Layout") + ": " + PrintLabelLayout.aktLayoutName + '\n' +
                       MLText("Trotzdem ausgeben?"))) {
        Abort();
    }
}

// --- Drawing ---

void TZNLabelPrintBase::PrintLabels() {
    hasPage_ = false;
    labelsOnPage_ = 0;
    aktPos = {PrintLabelLayout.LRand, PrintLabelLayout.ORand};
    for (const TEntry& entry : std::exchange(DruckListe, {})) {
        if (entry.Kind == TEntry::NewHeader) {
            IsNewHeader = true;
            aktHeaderIndex = entry.Index;
            continue;
        }
        if (!std::exchange(hasPage_, true)) NewPage();
        DrawEntry(entry);
        IsNewHeader = false;
    }
}

void TZNLabelPrintBase::DrawEntry(const TEntry& entry) {
    if (entry.Kind == TEntry::NewLabel) return NextLabel();
    if (entry.Kind == TEntry::Daze) return DrawDazePicture(entry.Text);
    DrawLabelField(PrintLabelLayout.FeldListe[entry.Index], entry.Text);
}

void TZNLabelPrintBase::NextLabel() {
    const TZNLabelLayout& layout = PrintLabelLayout;
    if (labelsOnPage_ == layout.AnzSpalten * layout.AnzReihen ||
        (labelsOnPage_ > 0 && NeedsNewFile())) {
        NewPage();
        labelsOnPage_ = 0;
    }
    aktPos = {layout.LRand + labelsOnPage_ % layout.AnzSpalten * layout.LabelBreite,
              layout.ORand + labelsOnPage_ / layout.AnzSpalten * layout.LabelHoehe};
    ++labelsOnPage_;

    if (testModus) surface_->DrawFrame({aktPos, QSize(layout.LabelBreite, layout.LabelHoehe)});
    for (const TGrafikFeld& feld : layout.GrafikListe) {
        if (!feld.IsDazeLabel && feld.XPos >= 0) DrawPicture(feld, pictures_.Get(feld.Dateiname));
    }
    DrawFixedFields();
    AfterLabel();
}

const TZNFont& TZNLabelPrintBase::FontOf(const TLabelFeld& feld) const {
    return feld.Font ? *feld.Font : PrintLabelLayout.DefaultFont;
}

void TZNLabelPrintBase::DrawFixedFields() {
    for (const TLabelFeld& feld : PrintLabelLayout.FeldListe) {
        if (feld.FeldId == lfText) DrawFieldText(feld, feld.FixedTextToDraw(), FontOf(feld));
        if (feld.FeldId != lfLinie || feld.Breite <= 0) continue;
        const QPoint start = aktPos + QPoint(feld.XPos, feld.YPos - Weight / 2);
        surface_->DrawRule(start.x(), start.x() + feld.Breite, start.y(), Weight, Qt::black);
    }
}

void TZNLabelPrintBase::DrawLabelField(const TLabelFeld& feld, QString text) {
    const TFontStyles styles = ParseRptFontStyle(text);
    DrawFieldText(feld, text, WithAddedStyles(FontOf(feld), styles));
    if (!testModus || feld.Breite <= 0) return;
    const int height = surface_->Measure(FontOf(feld)).Height;
    surface_->DrawFrame(
        {aktPos + QPoint(feld.XPos, feld.YPos - height), QSize(feld.Breite, height)});
}

void TZNLabelPrintBase::DrawFieldText(const TLabelFeld& feld, const QString& text,
                                      const TZNFont& font) {
    const QPoint start = aktPos + QPoint(feld.XPos, feld.YPos);
    QString fittingText = text;
    // Shortens a dotted line until it fits. DrawText would shorten it in the middle.
    while (fittingText.endsWith(". . ") && surface_->TextWidth(fittingText, font) > feld.Breite)
        fittingText.chop(2);
    surface_->DrawText(start.x(), start.x() + feld.Breite, start.y(), fittingText, font,
                       feld.Format);
}

void TZNLabelPrintBase::DrawPicture(const TGrafikFeld& feld, const QImage& picture) {
    if (picture.isNull()) return;
    const int height = PictureHeight(picture, feld.Breite);
    const QPoint corner = aktPos + QPoint(feld.XPos, feld.YPos - height);
    surface_->DrawPicture({corner, QSize(feld.Breite, height)}, picture);
}

void TZNLabelPrintBase::DrawDazePicture(const QString& dateiname) {
    const auto remove = qScopeGuard([&] { QFile::remove(dateiname); });
    for (const TGrafikFeld& feld : PrintLabelLayout.GrafikListe) {
        if (feld.IsDazeLabel && feld.XPos >= 0) DrawPicture(feld, LoadPicture(dateiname));
    }
}
