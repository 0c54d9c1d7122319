// Reads a column or label field from its text in a layout file: first quoted texts, then numbers
// separated by commas or semicolons, then the description of a font, which contains commas itself.
#pragma once

#include <QString>

#include <vector>

class TStoredParts {
public:
    explicit TStoredParts(const QString& text) : rest_(text) {}

    // Reads a quoted text and the comma after it. Two quotation marks in it stand for one. Without
    // a complete quoted text, reads nothing and returns an empty string.
    QString ReadQuoted();
    // Reads up to the next separator. If the text has ended, `value` stays unchanged. If the part
    // isn't a number, OK() returns false from then on.
    void ReadNumber(int& value);
    const QString& Rest() const { return rest_; }

    bool OK() const { return ok_; }

private:
    QString rest_;
    bool ok_ = true;
};

QString QuoteText(QString text);

// Returns the field ids of a text such as "23,119,". Stops at an invalid part.
std::vector<int> ParseSerienFeldIds(const QString& serienSpalten);
