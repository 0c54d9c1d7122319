#include "framework/basics/TextBlocks.h"

#include "base/Text.h"
#include "platform/files/Files.h"

namespace {

constexpr qint64 BlockSize = 64 * 1024;
constexpr qint64 HeadSize = 200;

[[noreturn]] void FailToRead(const QFile& file) {
    throw EFileError("Datei konnte nicht geoeffnet werden", file.fileName(), file.errorString());
}

} // namespace

TTextBlocks::TTextBlocks(const QString& fileName) : file_(PathAsOnDisk(fileName)) {
    if (!file_.open(QIODevice::ReadOnly)) FailToRead(file_);
    FirstBytes = file_.peek(HeadSize);
    const auto marked = QStringConverter::encodingForData(FirstBytes);
    if ((marked && marked != QStringConverter::Utf8) || DetectUtf8OrThrow(marked.has_value())) {
        unicode_ = QStringDecoder(marked.value_or(QStringConverter::Utf8));
    }
    Rewind();
}

void TTextBlocks::Rewind() {
    if (!file_.seek(0)) FailToRead(file_);
    atEnd_ = file_.atEnd();
    restBytes_.clear();
    restText_.clear();
    unicode_.resetState();
}

bool TTextBlocks::DetectUtf8OrThrow(bool hasUtf8Mark) {
    qint64 letters = 0, badBytes = 0; // letters: valid characters of several bytes
    while (!atEnd_) {
        const QByteArray block = ReadWholeChars();
        const QByteArrayView bytes(block);
        for (qsizetype i = 0; i < bytes.size(); ++i) {
            const auto first = static_cast<uchar>(bytes[i]);
            if (first < 0x80) continue;
            const qsizetype length = first >= 0xF0 ? 4 : first >= 0xE0 ? 3 : 2;
            if (i + length <= bytes.size() && bytes.sliced(i, length).isValidUtf8()) {
                ++letters;
                i += length - 1;
            } else {
                ++badBytes;
            }
        }
    }
    if (!hasUtf8Mark && letters <= badBytes) return false;
    if (badBytes > 0) throw EEncodingError();
    return true;
}

// Ends blocks only behind bytes below "@" (0x40), which are never part of a multi-byte character.
QByteArray TTextBlocks::ReadWholeChars() {
    const QByteArray block = file_.read(BlockSize);
    if (file_.error() != QFileDevice::NoError) FailToRead(file_);
    atEnd_ = block.isEmpty() || file_.atEnd();
    qsizetype end = block.size();
    while (!atEnd_ && end > 0 && static_cast<uchar>(block[end - 1]) >= '@') --end;
    if (end == 0 && !atEnd_) {
        restBytes_ += block;
        return {};
    }
    return std::exchange(restBytes_, block.mid(end)) + block.left(end);
}

QString TTextBlocks::Read() {
    const QByteArray bytes = ReadWholeChars();
    if (!unicode_.isValid()) {
        if (Decode8Bit) return Decode8Bit(bytes);
        return QString::fromStdU16String(AnsiToUnicode({bytes.data(), size_t(bytes.size())}));
    }
    QString text = std::exchange(restText_, {}) + QString(unicode_(bytes));
    if (!atEnd_ && !text.isEmpty() && text.back().isHighSurrogate()) {
        restText_ = text.back();
        text.chop(1);
    }
    return text;
}

int TTextBlocks::PercentRead() const {
    return atEnd_ ? 100 : static_cast<int>(file_.pos() * 100 / std::max<qint64>(file_.size(), 1));
}
