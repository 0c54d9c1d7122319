// The texts, lines and pictures of a label or a page while they are edited: their places in whole
// millimetres, the selection, and all that changes them. It needs no window.
//
// What always holds:
// - A field is anchored at its lower edge, which is what layouts store. No change of font or
//   picture moves that edge.
// - A selection that isn't empty has a master, to which the others are aligned.
#pragma once

#include "reports/model/GrafikFeld.h"
#include "reports/model/LabelFeld.h"

#include <QImage>

#include <list>

struct TZNLabelGrafik {
    QString Dateiname;
    bool IsDazeLabel = false;
    QImage Image; // no larger than screens need it; null when the file can't be read
    QSize Size;   // pixels of the file
    // A missing picture is shown in a size of its own. This is the width to be stored meanwhile.
    std::optional<int> StoredWidth;
};

struct TZNLabelField {
    int MMXPos = 0, MMYPos = 0; // upper left corner
    int MMWidth = 0;            // of a text it may be the mark GanzeBreite
    int MMHeight = 0;

    int FeldId = lfText;
    int Format = 0;
    QString Feldname;
    QString FixedText;
    std::optional<TZNFont> FeldFont; // none: the default font

    std::optional<TZNLabelGrafik> Grafik; // with it the field is a picture

    int Bottom() const { return MMYPos + MMHeight; }
    bool IsFullWidth() const { return !Grafik && MMWidth == TLabelFeld::GanzeBreite; }
    QString ShownText() const; // of a missing picture, what is wrong
};

// What the mouse does to the selected fields.
enum TDragStyle { dsNone, dsMove, dsSizeLeft, dsSizeRight };
struct TFieldDrag {
    TDragStyle Style = dsNone;
    QPoint Offset; // pixels
};

// A font so large that it measures the same at every zoom, and its pixels in a millimetre.
QFont GetUnscaledFont(const TZNFont& font);
constexpr double UnscaledPixPerMM = 10 * 72 / 25.4;

class TLabelFields {
public:
    using TFields = std::vector<TZNLabelField*>;

    QSize MMSize{80, 40};
    QString DefaultDazeLabelDateiname;

    // --- From and to a layout, in the order in which the fields were made ---

    void Load(const TLabelFeldListe& felder, const TGrafikFeldListe& grafiken);
    TLabelFeldListe FeldListe() const;
    TGrafikFeldListe GrafikListe() const;

    const TZNFont& GetDefaultFont() const { return DefaultFont; }
    void SetDefaultFont(const TZNFont& font);
    const TZNFont& FontOf(const TZNLabelField& field) const;

    // --- Pixels at the present zoom ---

    const TFields& BackToFront() const { return backToFront_; } // pictures lie behind texts
    QRect Bounds(const TZNLabelField& field, const TFieldDrag& drag = {}) const;
    TZNLabelField* FieldAt(QPoint place) const;
    TDragStyle DragStyleAt(const TZNLabelField& field, QPoint place) const;
    void ApplyDrag(const TFieldDrag& drag); // the selected fields snap to millimetres

    // --- Selection ---

    const TFields& SelectedFields() const { return selected_; }
    TZNLabelField* Master() const { return master_; }
    bool IsSelected(const TZNLabelField& field) const;
    void ClearSelectedFields();
    // As by a click; with Ctrl or Shift it toggles.
    void SelectField(TZNLabelField& field, bool toggle = false);
    void SelectFieldsWithin(const QRect& band);
    // For the menu of this field: pictures and texts are never changed together.
    void CheckSelectedFieldsMenu(TZNLabelField& active);

    // --- New fields, at the first millimetre from that pixel on; they become the selection ---

    void InsertNewField(QPoint place);
    void InsertNewGrafikField(QPoint place, bool isDazeLabel);
    void DuplicateFields();

    // --- The selected fields ---

    void DeleteSelectedFields();
    void SetFormatToSelectedFields(int format);
    void SetFontToSelectedFields(const std::optional<TZNFont>& font);
    void SetTextToSelectedFields(const QString& text);
    void SetFeldIdToSelectedFields(int feldId, const QString& feldname);
    void SetXAllToSelectedFields(bool fullWidth);
    // In its own size, as far as the label allows. Without a name the file is read again.
    void SetImageToSelectedFields(const QString& dateiname);

    void AlignSelectedFieldsToLeft();
    void AlignSelectedFieldsToRight();
    void AlignSelectedFieldsToBottom();
    void AdjustSelectedFieldsWidth();

    // --- Fields beyond the label ---

    bool HasOutsideFields() const; // some reach over its right or lower edge
    int RecallFields();            // those that can't be seen at all; returns how many

private:
    TZNLabelField& Add(TZNLabelField field);
    void BringToFront(TZNLabelField& field);
    void Deselect(TZNLabelField& field);
    int RightEdgeOf(const TZNLabelField& field) const;
    void SetHeightfromFont(TZNLabelField& field) const;
    void MoveFieldInside(TZNLabelField& field) const;

    TZNFont DefaultFont = CreateArialFont();
    std::list<TZNLabelField> fields_; // as they were made
    TFields backToFront_;
    TFields selected_; // as they were selected
    TZNLabelField* master_ = nullptr;
};
