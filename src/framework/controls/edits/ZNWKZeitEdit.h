// An edit for competition times.
#pragma once

#include "framework/basics/WKZeit.h"
#include "framework/controls/edits/ZNCustomEdit.h"

class TZNWKZeitEdit : public TZNCustomEdit {
public:
    using TZNCustomEdit::TZNCustomEdit;

    // Hundredths of a second from the zero time; Zeit::Keine when the edit is empty. A typed time
    // counts at once, one that can't be read not at all.
    int Wert() const;
    void SetWert(int wert);

    TWKZeitFormat WKZeitFormat() const { return format_; }
    void SetWKZeitFormat(TWKZeitFormat format);
    int WKNullzeit() const { return nullzeit_; }
    void SetWKNullzeit(int nullzeit);
    void ConvertToWKNullzeit(int nullzeit); // what is shown or being typed stays the same moment
    bool WKZeitAbs() const { return absolut_; } // clock times
    void SetWKZeitAbs(bool absolut);

    bool NegativErlaubt = false;
    bool ShowSIErrText = false; // device errors read "Err1" to "ErrE", else as nothing

    void ClearValue() override { SetWert(Zeit::Keine); }
    void ShowValue() override;
    bool IsNull() const override { return text().isEmpty() || Wert() == Zeit::Keine; }

protected:
    bool CheckKey(QChar c) override;
    bool CheckText() override;
    QString TextError() const override;

private:
    TWKZeit ZeitOf(int wert) const;
    std::optional<int> Parse(const QString& text) const;

    int wert_ = Zeit::Keine;
    TWKZeitFormat format_ = SSMMSS;
    int nullzeit_ = Zeit::Keine;
    bool absolut_ = false;
};
