// Base class of all controls in which users enter values. It has colours for each state, a caption
// beside the control, and a hint that shows an error.
#pragma once

#include "framework/controls/ZNControlsBase.h"
#include "framework/controls/forms/FehlerHintPanel.h"

class TZNInputControl {
public:
    virtual ~TZNInputControl();

    // --- Errors ---
    void ShowFehler(const QString& text); // the text must be translated already
    void HideFehler();
    virtual bool IsFormatFehler() { return ShowsFormatFehler(); } // the typed text can't be read
    virtual bool IsNull() const { return false; }

    // --- The caption beside the control, at the same height. Not for captions in a Qt layout ---
    void SetEditLabel(QWidget* label);
    QWidget* EditLabel() const { return label_; }
    void AlignEditLabel();

    // --- Colours ---
    // The first three functions only affect read-only controls. setReadOnly(true) calls
    // SetReadOnlyOptions().
    void SetReadOnlyOptions();
    void SetReadOnlyOptionsWhite();
    void SetReadOnlyColor(const QColor& color, int alpha);
    void SetFontColor(const QColor& color);

protected:
    explicit TZNInputControl(QWidget* control);

    virtual bool ReadOnly() const { return false; }
    TZNState State() const;
    void DrawBackground(QPainter& canvas); // fill and frame
    void DrawStateFrame(); // covers the frame that Qt draws around scrolling controls

    TZNFehlerHintPanel& HintPanel();
    bool ShowsFormatFehler() const;
    // The control must call this for each event, before it handles the event itself.
    void HandleControlEvent(QEvent* e);
    // Call ReturnFocusIfReadOnly() when the control gets the focus. Unless it returns true, call
    // BringToFront(), so that no neighbour covers the control or its hint.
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

std::optional<QChar> TypedChar(const QKeyEvent& e);

// These functions accept any control. If it is no TZNInputControl, they do nothing and return
// false. ShowEditFehler translates the text.
bool ShowEditFehler(QWidget* control, const QString& text);
void HideEditFehler(QWidget* control);
bool IsEditFormatFehler(QWidget* control);
bool IsEditLeer(const QWidget* control);
