#include "framework/basics/TextWriter.h"

#include "base/Text.h"
#include "platform/files/Files.h"

#include <QSaveFile>

namespace {

std::u16string_view View(QStringView text) {
    return {text.utf16(), static_cast<std::size_t>(text.size())};
}

// Replaces characters that the code page lacks by numeric references. Leaving out only the accent
// would be unsafe in markup: "≮" would become "<".
QString EscapeNonAnsi(const QString& text) {
    if (FitsAnsi(View(text))) return text;
    QString result;
    for (const char32_t code : text.toUcs4()) {
        const auto letter = QChar::fromUcs4(code);
        if (code < 0x80 || FitsAnsi(View(letter))) {
            result += QStringView(letter);
        } else {
            result += QString("&#%1;").arg(static_cast<uint>(code));
        }
    }
    return result;
}

QByteArray EncodeFileText(const QString& text, TTextEncoding encoding) {
    if (encoding == teUtf8) return "\xEF\xBB\xBF" + text.toUtf8();
    const QString fitting = encoding == teAnsiMarkup ? EscapeNonAnsi(text) : text;
    return QByteArray::fromStdString(UnicodeToAnsi(View(fitting)));
}

} // namespace

void TTextWriter::WriteLine(const QString& text) {
    Text += text;
    Text += u"\r\n";
}

void TTextWriter::Save() const {
    try {
        ReplaceFile(FileName, EncodeFileText(Text, Encoding));
    } catch (const EFileError& error) {
        qWarning() << error.what();
        const bool canBeMade = QSaveFile(PathAsOnDisk(error.FileName)).open(QIODevice::WriteOnly);
        throw EFileError(canBeMade ? "Laufwerk nicht bereit"
                                   : "Datei konnte nicht geoeffnet werden",
                         error.FileName, error.Reason);
    }
}
