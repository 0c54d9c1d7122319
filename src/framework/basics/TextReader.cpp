#include "framework/basics/TextReader.h"

#include "base/Text.h"
#include "platform/Files.h"

#include <QStringDecoder>

namespace {

QString Decode(const QByteArray& bytes) {
    if (const auto marked = QStringConverter::encodingForData(bytes)) {
        return QStringDecoder(*marked)(bytes);
    }
    QStringDecoder utf8(QStringConverter::Utf8);
    QString text = utf8(bytes);
    if (!utf8.hasError()) return text;
    return QString::fromStdU16String(AnsiToUnicode({bytes.data(), size_t(bytes.size())}));
}

bool ShowsUtf8(const QByteArray& line) {
    const bool wide = std::any_of(line.begin(), line.end(), [](char c) { return c & 0x80; });
    return wide && QUtf8StringView(line).isValidUtf8();
}

} // namespace

TTextReader::TTextReader(const QString& fileName) : text_(Decode(ReadWholeFile(fileName))) {}

QString TTextReader::ReadLine() {
    qsizetype end = position_;
    while (end < text_.size() && text_[end] != '\n' && text_[end] != '\r') ++end;
    const QString line = text_.mid(position_, end - position_);
    position_ = end + 1;
    if (end + 1 < text_.size() && text_[end] == '\r' && text_[end + 1] == '\n') ++position_;
    return line;
}

bool IsUTF8TextFile(const QString& fileName) {
    constexpr int Enough = 20;
    QByteArray content;
    try {
        content = ReadWholeFile(fileName);
    } catch (const EFileError&) {
        return false;
    }
    const QList<QByteArray> lines = content.split('\n');
    const auto end = lines.begin() + std::min<qsizetype>(lines.size(), Enough);
    const auto count = std::count_if(lines.begin(), end, ShowsUtf8);
    return count >= (lines.size() >= Enough ? 3 : 2);
}
