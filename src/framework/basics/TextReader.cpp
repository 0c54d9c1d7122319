#include "framework/basics/TextReader.h"

#include "base/Text.h"
#include "platform/Files.h"

#include <QStringDecoder>

namespace {

struct TUtf8Count {
    qsizetype Letters = 0; // of more than one byte
    qsizetype BadBytes = 0;
};

TUtf8Count CountUtf8(QByteArrayView bytes) {
    TUtf8Count count;
    for (qsizetype i = 0; i < bytes.size(); ++i) {
        const auto first = static_cast<uchar>(bytes[i]);
        if (first < 0x80) continue;
        const qsizetype length = first >= 0xF0 ? 4 : first >= 0xE0 ? 3 : 2;
        if (i + length <= bytes.size() && bytes.sliced(i, length).isValidUtf8()) {
            ++count.Letters;
            i += length - 1;
        } else {
            ++count.BadBytes;
        }
    }
    return count;
}

QString Decode(const QByteArray& bytes) {
    if (const auto text = DecodeUnicodeFile(bytes)) return *text;
    return QString::fromStdU16String(AnsiToUnicode({bytes.data(), size_t(bytes.size())}));
}

} // namespace

std::optional<QString> DecodeUnicodeFile(const QByteArray& bytes) {
    const auto marked = QStringConverter::encodingForData(bytes);
    if (!marked || marked == QStringConverter::Utf8) {
        const TUtf8Count count = CountUtf8(bytes);
        if (!marked && count.Letters <= count.BadBytes) return {};
        if (count.BadBytes > 0) throw EEncodingError();
    }
    return QString(QStringDecoder(marked.value_or(QStringConverter::Utf8))(bytes));
}

TTextReader::TTextReader(const QString& fileName) : text_(Decode(ReadWholeFile(fileName))) {}

QString TTextReader::ReadLine() {
    qsizetype end = position_;
    while (end < text_.size() && text_[end] != '\n' && text_[end] != '\r') ++end;
    const QString line = text_.mid(position_, end - position_);
    position_ = end + 1;
    if (end + 1 < text_.size() && text_[end] == '\r' && text_[end + 1] == '\n') ++position_;
    return line;
}

QStringList TTextReader::ReadLines() {
    QStringList lines;
    while (!AtEnd()) lines += ReadLine();
    return lines;
}
