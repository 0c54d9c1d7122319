#include "framework/grid/ZNDXWKZeitEdit.h"

QString TZNDXWKZeitEditProperties::DisplayText(const QVariant& value) const {
    bool isNumber = false;
    const int wert = value.toInt(&isNumber);
    if (!isNumber) return {};
    TWKZeit zeit;
    zeit.Init(wert, format_, nullzeit_ == Zeit::Keine ? 0 : nullzeit_, absolut_);
    zeit.ShowSIErrText = ShowSIErrText;
    return zeit.RptText();
}

IGridEditor* TZNDXWKZeitEditProperties::CreateEditor(QWidget* parent) {
    editor_ = new TZNDXWKZeitEdit(parent);
    UpdateEditor();
    return editor_;
}

void TZNDXWKZeitEditProperties::UpdateEditor() {
    if (editor_) editor_->ApplyProperties(*this);
}

TZNDXWKZeitEdit::TZNDXWKZeitEdit(QWidget* parent) : TGridEdit(parent) {
    setAlignment(Qt::AlignRight);
}

void TZNDXWKZeitEdit::ApplyProperties(const TZNDXWKZeitEditProperties& properties) {
    RunProgramChange([&] {
        const int wert = Wert();
        NegativErlaubt = properties.NegativErlaubt;
        ShowSIErrText = properties.ShowSIErrText;
        SetWKZeitFormat(properties.WKZeitFormat());
        SetWKNullzeit(properties.WKNullzeit());
        SetWKZeitAbs(properties.WKZeitAbs());
        SetWert(wert);
    });
}

void TZNDXWKZeitEdit::ShowEditValue(const QVariant& value) {
    bool isNumber = false;
    const int wert = value.toInt(&isNumber);
    SetWert(isNumber ? wert : Zeit::Keine);
}
