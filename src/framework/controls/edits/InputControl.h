// What all controls share in which people enter values: colours by state, a caption beside them and
// the hint that tells an error.
//
// Errors are marked on the fields: a window checks its fields, marks the faulty ones and goes to
// the first. The routines at the end do that for any control.
#pragma once

#include "framework/controls/ZNControlsBase.h"
#include "framework/controls/forms/FehlerHintPanel.h"

class TZNInputControl {
public:
    virtual ~TZNInputControl();

    // --- Errors ---
    void ShowFehler(const QString& text); // as it is to be read
    void HideFehler();
    virtual bool IsFormatFehler() { return IsMarkedUnreadable(); } // what was typed can't be read
    virtual bool IsNull() const { return false; }             // nothing is entered

    // --- The caption beside the control, kept at its height. Not for captions in a Qt layout. ---
    void SetEditLabel(QWidget* label);
    QWidget* EditLabel() const { return label_; }
    void AlignEditLabel();

    // --- Colours ---
    // Those of read-only controls change nothing on others. setReadOnly(true) gives the first.
    void SetReadOnlyOptions();
    void SetReadOnlyOptionsWhite();
    void SetReadOnlyColor(const QColor& color, int alpha);
    void SetFontColor(const QColor& color);

protected:
    explicit TZNInputControl(QWidget* control);

    virtual bool ReadOnly() const { return false; }
    TZNState State() const;
    void DrawBackground(QPainter& canvas); // fill and frame
    void DrawStateFrame();             // over the one that Qt gives to all that scrolls

    TZNFehlerHintPanel& HintPanel();
    bool IsMarkedUnreadable() const;
    // The control passes on all its events, before it deals with them.
    void HandleControlEvent(QEvent* e);
    // When it gets the focus. A read-only control gives it back and has nothing more to do; others
    // come to the front, so that neither they nor their hint lies below a neighbour.
    bool ReturnFocusIfReadOnly();
    void BringToFront();

    TZNEditOptions Options;

private:
    void ReadOnlyChanged();
    void ApplyColors();

    QWidget* control_;
    QPointer<QWidget> label_;
    QPointer<TZNFehlerHintPanel> hint_;
};

// The character that the key would type, if any.
std::optional<QChar> TypedChar(const QKeyEvent& e);

// For any control; others than ours have no hint, are never empty and never wrong.
bool ShowEditFehler(QWidget* control, const QString& text); // translates; false: can't show one
void HideEditFehler(QWidget* control);
bool IsEditFormatFehler(QWidget* control);
bool IsEditLeer(const QWidget* control);
