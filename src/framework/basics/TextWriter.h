// Writes a text file with CR LF as line ends. Save() replaces the old file only if it succeeds.
#pragma once

#include <QString>

enum TTextEncoding {
    teAnsi,       // the 8-bit code page
    teAnsiMarkup, // the code page for XML and HTML, with other letters as "&#345;"
    teUtf8,       // with a byte order mark
};

inline TTextEncoding MarkupEncoding(bool utf8) {
    return utf8 ? teUtf8 : teAnsiMarkup;
}

class TTextWriter {
public:
    TTextWriter(const QString& fileName, TTextEncoding encoding)
        : FileName(fileName), Encoding(encoding) {}

    QString FileName;
    TTextEncoding Encoding;
    QString Text;

    void Write(const QString& text) { Text += text; }
    void WriteLine(const QString& text = {});

    void Save() const; // throws EFileError
};
