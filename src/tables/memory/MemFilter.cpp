#include "tables/memory/MemFilter.h"

#include "base/Errors.h"
#include "tables/dataset/KeyPart.h"

#include <QRegularExpression>

namespace {

// Splits the text into words, numbers, quoted texts and operators.
class TFilterWords {
public:
    explicit TFilterWords(const QString& text) : text_(text) { Next(); }

    const QString& Word() const { return word_; }
    bool IsEnd() const { return word_.isEmpty(); }
    bool Is(const char* word) const { return word_.compare(word, Qt::CaseInsensitive) == 0; }

    QString Take() {
        QString word = word_;
        Next();
        return word;
    }
    bool SkipIf(const char* word) {
        if (!Is(word)) return false;
        Next();
        return true;
    }

    [[noreturn]] void Raise() const {
        throw EDatabaseError(
            QString("Der Filter '%1' ist bei '%2' nicht lesbar").arg(text_, word_).toStdString());
    }

private:
    void Next() {
        static const QRegularExpression pattern(
            R"(\s*('(?:[^']|'')*'|"[^"]+"|[\w.]+|-[\d.]+|<>|<=|>=|\S|$))",
            QRegularExpression::UseUnicodePropertiesOption);
        const auto match = pattern.match(text_, end_);
        word_ = match.captured(1);
        end_ = match.capturedEnd();
    }

    QString text_;
    QString word_;
    qsizetype end_ = 0;
};

class TFilterReader {
public:
    TFilterReader(const QString& text, TFilterOptions options, const std::vector<TFieldDef>& fields,
                  int localeID)
        : words_(text), options_(options), fields_(fields), localeID_(localeID) {}

    TRowCondition Read() {
        TRowCondition condition = ReadOr();
        if (!words_.IsEnd()) words_.Raise();
        return condition;
    }

private:
    TRowCondition ReadOr() {
        TRowCondition left = ReadAnd();
        while (words_.SkipIf("or")) {
            left = [left, right = ReadAnd()](const QVariantList& row) {
                return left(row) || right(row);
            };
        }
        return left;
    }

    TRowCondition ReadAnd() {
        TRowCondition left = ReadNot();
        while (words_.SkipIf("and")) {
            left = [left, right = ReadNot()](const QVariantList& row) {
                return left(row) && right(row);
            };
        }
        return left;
    }

    TRowCondition ReadNot() {
        if (words_.SkipIf("not")) {
            return [inner = ReadNot()](const QVariantList& row) { return !inner(row); };
        }
        if (!words_.SkipIf("(")) return ReadComparison();
        TRowCondition inner = ReadOr();
        if (!words_.SkipIf(")")) words_.Raise();
        return inner;
    }

    TRowCondition ReadComparison() {
        const int field = ReadField();
        const QString comparison = words_.Take();
        const std::function<bool(int)> holds = Meaning(comparison);
        if (!holds) words_.Raise();

        TFieldType type = fields_[static_cast<std::size_t>(field)].DataType;
        // Doesn't round numbers, so that an integer field never equals 1.5.
        if (IsNumberField(type)) type = ftFloat;
        QVariant value = ReadValue(type);
        TTextOrder order{localeID_};
        if (IsTextField(type) && (comparison == "=" || comparison == "<>")) {
            order.CaseInsensitive = options_.testFlag(foCaseInsensitive);
            order.Length = ParsePartialLength(value);
        }
        const bool isEqual = comparison.contains('=');
        return [=, part = TKeyPart::Of(type, value)](const QVariantList& row) {
            const QVariant& stored = row[field];
            const TKeyPart left = TKeyPart::Of(
                type, type == ftFloat && stored.isValid() ? stored.toDouble() : stored);
            if (left.HasValue && part.HasValue) return holds(Compare(left, part, order));
            const bool areBothNull = left.HasValue == part.HasValue;
            return comparison == "<>" ? !areBothNull : isEqual && areBothNull;
        };
    }

    static std::function<bool(int)> Meaning(const QString& compare) {
        if (compare == "=") return [](int order) { return order == 0; };
        if (compare == "<>") return [](int order) { return order != 0; };
        if (compare == "<") return [](int order) { return order < 0; };
        if (compare == "<=") return [](int order) { return order <= 0; };
        if (compare == ">") return [](int order) { return order > 0; };
        if (compare == ">=") return [](int order) { return order >= 0; };
        return {};
    }

    int ReadField() {
        QString name = words_.Word();
        if (name.startsWith('"')) name = name.mid(1, name.size() - 2);
        for (std::size_t i = 0; i < fields_.size(); ++i) {
            if (fields_[i].Name.compare(name, Qt::CaseInsensitive) != 0) continue;
            words_.Take();
            return static_cast<int>(i);
        }
        words_.Raise();
    }

    QVariant ReadValue(TFieldType type) {
        if (words_.SkipIf("null")) return {};
        QString text = words_.Word();
        const bool isQuoted = text.startsWith('\'');
        if (isQuoted) text = text.mid(1, text.size() - 2).replace("''", "'");
        if (IsTextField(type) && !isQuoted) words_.Raise();
        try {
            const QVariant value = ToFieldValue({{}, type}, text);
            words_.Take();
            return value;
        } catch (const EConvertError&) {
            words_.Raise();
        }
    }

    // 'Mei*' matches texts that begin with "Mei". Returns the length to compare; 0: the whole text.
    int ParsePartialLength(QVariant& value) const {
        QString text = value.toString();
        if (options_.testFlag(foNoPartialCompare) || !text.endsWith('*')) return 0;
        text.chop(1);
        value = text;
        return static_cast<int>(text.size());
    }

    TFilterWords words_;
    TFilterOptions options_;
    const std::vector<TFieldDef>& fields_;
    int localeID_;
};

} // namespace

TRowCondition ParseMemFilter(const QString& text, TFilterOptions options,
                             const std::vector<TFieldDef>& fields, int localeID) {
    if (text.trimmed().isEmpty()) return {};
    return TFilterReader(text, options, fields, localeID).Read();
}
