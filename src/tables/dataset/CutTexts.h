// Reports texts that are cut because they are longer than their fields. Only imports need this,
// since input fields limit what users type.
//
//     const TCutTexts cut([&](const QString& text, const QString& kept) { … });
//
// While the object exists, it reports the texts of all datasets.
#pragma once

#include "tables/dataset/FieldText.h"

#include <functional>
#include <utility>

class TCutTexts {
public:
    using TTell = std::function<void(const QString& text, const QString& kept)>;
    explicit TCutTexts(TTell callback)
        : tell_(std::move(callback)), outer_(std::exchange(listening_, this)) {}
    ~TCutTexts() { listening_ = outer_; }
    TCutTexts(const TCutTexts&) = delete;

    // Reports `text` if the field contains only the beginning of it. Call this if the text was cut
    // before the field was set, since Check() doesn't notice that.
    static void ReportIfCut(const TField& field, const QString& text) {
        if (AsStored(field, text) == field.AsString()) Check(field, text);
    }
    // Reports a value that doesn't fit its field. Called whenever a field is set.
    static void Check(const TField& field, const QVariant& value) {
        if (!listening_ || !IsTextField(field.Def().DataType)) return;
        TFieldDef unlimitedField = field.Def();
        const int size = std::exchange(unlimitedField.Size, 0);
        if (size <= 0) return;
        const QString text = ToFieldValue(unlimitedField, value).toString();
        if (std::ssize(ToAnsi(text)) > size) listening_->tell_(text, AsStored(field, text));
    }

private:
    inline static TCutTexts* listening_ = nullptr;
    const TTell tell_;
    TCutTexts* const outer_;
};
