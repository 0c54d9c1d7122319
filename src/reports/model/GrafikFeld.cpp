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
    // File names can contain commas too, so the expression finds the numbers from the end.
    static const QRegularExpression parts(
        R"(^(.*?)[,;]\s*([+-]?\d+)\s*[,;]\s*([+-]?\d+)\s*[,;]\s*([+-]?\d+)\s*(?:[,;]([^,;]*))?[,;]?$)");
    const auto match = parts.match(text);
    if (!match.hasMatch()) return false;
    Dateiname = ToForwardSlashes(match.captured(1));
    constexpr int maximum = 10'000; // mm, far larger than any paper
    const auto number = [&](int part) {
        return std::clamp(match.captured(part).toInt(), -maximum, maximum);
    };
    XPos = number(2);
    YPos = number(3);
    Breite = number(4);
    IsDazeLabel = match.captured(5).trimmed() == "1";
    return true;
}
