#include "data/backup/RecordRescue.h"

#include "framework/basics/WKZeit.h"

#include <cmath>

namespace {

using enum kartei::TKarteiErrorCode;

// A damaged record's number counts as wrong if it exceeds all others by more than this. New records
// count on from the highest number, and mustn't run out of numbers.
constexpr qint64 MaxNumberGap = 100'000;

// Returns whether the record's values caused the error, and not a full disk or the like.
bool IsRecordRefused(const EKarteiEngineError& error) {
    static constexpr std::uint16_t codes[]{KARTEI_KEYVIOL, KARTEI_MINVALERR, KARTEI_MAXVALERR,
                                           KARTEI_REQDERR};
    return std::find(std::begin(codes), std::end(codes), error.ErrorCode) != std::end(codes);
}

bool IsEntered(const QVariant& value) {
    return !value.isNull() && (value.typeId() == QMetaType::QDateTime || value.toBool());
}

QString FormatValue(const QVariant& value, bool isZeit) {
    if (isZeit) {
        return TWKZeit().Init(value.toInt(), SSMMSS).RptText();
    }
    if (value.typeId() == QMetaType::QDateTime) {
        return QLocale::system().toString(value.toDateTime(), QLocale::ShortFormat);
    }
    return value.toString();
}

class TRecordRescue {
public:
    TRecordRescue(TKarteiTable& source, TKarteiTable& target,
                  const std::function<void(TDataSet& table)>& initRec)
        : source_(source), target_(target), initRec_(initRec) {
        for (int i = 0; i < source.FieldCount(); ++i) {
            TField* const to = target.FindField(source.Fields(i).FieldName());
            if (to) fields_.emplace_back(&source.Fields(i), to);
        }
        target.IndexDefs().Update();
        for (const TKarteiIndexDef& index : target.IndexDefs()) {
            if (index.Options().testFlag(ixPrimary)) keys_ = source.FieldList(index.Fields);
        }
    }

    void CopyRecord(bool isDamaged) {
        target_.Append();
        initRec_(target_);
        if (defaults_.isEmpty()) {
            for (const auto& [from, to] : fields_) defaults_[from->FieldName()] = to->Value();
        }
        if (isDamaged && !HasPlausibleKey()) return SkipRecord();
        for (const auto& [from, to] : fields_) {
            const QVariant value = isDamaged ? PlausibleValue(*from) : from->Value();
            // A Null in a damaged record may be a lost value. Then the default value stays.
            if (!isDamaged || !value.isNull()) to->SetValue(value);
        }
        try {
            target_.Post();
        } catch (const EKarteiEngineError& error) {
            if (!IsRecordRefused(error)) throw;
            return SkipRecord();
        }
        ++Result.Count;
        if (isDamaged) {
            Result.Doubtful << DescribeRecord(source_, defaults_);
        } else if (!keys_.empty()) {
            highest_ = std::max(highest_, keys_.front()->Value().toLongLong());
        }
    }

    TRescuedRecords Result;

private:
    bool HasPlausibleKey() const {
        return std::all_of(keys_.begin(), keys_.end(), [&](const TField* key) {
            if (key->IsNull()) return false;
            const qint64 number = key->Value().toLongLong();
            return number >= 0 && (highest_ < 0 || number <= highest_ + MaxNumberGap);
        });
    }

    void SkipRecord() {
        target_.Cancel();
        const QString text = DescribeRecord(source_, defaults_);
        if (!text.isEmpty()) Result.LeftOut << text; // otherwise the record counts as unreadable
    }

    TKarteiTable& source_;
    TKarteiTable& target_;
    const std::function<void(TDataSet& table)>& initRec_;
    std::vector<std::pair<TField*, TField*>> fields_; // pairs of fields that both tables have
    QHash<QString, QVariant> defaults_;
    std::vector<TField*> keys_; // the fields of the primary index
    qint64 highest_ = -1;       // highest number of an undamaged record
};

} // namespace

QVariant PlausibleValue(const TField& field) {
    const QVariant value = field.Value();
    switch (value.typeId()) {
    case QMetaType::QString: {
        QString text = value.toString();
        const auto isGone = [](QChar c) { return !c.isPrint(); };
        const auto gone = std::count_if(text.begin(), text.end(), isGone);
        std::replace_if(text.begin(), text.end(), isGone, u'?');
        return 2 * gone < text.size() ? text : QVariant();
    }
    case QMetaType::QDateTime: {
        const int year = value.toDateTime().date().year();
        return year >= 1900 && year < 2200 ? value : QVariant();
    }
    case QMetaType::Double: {
        constexpr double most = 1e9;
        return std::abs(value.toDouble()) < most ? value : QVariant(); // also false for NaN
    }
    default:
        return value;
    }
}

QString DescribeRecord(const TDataSet& table, const QHash<QString, QVariant>& defaults) {
    QStringList texts;
    for (int i = 0; i < table.FieldCount(); ++i) {
        const TField& field = table.Fields(i);
        const QVariant value = PlausibleValue(field), byDefault = defaults.value(field.FieldName());
        if (!IsEntered(value) || value == byDefault) continue;
        const bool isZeit = byDefault == QVariant(Zeit::Keine);
        texts << field.FieldName() + ' ' + FormatValue(value, isZeit);
    }
    return texts.join(", ");
}

TRescuedRecords RescueRecords(TKarteiTable& source,
                              const std::unordered_set<int>& damagedToCopyLast,
                              TKarteiTable& target,
                              const std::function<void(TDataSet& table)>& initRec,
                              const std::function<void(int count)>& onProgress) {
    TRecordRescue rescue(source, target, initRec);
    int count = 0;
    for (const bool isDamaged : {false, true}) {
        if (isDamaged && damagedToCopyLast.empty()) break;
        for (source.First(); !source.Eof(); source.Next()) {
            if (damagedToCopyLast.contains(source.RecordID()) != isDamaged) continue;
            rescue.CopyRecord(isDamaged);
            if (onProgress) onProgress(++count);
        }
    }
    return rescue.Result;
}
