#include "reports/editors/fields/LabelFields.h"

#include "framework/basics/ZNML.h"
#include "platform/files/Files.h"
#include "reports/editors/LayoutZoom.h"
#include "reports/print/OutputSurface.h"

#include <QFontMetricsF>

#include <algorithm>

namespace {

// Millimetres.
constexpr int NewWidth = 40;
constexpr int MissingSize = 40;  // of a picture that can't be shown
constexpr int UnknownWidth = 50; // of a stored picture without a width
constexpr int LeastWidth = 2;

// Pixels.
constexpr int EdgeZone = 4; // distance from an edge at which the mouse can resize the field
constexpr int LargestImage = 1600;

void SetHeightKeepingBottom(TZNLabelField& field, int height) {
    field.MMYPos = field.Bottom() - height;
    field.MMHeight = height;
}

double HeightPerWidth(const TZNLabelGrafik& grafik) {
    return grafik.Image.isNull() ? 1 : double(grafik.Size.height()) / grafik.Size.width();
}

// Pictures keep their proportions.
void ResizeToWidth(TZNLabelField& field, int width) {
    field.MMWidth = width;
    if (!field.Grafik) return;
    field.Grafik->StoredWidth.reset();
    SetHeightKeepingBottom(field, std::max(1, int(width * HeightPerWidth(*field.Grafik))));
}

int StoredWidth(const TZNLabelField& field) {
    return field.Grafik->StoredWidth.value_or(field.MMWidth);
}

void LoadImage(TZNLabelField& field, bool usePicSize) {
    TZNLabelGrafik& grafik = *field.Grafik;
    try {
        grafik.Image = LoadPicture(grafik.Dateiname);
    } catch (const EFileError&) {
        grafik.Image = {};
    }
    grafik.Size = grafik.Image.size();
    const int stored = StoredWidth(field);
    if (grafik.Image.isNull()) {
        ResizeToWidth(field, MissingSize);
        grafik.StoredWidth = stored;
        return;
    }
    if (std::max(grafik.Size.width(), grafik.Size.height()) > LargestImage) {
        grafik.Image = grafik.Image.scaled(LargestImage, LargestImage, Qt::KeepAspectRatio,
                                           Qt::SmoothTransformation);
    }
    // Converts the image once, not each time it is drawn.
    grafik.Image.convertTo(QImage::Format_ARGB32_Premultiplied);
    ResizeToWidth(field, usePicSize ? std::max(LeastWidth, PixToMM(grafik.Size.width())) : stored);
}

} // namespace

QFont GetEnlargedFont(const TZNFont& font) {
    QFont unscaled = font.ToQFont();
    unscaled.setPixelSize(10 * std::clamp(font.Size, 1, 999));
    unscaled.setHintingPreference(QFont::PreferNoHinting);
    return unscaled;
}

QString TZNLabelField::ShownText() const {
    if (!Grafik) return FeldId == lfText ? FixedText : FeldId == lfLinie ? "" : MLText(Feldname);
    if (!Grafik->Image.isNull()) return {};
    if (Grafik->Dateiname.isEmpty()) return MLText("Kein Bild definiert");
    return MLText("Bilddatei nicht gefunden") + ": \n" + ToSystemPath(Grafik->Dateiname);
}

// --- From and to a layout ---

TZNLabelField& TLabelFields::Add(TZNLabelField field) {
    TZNLabelField& added = fields_.emplace_back(std::move(field));
    BringToFront(added);
    return added;
}

