// The model of the editor for labels and pages: its texts, lines and pictures, the selection and
// all commands. Sizes are in whole millimetres.
//
// Layouts store the lower edge of a field, so that it stays in place when the font or picture
// changes. A selection has a master field, to which the other fields are aligned.
#pragma once

#include "reports/model/GrafikFeld.h"
#include "reports/model/LabelFeld.h"

#include <QImage>

#include <list>

struct TZNLabelGrafik {
    QString Dateiname;
    bool IsDazeLabel = false;
    QImage Image; // reduced to the resolution of screens; null if the file can't be read
    QSize Size;   // of the file, in pixels
    // The width to store in the layout while a missing picture is shown in a default size.
    std::optional<int> StoredWidth;
};

struct TZNLabelField {
    int MMXPos = 0, MMYPos = 0; // upper left corner
    int MMWidth = 0;            // GanzeBreite for a text that reaches to the right edge
    int MMHeight = 0;

    int FeldId = lfText;
    int Format = 0;
    QString Feldname;
    QString FixedText;
    std::optional<TZNFont> FeldFont; // std::nullopt: the default font

    std::optional<TZNLabelGrafik> Grafik; // set if the field is a picture

    int Bottom() const { return MMYPos + MMHeight; }
    bool IsFullWidth() const { return !Grafik && MMWidth == TLabelFeld::GanzeBreite; }
    QString ShownText() const; // for a missing picture an error message
};

// What dragging the mouse does to the selected fields.
enum TDragStyle { dsNone, dsMove, dsSizeLeft, dsSizeRight };
struct TFieldDrag {
    TDragStyle Style = dsNone;
    QPoint Offset; // pixels
};

// Returns the font at ten times its size, so that rounding to whole pixels hardly distorts texts.
QFont GetEnlargedFont(const TZNFont& font);
constexpr double EnlargedPixPerMM = 10 * 72 / 25.4;

class TLabelFields {
public:
    using TFields = std::vector<TZNLabelField*>;

    QSize MMSize{80, 40};
    QString DefaultDazeLabelDateiname;

    // --- Loading and storing a layout. Fields keep the order in which they were created ---

    void Load(const TLabelFeldListe& felder, const TGrafikFeldListe& grafiken);
    TLabelFeldListe FeldListe() const;
    TGrafikFeldListe GrafikListe() const;

    const TZNFont& GetDefaultFont() const { return DefaultFont; }
    void SetDefaultFont(const TZNFont& font);
    const TZNFont& FontOf(const TZNLabelField& field) const;

    // --- Positions in pixels at the current zoom ---

    const TFields& BackToFront() const { return backToFront_; } // pictures are behind texts
    QRect Bounds(const TZNLabelField& field, const TFieldDrag& drag = {}) const;
    TZNLabelField* FieldAt(QPoint place) const;
    TDragStyle DragStyleAt(const TZNLabelField& field, QPoint place) const;
    // Moves or resizes the selected fields to whole millimetres.
    void ApplyDrag(const TFieldDrag& drag);

    // --- Selection ---

    const TFields& SelectedFields() const { return selected_; }
    TZNLabelField* Master() const { return master_; }
    bool IsSelected(const TZNLabelField& field) const;
    void ClearSelectedFields();
    // Selects a field like a click, or with `toggle` like a click with Ctrl or Shift.
    void SelectField(TZNLabelField& field, bool toggle = false);
    void SelectFieldsWithin(const QRect& band);
    // Call it before the menu of `active` opens. Deselects fields that this menu can't change, such
    // as pictures if `active` is a text.
    void CheckSelectedFieldsMenu(TZNLabelField& active);

    // --- New fields, selected and placed at the next whole millimetre ---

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
    // Shows the picture in its own size, or smaller if the label is too small. An empty name reads
    // the present file again.
    void SetOrReloadSelectedImages(const QString& dateiname);

    void AlignSelectedFieldsToLeft();
    void AlignSelectedFieldsToRight();
    void AlignSelectedFieldsToBottom();
    void AdjustSelectedFieldsWidth();

    // --- Fields outside the label ---

    bool HasOutsideFields() const; // beyond the right or lower edge
    int RecallFields();            // moves fields outside the label back; returns their number

private:
    TZNLabelField& Add(TZNLabelField field);
    void BringToFront(TZNLabelField& field);
    void Deselect(TZNLabelField& field);
    int RightEdgeOf(const TZNLabelField& field) const;
    void SetHeightfromFont(TZNLabelField& field) const;
    void MoveFieldInside(TZNLabelField& field) const;

    TZNFont DefaultFont = CreateArialFont();
    std::list<TZNLabelField> fields_; // in the order of creation
    TFields backToFront_;
    TFields selected_; // in the order of selection
    TZNLabelField* master_ = nullptr;
};
