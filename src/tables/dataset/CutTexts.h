// Texts that are longer than their fields. Whoever fills tables from a file must name them:
//
//     const TCutTexts cut([&](const QString& text, const QString& kept) { … });
//
// It hears of all datasets for a scope. What people type needs it not: editors end with the field.
#pragma once

#include "tables/dataset/FieldText.h"

#include <functional>
#include <utility>

class TCutTexts {
public:
    using TTell = std::function<void(const QString& text, const QString& kept)>;
    explicit TCutTexts(TTell tell)
        : tell_(std::move(tell)), outer_(std::exchange(listening_, this)) {}
    ~TCutTexts() { listening_ = outer_; }
    TCutTexts(const TCutTexts&) = delete;

    // Datasets call it when a field is set.
    static void Check(const TField& field, const QVariant& value) {
        if (!listening_ || !IsTextField(field.Def().DataType)) return;
        TFieldDef whole = field.Def();
        const int size = std::exchange(whole.Size, 0);
        if (size <= 0) return;
        const QString text = ToFieldValue(whole, value).toString();
        if (std::ssize(ToAnsi(text)) > size) listening_->tell_(text, AsStored(field, text));
    }

private:
    inline static TCutTexts* listening_ = nullptr;
    const TTell tell_;
    TCutTexts* const outer_;
};
