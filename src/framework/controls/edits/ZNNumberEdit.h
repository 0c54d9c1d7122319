#pragma once

#include "framework/controls/edits/ZNCustomEdit.h"

// ParseLocaleNumber accepts no thousands separators.
std::optional<double> ParseLocaleNumber(const QString& text);
bool HasAtMostDecimals(const QString& text, int maxDecimals);
QString FormatLocaleNumber(double value, int decimals, bool grouped = false);
QChar MapDecimalKey(QChar typed); // replaces point and comma by the decimal separator

// Base class of the edits for whole numbers and amounts. Null is QVariant().
class TZNNumberEdit : public TZNCustomEdit {
public:
    using TZNCustomEdit::TZNCustomEdit;

    bool NegativErlaubt = false;

    // Returns the value, also while it is being typed; Null if the text is no number.
    QVariant Value() const;
    void SetValue(const QVariant& value);

    void ClearValue() override { SetValue({}); }
    void ShowValue() override;
    bool IsNull() const override { return Value().isNull(); }

protected:
    bool CheckText() override;
    // Returns Null if the text is no number of this kind.
    virtual QVariant Parse(const QString& text) const = 0;
    virtual QVariant Clamp(const QVariant& value) const = 0;
    virtual QString Format(const QVariant& value) const = 0;
    bool CanTypeSign(QChar sign) const;
    // Selects all of 45,00. Qt would select only 45, and typing 45,50 would then give 4550,00.
    void MouseDoubleClickEvent(QMouseEvent* e) override;

private:
    QVariant value_;
};

class TZNIntegerEdit : public TZNNumberEdit {
public:
    using TZNNumberEdit::TZNNumberEdit;

    // If both limits are equal, there is no limit.
    int MinValue = 0;
    int MaxValue = 0;
    bool CheckBereich(int min, int max) const; // false if there is no value

protected:
    bool CheckKey(QChar c) override;
    QVariant Parse(const QString& text) const override;
    QVariant Clamp(const QVariant& value) const override;
    QString Format(const QVariant& value) const override;
};

class TZNCurrencyEdit : public TZNNumberEdit {
public:
    using TZNNumberEdit::TZNNumberEdit;

    double MinValue = 0; // limits as in TZNIntegerEdit
    double MaxValue = 0;
    bool CheckBereich(double min, double max) const;

    int Decimal = 2;
    bool ShowPlus = false;     // "+" before positive numbers
    bool ShowCurrency = false; // shows the currency while the edit has no focus

protected:
    QChar MapTypedChar(QChar c) const override { return MapDecimalKey(c); }
    bool CheckKey(QChar c) override;
    bool CheckText() override;
    QVariant Parse(const QString& text) const override;
    QVariant Clamp(const QVariant& value) const override;
    QString Format(const QVariant& value) const override;
    QString DisplayText() const override;
};