void TLabelFields::Load(const TLabelFeldListe& felder, const TGrafikFeldListe& grafiken) {
    ClearSelectedFields();
    backToFront_.clear();
    fields_.clear();
    for (const TLabelFeld& feld : felder) {
        SetHeightfromFont(
            Add({.MMXPos = feld.XPos,
                 .MMYPos = feld.YPos,
                 .MMWidth = feld.Breite,
                 .FeldId = feld.FeldId,
                 .Format = feld.Format,
                 .Feldname = feld.Feldname,
                 .FixedText = feld.FeldId == lfText ? feld.FixedTextToDraw() : feld.FixedText,
                 .FeldFont = feld.Font}));
    }
    for (const TGrafikFeld& feld : grafiken) {
        const QString& file = feld.IsDazeLabel ? DefaultDazeLabelDateiname : feld.Dateiname;
        LoadImage(Add({.MMXPos = feld.XPos,
                       .MMYPos = feld.YPos,
                       .MMWidth = feld.Breite > 0 ? feld.Breite : UnknownWidth,
                       .Grafik = TZNLabelGrafik{file, feld.IsDazeLabel}}),
                  false);
    }
}

TLabelFeldListe TLabelFields::FeldListe() const {
    TLabelFeldListe felder;
    for (const TZNLabelField& field : fields_) {
        if (field.Grafik) continue;
        felder.push_back({.Feldname = field.Feldname,
                          .FixedText = field.FixedText,
                          .XPos = field.MMXPos,
                          .YPos = field.Bottom(),
                          .Breite = field.MMWidth,
                          .Format = field.Format,
                          .FeldId = field.FeldId,
                          .Font = field.FeldFont});
    }
    return felder;
}

TGrafikFeldListe TLabelFields::GrafikListe() const {
    TGrafikFeldListe grafiken;
    for (const TZNLabelField& field : fields_) {
        if (!field.Grafik) continue;
        grafiken.push_back({.Dateiname = field.Grafik->Dateiname,
                            .XPos = field.MMXPos,
                            .YPos = field.Bottom(),
                            .Breite = StoredWidth(field),
                            .IsDazeLabel = field.Grafik->IsDazeLabel});
    }
    return grafiken;
}

// --- Fonts ---

const TZNFont& TLabelFields::FontOf(const TZNLabelField& field) const {
    return field.FeldFont ? *field.FeldFont : DefaultFont;
}

void TLabelFields::SetHeightfromFont(TZNLabelField& field) const {
    if (field.Grafik) return;
    const double height = QFontMetricsF(GetEnlargedFont(FontOf(field))).height();
    SetHeightKeepingBottom(
        field, field.FeldId == lfLinie ? 1 : std::max(1, Rounded(height / EnlargedPixPerMM)));
}

void TLabelFields::SetDefaultFont(const TZNFont& font) {
    DefaultFont = font;
    for (TZNLabelField& field : fields_) SetHeightfromFont(field);
}

// --- Pixels ---

int TLabelFields::RightEdgeOf(const TZNLabelField& field) const {
    return field.IsFullWidth() ? MMSize.width() : field.MMXPos + field.MMWidth;
}

// The frame's left, right and lower edges lie on ticks of the rulers.
QRect TLabelFields::Bounds(const TZNLabelField& field, const TFieldDrag& drag) const {
    const int minWidth = MMToPix(LeastWidth) + 1;
    const int width = MMToPix(std::max(LeastWidth, RightEdgeOf(field) - field.MMXPos)) + 1;
    QRect bounds(MMToPix(field.MMXPos), MMToPix(field.MMYPos) + 1, width, MMToPix(field.MMHeight));
    if (drag.Style == dsNone || !IsSelected(field)) return bounds;
    if (drag.Style == dsMove) return bounds.translated(drag.Offset);

    if (drag.Style == dsSizeLeft) {
        bounds.setLeft(std::max(0, bounds.left() + drag.Offset.x()));
    } else {
        bounds.setRight(bounds.right() + drag.Offset.x());
    }
    bounds.setWidth(std::max(minWidth, bounds.width()));
    if (field.Grafik) {
        bounds.setTop(bounds.bottom() + 1 -
                      Rounded(bounds.width() * HeightPerWidth(*field.Grafik)));
    }
    return bounds;
}

TZNLabelField* TLabelFields::FieldAt(QPoint place) const {
    const auto found =
        std::find_if(backToFront_.rbegin(), backToFront_.rend(),
                     [&](const auto* field) { return Bounds(*field).contains(place); });
    return found == backToFront_.rend() ? nullptr : *found;
}

