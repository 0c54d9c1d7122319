// Cells with competition times, typed and shown as in the time edit. Zeit::Keine and Null show
// nothing, and an emptied cell gets Zeit::Keine.
#pragma once

#include "framework/controls/edits/ZNWKZeitEdit.h"
#include "framework/grid/GridTyping.h"

class TZNDXWKZeitEdit;

class TZNDXWKZeitEditProperties : public TGridEditProperties {
public:
    TWKZeitFormat WKZeitFormat() const { return format_; }
    void SetWKZeitFormat(TWKZeitFormat format) { Set(format_, format); }
    int WKNullzeit() const { return nullzeit_; }
    void SetWKNullzeit(int nullzeit) { Set(nullzeit_, nullzeit); }
    bool WKZeitAbs() const { return absolut_; } // shows clock times
    void SetWKZeitAbs(bool absolut) { Set(absolut_, absolut); }

    bool NegativErlaubt = false;
    // If true, device errors are shown as "Err1" to "ErrE", otherwise as an empty cell.
    bool ShowSIErrText = false;

    QString DisplayText(const QVariant& value) const override;
    Qt::Alignment Alignment() const override { return Qt::AlignRight; }
    IGridEditor* CreateEditor(QWidget* parent) override;

private:
    // Changes the property, also in an open editor, which then shows its time in the new format.
    template <class T>
    void Set(T& property, const T& value) {
        Change(property, value);
        UpdateEditor();
    }
    void UpdateEditor();

    TWKZeitFormat format_ = SSMMSS;
    int nullzeit_ = Zeit::Keine;
    bool absolut_ = false;
    QPointer<TZNDXWKZeitEdit> editor_;
};

class TZNDXWKZeitEdit : public TGridEdit<TZNWKZeitEdit> {
public:
    explicit TZNDXWKZeitEdit(QWidget* parent);

    // Doesn't change the value in the editor.
    void ApplyProperties(const TZNDXWKZeitEditProperties& properties);

    QVariant EditValue() const override { return Wert(); }

protected:
    void ShowEditValue(const QVariant& value) override;
};
