// Writes a text file with CR LF at the ends of its lines. The text is gathered in memory and Save
// replaces the file in one step: until then, and when that fails, the old file is as it was.
#pragma once

#include <QString>

enum TTextEncoding {
    teAnsi,       // the 8-bit code page
    teAnsiMarkup, // the same for XML and HTML, which can write any other letter as "&#345;"
    teUtf8,       // with its mark in front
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

    // Raises EFileError, which tells a file that can't be made from a disk that doesn't take it.
    void Save() const;
};
