#include "data/rules/names/NameKey.h"

#include "tables/dataset/AnsiText.h"

static const std::pair<QString, QString> Umlauts[]{
    {"ä", "ae"}, {"ö", "oe"}, {"ü", "ue"}, {"ß", "ss"}};

QString NameKey(const QString& name) {
    QString key = FromAnsi(ToAnsi(name.simplified())).toCaseFolded().simplified();
    for (const auto& [umlaut, letters] : Umlauts) key.replace(umlaut, letters);
    return key;
}

bool IsSpellingVariant(const QString& name, const QString& other) {
    return NameKey(name) == NameKey(other) && name.compare(other, Qt::CaseInsensitive) != 0;
}

QStringList SpellingsOf(const QString& name) {
    constexpr int Most = 16; // spellings; enough for names with four umlauts
    QStringList spellings{NameKey(name)};
    for (int i = 0; i < spellings.size() && spellings.size() < Most; ++i) {
        for (const auto& [umlaut, letters] : Umlauts) {
            for (qsizetype at = spellings[i].indexOf(letters); at >= 0;
                 at = spellings[i].indexOf(letters, at + 1)) {
                const QString other = QString(spellings[i]).replace(at, letters.size(), umlaut);
                if (!spellings.contains(other)) spellings += other;
            }
        }
    }
    spellings.removeOne(name.toLower());
    return QStringList(name) + spellings;
}
