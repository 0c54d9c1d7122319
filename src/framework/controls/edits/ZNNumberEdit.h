// Edits for whole numbers and for amounts.
#pragma once

#include "framework/controls/edits/ZNCustomEdit.h"

// As people of this system write numbers.
std::optional<double> ParseLocaleNumber(const QString& text); // without thousands separators
bool HasAtMostDecimals(const QString& text, int most);        // no more behind the separator
QString FormatLocaleNumber(double value, int decimals, bool grouped = false);
QChar MapDecimalKey(QChar typed); // point and comma both type the decimal separator

// What both share. Values are Null, which is QVariant(), or a number; VarToInt and VarToFloat of
// AllgemeinText.h read them.
class TZNNumberEdit : public TZNCustomEdit {
public:
    using TZNCustomEdit::TZNCustomEdit;

    bool NegativErlaubt = false;

    // Also while it is being typed; Null as long as the text is no number.
    QVariant Value() const;
    void SetValue(const QVariant& value);

    void ClearValue() override { SetValue({}); }
    void ShowValue() override;
    bool IsNull() const override { return Value().isNull(); }

protected:
    bool CheckText() override;
    // Null for what is no number of this kind.
    virtual QVariant Parse(const QString& text) const = 0;
    virtual QVariant Clamp(const QVariant& value) const = 0;
    virtual QString Format(const QVariant& value) const = 0;
    // A sign stands only once, and in front.
    bool CanTypeSign(QChar sign) const;
    // Marks all: 45,50 typed in place of the part before the decimals would become 4550,00.
    void MouseDoubleClickEvent(QMouseEvent* e) override;

private:
    QVariant value_;
};

class TZNIntegerEdit : public TZNNumberEdit {
public:
    using TZNNumberEdit::TZNNumberEdit;

    // The nearer one replaces what lies outside. No limits when both are equal.
    int MinValue = 0;
    int MaxValue = 0;
    bool CheckBereich(int min, int max) const; // false without a value

protected:
    bool CheckKey(QChar c) override;
    QVariant Parse(const QString& text) const override;
    QVariant Clamp(const QVariant& value) const override;
    QString Format(const QVariant& value) const override;
};

class TZNCurrencyEdit : public TZNNumberEdit {
public:
    using TZNNumberEdit::TZNNumberEdit;

    double MinValue = 0; // as of the integer edit
    double MaxValue = 0;
    bool CheckBereich(double min, double max) const;

    int Decimal = 2;           // digits behind the separator
    bool ShowPlus = false;     // "+" before what is above 0
    bool ShowCurrency = false; // with the currency while nobody types

protected:
    QChar MapTypedChar(QChar c) const override { return MapDecimalKey(c); }
    bool CheckKey(QChar c) override;
    bool CheckText() override;
    QVariant Parse(const QString& text) const override;
    QVariant Clamp(const QVariant& value) const override;
    QString Format(const QVariant& value) const override;
    QString DisplayText() const override;
};
