#include "reports/model/GrafikFeld.h"

#include "platform/files/Files.h"

#include <QRegularExpression>

QString TGrafikFeld::WritetoIniString() const {
    return QString("%1,%2,%3,%4,%5,")
        .arg(ToSystemPath(Dateiname))
        .arg(XPos)
        .arg(YPos)
        .arg(Breite)
        .arg(IsDazeLabel ? 1 : 0);
}

bool TGrafikFeld::ReadFromIniString(const QString& text) {
    // File names have commas too, so the numbers are looked for at the end.
    static const QRegularExpression parts(
        R"(^(.*?)[,;]\s*([+-]?\d+)\s*[,;]\s*([+-]?\d+)\s*[,;]\s*([+-]?\d+)\s*(?:[,;]([^,;]*))?[,;]?$)");
    const auto match = parts.match(text);
    if (!match.hasMatch()) return false;
    Dateiname = NormalizePath(match.captured(1));
    constexpr int Most = 10'000; // far beyond any paper
    const auto number = [&](int part) {
        return std::clamp(match.captured(part).toInt(), -Most, Most);
    };
    XPos = number(2);
    YPos = number(3);
    Breite = number(4);
    IsDazeLabel = match.captured(5).trimmed() == "1";
    return true;
}
