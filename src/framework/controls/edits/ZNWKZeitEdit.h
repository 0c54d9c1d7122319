#pragma once

#include "framework/basics/WKZeit.h"
#include "framework/controls/edits/ZNCustomEdit.h"

class TZNWKZeitEdit : public TZNCustomEdit {
public:
    using TZNCustomEdit::TZNCustomEdit;

    // The time in 1/100 s since the zero time, or Zeit::Keine if the edit is empty. While the text
    // can't be read, this is the previous time.
    int Wert() const;
    void SetWert(int wert);

    TWKZeitFormat WKZeitFormat() const { return format_; }
    void SetWKZeitFormat(TWKZeitFormat format);
    int WKNullzeit() const { return nullzeit_; }
    void SetWKNullzeit(int nullzeit);
    void ConvertToWKNullzeit(int nullzeit); // keeps the time of day that is shown or being typed
    bool WKZeitAbs() const { return absolut_; } // whether times are shown as time of day
    void SetWKZeitAbs(bool absolut);

    bool NegativErlaubt = false;
    bool ShowSIErrText = false; // shows device errors as "Err1" to "ErrE", otherwise as nothing

    void ClearValue() override { SetWert(Zeit::Keine); }
    void ShowValue() override;
    bool IsNull() const override { return text().isEmpty() || Wert() == Zeit::Keine; }

protected:
    bool CheckKey(QChar c) override;
    bool CheckText() override;
    QString InvalidTextMessage() const override;

private:
    TWKZeit ZeitOf(int wert) const;
    std::optional<int> Parse(const QString& text) const;

    int wert_ = Zeit::Keine;
    TWKZeitFormat format_ = SSMMSS;
    int nullzeit_ = Zeit::Keine;
    bool absolut_ = false;
};
