#include "framework/basics/TextReader.h"

TTextReader::TTextReader(const QString& fileName) : file_(fileName) {
    AdvanceTo(0);
}

void TTextReader::AdvanceTo(qsizetype positionInBlock) {
    position_ = positionInBlock;
    while (AtEnd() && !file_.AtEnd()) {
        text_ = file_.Read();
        position_ = 0;
    }
}

QString TTextReader::ReadLine() {
    QString line;
    while (!AtEnd()) {
        const QStringView rest = QStringView(text_).sliced(position_);
        const auto end = std::ranges::find_if(rest, [](QChar c) { return c == '\n' || c == '\r'; });
        const QChar lineEnd = end == rest.end() ? QChar() : *end;
        line += rest.first(end - rest.begin());
        AdvanceTo(position_ + (end - rest.begin()) + 1);
        if (lineEnd == '\r' && !AtEnd() && text_[position_] == '\n') AdvanceTo(position_ + 1);
        if (!lineEnd.isNull()) break;
    }
    return line;
}

QStringList TTextReader::ReadLines() {
    QStringList lines;
    while (!AtEnd()) lines += ReadLine();
    return lines;
}
