// Cells with competition times: typed and shown as in the time edit. The values are hundredths of a
// second; Zeit::Keine and Null show nothing, and an emptied cell gets Zeit::Keine.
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
    bool WKZeitAbs() const { return absolut_; } // clock times
    void SetWKZeitAbs(bool absolut) { Set(absolut_, absolut); }

    bool NegativErlaubt = false;
    bool ShowSIErrText = false; // device errors read "Err1" to "ErrE", else as nothing

    QString DisplayText(const QVariant& value) const override;
    Qt::Alignment Alignment() const override { return Qt::AlignRight; }
    IGridEditor* CreateEditor(QWidget* parent) override;

private:
    // An open editor follows, so that what it shows is read as it is written.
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

    // The value stays, also one that was typed but not yet taken over.
    void ApplyProperties(const TZNDXWKZeitEditProperties& properties);

    QVariant EditValue() const override { return Wert(); }

protected:
    void ShowEditValue(const QVariant& value) override;
};
