// Cells with whole numbers: typed and shown as in the integer edit.
#pragma once

#include "framework/controls/edits/ZNNumberEdit.h"
#include "framework/grid/GridTyping.h"

class TZNIntegerEditProperties : public TGridEditProperties {
public:
    bool Nullable() const { return nullable_; } // true: an empty cell is Null, otherwise 0
    void SetNullable(bool nullable) { Change(nullable_, nullable); }
    QString NullString() const { return nullString_; } // shown for Null while the cell isn't edited
    void SetNullString(const QString& text) { Change(nullString_, text); }

    bool NegativErlaubt = false;
    std::optional<int> MinValue, MaxValue; // a typed number outside becomes the nearer limit
    int MaxLength = 0;                     // digits that can be typed; 0: any number

    QString DisplayText(const QVariant& value) const override;
    Qt::Alignment Alignment() const override { return Qt::AlignRight; }
    IGridEditor* CreateEditor(QWidget* parent) override;

private:
    bool nullable_ = true;
    QString nullString_;
};

class TZNDXIntegerEdit : public TGridEdit<TZNIntegerEdit> {
public:
    TZNDXIntegerEdit(QWidget* parent, const TZNIntegerEditProperties& properties);

    QVariant EditValue() const override;
    bool AcceptInput() override;

protected:
    void ShowEditValue(const QVariant& value) override;
    bool CheckKey(QChar c) override;

private:
    bool nullable_;
    QString nullString_;
};
