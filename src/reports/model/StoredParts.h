// The parts of a column or label field as layout files store them: quoted texts, then numbers
// separated by commas or semicolons, then the text of a font, which has commas itself.
#pragma once

#include <QString>

#include <vector>

class TStoredParts {
public:
    explicit TStoredParts(const QString& text) : rest_(text) {}

    // Up to the quote and comma that end it; inside, a doubled quote is one. Empty, and nothing is
    // taken, when there is no such text.
    QString ReadQuoted();
    // Up to the next separator. A part that is missing leaves the number as it is; one that is no
    // number is an error.
    void ReadNumber(int& value);
    const QString& Rest() const { return rest_; }

    bool OK() const { return ok_; }

private:
    QString rest_;
    bool ok_ = true;
};

QString QuoteText(QString text);

// The field ids of "23,119,", up to the first that is no number or has no comma behind it.
std::vector<int> ParseSerienFeldIds(const QString& serienSpalten);