TDragStyle TLabelFields::DragStyleAt(const TZNLabelField& field, QPoint place) const {
    if (!IsSelected(field)) return dsNone;
    if (selected_.size() > 1) return dsMove;
    const QRect bounds = Bounds(field);
    const int x = place.x() - bounds.left();
    return x <= EdgeZone ? dsSizeLeft : bounds.width() - x <= EdgeZone ? dsSizeRight : dsMove;
}

void TLabelFields::ApplyDrag(const TFieldDrag& drag) {
    for (TZNLabelField* field : selected_) {
        const QRect bounds = Bounds(*field, drag);
        const int right = drag.Style == dsSizeLeft ? RightEdgeOf(*field) : PixToMM(bounds.right());
        field->MMXPos = field->IsFullWidth() ? 0 : PixToMM(bounds.left());
        if (drag.Style == dsMove) {
            field->MMYPos = PixToMM(bounds.top() - 1);
        } else if (!field->IsFullWidth()) {
            ResizeToWidth(*field, std::max(LeastWidth, right - field->MMXPos));
        }
    }
}

// --- Selection ---

void TLabelFields::BringToFront(TZNLabelField& field) {
    std::erase(backToFront_, &field);
    const auto isText = [](const TZNLabelField* other) { return !other->Grafik; };
    backToFront_.insert(
        field.Grafik ? std::ranges::find_if(backToFront_, isText) : backToFront_.end(), &field);
}

bool TLabelFields::IsSelected(const TZNLabelField& field) const {
    return std::ranges::find(selected_, &field) != selected_.end();
}

void TLabelFields::ClearSelectedFields() {
    selected_.clear();
    master_ = nullptr;
}

void TLabelFields::Deselect(TZNLabelField& field) {
    std::erase(selected_, &field);
    if (master_ == &field) master_ = selected_.empty() ? nullptr : selected_.back();
}

void TLabelFields::SelectField(TZNLabelField& field, bool toggle) {
    BringToFront(field);
    if (!IsSelected(field)) {
        if (!toggle) ClearSelectedFields();
        selected_.push_back(&field);
    } else if (toggle) {
        return Deselect(field);
    }
    master_ = &field;
}

void TLabelFields::SelectFieldsWithin(const QRect& band) {
    for (TZNLabelField& field : fields_) {
        if (band.contains(Bounds(field))) SelectField(field, true);
    }
}

void TLabelFields::CheckSelectedFieldsMenu(TZNLabelField& active) {
    for (TZNLabelField* field : TFields(selected_)) {
        if (field != &active && (active.Grafik || field->Grafik)) Deselect(*field);
    }
}

// --- New fields ---

void TLabelFields::InsertNewField(QPoint place) {
    TZNLabelField& field =
        Add({.MMWidth = NewWidth, .Feldname = "Text", .FixedText = MLText("Neu")});
    SetHeightfromFont(field);
    field.MMXPos = PixToMMRoundedUp(place.x());
    field.MMYPos = PixToMMRoundedUp(place.y());
    SelectField(field);
}

void TLabelFields::InsertNewGrafikField(QPoint place, bool isDazeLabel) {
    const QString file = isDazeLabel ? DefaultDazeLabelDateiname : QString();
    TZNLabelField& field =
        Add({.MMWidth = MissingSize, .Grafik = TZNLabelGrafik{file, isDazeLabel}});
    LoadImage(field, true);
    field.MMXPos = PixToMMRoundedUp(place.x());
    field.MMYPos = PixToMMRoundedUp(place.y());
    SelectField(field);
}

void TLabelFields::DuplicateFields() {
    for (const TZNLabelField* field : std::exchange(selected_, {})) {
        TZNLabelField& copy = Add(*field);
        ++copy.MMXPos;
        ++copy.MMYPos;
        SelectField(copy, true);
    }
}

// --- The selected fields ---

void TLabelFields::DeleteSelectedFields() {
    std::erase_if(backToFront_, [this](const TZNLabelField* field) { return IsSelected(*field); });
    fields_.remove_if([this](const TZNLabelField& field) { return IsSelected(field); });
    ClearSelectedFields();
    if (!fields_.empty()) SelectField(fields_.back());
}

