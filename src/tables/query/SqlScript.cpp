#include "tables/query/SqlScript.h"

namespace {

const std::pair<const char*, TFieldType> TypeNames[] = {
    {"SMALLINT", ftSmallint},  {"WORD", ftWord},           {"INTEGER", ftInteger},
    {"INT", ftInteger},        {"LARGEINT", ftLargeint},   {"AUTOINC", ftAutoInc},
    {"DECIMAL", ftBCD},        {"NUMERIC", ftBCD},         {"FLOAT", ftFloat},
    {"MONEY", ftCurrency},     {"CHARACTER", ftFixedChar}, {"CHAR", ftFixedChar},
    {"VARCHAR", ftString},     {"WIDECHAR", ftWideString}, {"GUID", ftGuid},
    {"BYTES", ftBytes},        {"BINARY", ftBytes},        {"VARBYTES", ftVarBytes},
    {"VARBINARY", ftVarBytes}, {"DATE", ftDate},           {"TIME", ftTime},
    {"TIMESTAMP", ftDateTime}, {"BOOLEAN", ftBoolean},     {"BOOL", ftBoolean},
    {"BIT", ftBoolean},        {"LONGVARBINARY", ftBlob},  {"BLOB", ftBlob},
    {"LONGVARCHAR", ftMemo},   {"MEMO", ftMemo},           {"GRAPHIC", ftGraphic},
};

TFieldType TypeByName(const QString& name) {
    for (const auto& [word, type] : TypeNames) {
        if (name.compare(QLatin1String(word), Qt::CaseInsensitive) == 0) return type;
    }
    return ftUnknown;
}

// An unclosed quote, bracket or comment extends to the end, so that the engine reports it.
class TScanner {
public:
    TScanner(const QString& sql, TSqlPosition start) : sql_(sql), at_(start) {}

    TSqlStatement Scan() {
        TSqlStatement statement;
        statement.Start = at_;
        const QString lead = ScanGap();
        QString& text = statement.Text;
        while (!AtEnd() && !Sees(u";")) {
            if (Sees(u":") || Sees(u"?")) {
                statement.Params.push_back(ScanParam());
                text += '?';
            } else {
                text += ScanPiece();
            }
        }
        if (!AtEnd()) Take();
        if (!text.isEmpty()) text = lead + text + ScanGap();
        statement.Next = at_;
        statement.IsLast = AtEnd();
        return statement;
    }

private:
    bool AtEnd() const { return at_.Index >= sql_.size(); }
    bool Sees(QStringView text) const { return QStringView(sql_).mid(at_.Index).startsWith(text); }
    bool SeesComment() const { return Sees(u"--") || Sees(u"/*"); }

    QChar Take() {
        const QChar c = sql_[at_.Index++];
        ++at_.Column;
        if (c == '\n' || (c == '\r' && !Sees(u"\n"))) at_ = {at_.Index, at_.Line + 1, 1};
        return c;
    }

    // Reads a text with its opening and closing mark, which have the same length.
    QString ScanEnclosed(QStringView closing) {
        QString text;
        for (qsizetype i = 0; i < closing.size(); ++i) text += Take();
        while (!AtEnd() && !Sees(closing)) text += Take();
        for (qsizetype i = 0; i < closing.size() && !AtEnd(); ++i) text += Take();
        return text;
    }

    // Scans 'it''s' as two pieces: 'it' and 's'.
    QString ScanPiece() {
        if (Sees(u"'")) return ScanEnclosed(u"'");
        if (Sees(u"\"")) return ScanEnclosed(u"\"");
        if (Sees(u"[")) return ScanEnclosed(u"]");
        if (Sees(u"/*")) return ScanEnclosed(u"*/");
        if (!Sees(u"--")) return Take();
        QString comment;
        while (!AtEnd() && !Sees(u"\r") && !Sees(u"\n")) comment += Take();
        return comment;
    }

    // Reads blanks and comments between statements. Replaces superfluous ";" by blanks.
    QString ScanGap() {
        QString gap;
        while (!AtEnd() && (sql_[at_.Index].isSpace() || SeesComment() || Sees(u";"))) {
            const QString piece = ScanPiece();
            gap += piece == ";" ? " " : piece;
        }
        return gap;
    }

    QString ScanWord() {
        const auto isPart = [](QChar c) {
            return c.isLetterOrNumber() || c.unicode() >= 128 || QStringView(u"_!$@").contains(c);
        };
        QString word;
        while (!AtEnd() && isPart(sql_[at_.Index])) word += Take();
        return word;
    }

    QString ScanName() {
        if (Sees(u"[")) return ScanEnclosed(u"]").mid(1).remove(']');
        if (!Sees(u"\"")) return ScanWord();
        QString name;
        while (Sees(u"\"")) name += ScanEnclosed(u"\"").mid(1);
        return name.endsWith('"') ? name.chopped(1) : name;
    }

    TSqlStatement::TParam ScanParam() {
        if (Take() == '?') return {};
        TSqlStatement::TParam param = {ScanName()};
        if (Sees(u"::")) {
            Take();
            Take();
            param.DataType = TypeByName(ScanWord());
        }
        return param;
    }

    const QString& sql_;
    TSqlPosition at_;
};

} // namespace

TSqlStatement ScanStatement(const QString& sql, TSqlPosition start) {
    return TScanner(sql, start).Scan();
}
