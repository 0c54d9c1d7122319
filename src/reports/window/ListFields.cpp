#include "reports/window/ListFields.h"

#include "framework/basics/DatasetTexts.h"
#include "framework/formats/ReportValues.h"
#include "tables/dataset/Dataset.h"

#include <algorithm>

QString TListFormats::ZeitText(int wert) const {
    TWKZeit zeit = Anzeige;
    zeit.Wert = wert;
    return zeit.RptText();
}

// --- Values ---

TListKey KeyReaderForField(TDataSet& table, const QString& field) {
    return [&table, field] { return table.FieldByName(field).Value(); };
}

TListValue FormattedField(TDataSet& table, const QString& field,
                          std::function<QString(const QVariant&)> format) {
    return [value = KeyReaderForField(table, field), format = std::move(format)] {
        return format(value());
    };
}

TListValue Text(TDataSet& table, const QString& field) {
    return [&table, field] { return table.FieldByName(field).AsString(); };
}

TListValue Number(TDataSet& table, const QString& field) {
    return FormattedField(table, field, IntFeldToRptStrNull);
}

TListValue PositiveNumber(TDataSet& table, const QString& field) {
    return FormattedField(table, field,
                          [](const QVariant& value) { return IntFeldToRptStr(value); });
}

TListValue CrossIfTrue(TDataSet& table, const QString& field) {
    return FormattedField(table, field, BoolFeldToX);
}

TListValue MoneyText(TDataSet& table, const QString& field) {
    return [value = KeyReaderForField(table, field)](const TListFormats& formats) {
        return ZahlFeldToRptStr(value(), true, !formats.IsLabel);
    };
}

TListValue ZeitValue(TDataSet& table, const QString& field) {
    return [value = KeyReaderForField(table, field)](const TListFormats& formats) {
        const QVariant zeit = value();
        return formats.ZeitText(zeit.isNull() ? Zeit::Keine : zeit.toInt());
    };
}

TListValue PersonName(TDataSet& table) {
    return [&table](const TListFormats& formats) { return GetNameStr(table, formats.NameLayout); };
}

// --- Fields ---

TListField::TListField(TFeld feld, TListValue value)
    : FeldId(feld.Id),
      Define([feld](ILabelFieldDefs& defs) {
          if (*feld.Caption) defs.InsertFeldDefs({feld});
      }),
      Write([feld, value = std::move(value)](ILabelFields& to, const TListFormats& formats,
                                             int occurrence) {
          to.WriteFeld(value(formats), feld, occurrence);
      }) {}

TListField::TListField(TDefine define, TWrite write)
    : Define(std::move(define)), Write(std::move(write)) {}

void TListFields::Add(const std::vector<TListField>& fields) {
    for (const TListField& field : fields) {
        const auto same = std::ranges::find(fields_, field.FeldId, &TListField::FeldId);
        if (field.FeldId == TListField::Group || same == fields_.end()) {
            fields_.push_back(field);
        } else {
            *same = field;
        }
    }
}

// Passes on the fields of a group, except those that also exist in the list outside of its groups.
class TListFields::TGroupFieldFilter : public ILabelFieldDefs, public ILabelFields {
public:
    TGroupFieldFilter(const TListFields& list, ILabelFieldDefs& defs) : list_(list), defs_(&defs) {}
    TGroupFieldFilter(const TListFields& list, ILabelFields& to) : list_(list), to_(&to) {}

    void InsertFeldDef(const QString& feldname, int feldId) override {
        if (!IsTaken(feldId)) defs_->InsertFeldDef(feldname, feldId);
    }
    void WriteFeld(const QString& text, int feldId, int occurrence) override {
        if (!IsTaken(feldId)) to_->WriteFeld(text, feldId, occurrence);
    }

private:
    bool IsTaken(int feldId) const {
        return std::ranges::count(list_.fields_, feldId, &TListField::FeldId) > 0;
    }

    const TListFields& list_;
    ILabelFieldDefs* defs_ = nullptr;
    ILabelFields* to_ = nullptr;
};

void TListFields::InsertFeldDefsInto(ILabelFieldDefs& defs) const {
    TGroupFieldFilter rest(*this, defs);
    for (const TListField& field : fields_) {
        field.Define(field.FeldId == TListField::Group ? rest : defs);
    }
}

std::vector<int> TListFields::FieldIds() const {
    std::vector<int> ids;
    for (const TListField& field : fields_) {
        if (field.FeldId != TListField::Group) ids.push_back(field.FeldId);
    }
    return ids;
}

void TListFields::Write(ILabelFields& to, const TListFormats& formats, int occurrence) const {
    TGroupFieldFilter rest(*this, to);
    for (const TListField& field : fields_) {
        field.Write(field.FeldId == TListField::Group ? rest : to, formats, occurrence);
    }
}