void TLabelFields::SetFormatToSelectedFields(int format) {
    for (TZNLabelField* field : selected_) field->Format = format;
}

void TLabelFields::SetFontToSelectedFields(const std::optional<TZNFont>& font) {
    for (TZNLabelField* field : selected_) {
        field->FeldFont = font;
        SetHeightfromFont(*field);
    }
}

void TLabelFields::SetTextToSelectedFields(const QString& text) {
    SetFeldIdToSelectedFields(lfText, "Text");
    for (TZNLabelField* field : selected_) field->FixedText = text;
}

void TLabelFields::SetFeldIdToSelectedFields(int feldId, const QString& feldname) {
    for (TZNLabelField* field : selected_) {
        field->FeldId = feldId;
        field->Feldname = feldname;
        SetHeightfromFont(*field);
    }
}

void TLabelFields::SetXAllToSelectedFields(bool fullWidth) {
    for (TZNLabelField* field : selected_) {
        field->MMXPos = fullWidth ? 0 : 1;
        field->MMWidth = fullWidth ? TLabelFeld::GanzeBreite : MMSize.width() - 2;
    }
}

void TLabelFields::SetOrReloadSelectedImages(const QString& dateiname) {
    for (TZNLabelField* field : selected_) {
        if (!field->Grafik) continue;
        if (!dateiname.isEmpty()) field->Grafik->Dateiname = dateiname;
        LoadImage(*field, true);
        MoveFieldInside(*field);
    }
}

// Also shrinks pictures larger than the label, since the mouse couldn't reach their edges.
void TLabelFields::MoveFieldInside(TZNLabelField& field) const {
    const int maxWidth =
        std::min(MMSize.width(), int(MMSize.height() / HeightPerWidth(*field.Grafik)));
    if (!field.Grafik->Image.isNull() && field.MMWidth > maxWidth) {
        ResizeToWidth(field, std::max(LeastWidth, maxWidth));
    }
    field.MMXPos = std::max(0, std::min(field.MMXPos, MMSize.width() - field.MMWidth));
    field.MMYPos = std::min(std::max(0, field.MMYPos), MMSize.height() - field.MMHeight);
}

// --- Aligning ---

void TLabelFields::AlignSelectedFieldsToLeft() {
    for (TZNLabelField* field : selected_) field->MMXPos = master_->MMXPos;
}

void TLabelFields::AlignSelectedFieldsToRight() {
    for (TZNLabelField* field : selected_) {
        if (!field->IsFullWidth()) field->MMXPos = RightEdgeOf(*master_) - field->MMWidth;
    }
}

void TLabelFields::AlignSelectedFieldsToBottom() {
    for (TZNLabelField* field : selected_) field->MMYPos = master_->Bottom() - field->MMHeight;
}

// Gives the selected fields the width of the master field. Only texts can have the width
// GanzeBreite (up to the label's right edge), so pictures get the width in millimetres.
void TLabelFields::AdjustSelectedFieldsWidth() {
    for (TZNLabelField* field : selected_) {
        if (field == master_) continue;
        ResizeToWidth(*field,
                      field->Grafik ? RightEdgeOf(*master_) - master_->MMXPos : master_->MMWidth);
    }
}

// --- Fields beyond the label ---

bool TLabelFields::HasOutsideFields() const {
    return std::ranges::any_of(fields_, [this](const TZNLabelField& field) {
        return RightEdgeOf(field) > MMSize.width() || field.Bottom() > MMSize.height();
    });
}

int TLabelFields::RecallFields() {
    int count = 0;
    for (TZNLabelField& field : fields_) {
        const bool isSeen = field.MMXPos < MMSize.width() && field.MMYPos < MMSize.height() &&
                            RightEdgeOf(field) > 0 && field.Bottom() > 0;
        if (!isSeen) field.MMXPos = field.MMYPos = count++;
    }
    return count;
}
