#include "framework/controls/BoundSettings.h"

#include "framework/config/QVAppCfg.h"
#include "framework/controls/ZNCheckControls.h"
#include "framework/controls/edits/ZNNumberEdit.h"
#include "framework/controls/edits/ZNSpinEdit.h"
#include "framework/controls/edits/ZNWKZeitEdit.h"
#include "platform/files/IniFile.h"

// --- Controls. Values from a file are texts, and may be invalid ---

namespace {

std::optional<double> ToNumber(const QVariant& value) {
    if (value.typeId() == QMetaType::Bool) return value.toBool();
    bool isNumber = false;
    const double number = value.toDouble(&isNumber);
    const bool fits = std::abs(number) <= std::numeric_limits<int>::max();
    return isNumber && fits ? std::optional(number) : std::nullopt;
}

// Returns a setter that ignores values that aren't numbers.
std::function<void(const QVariant&)> Numbers(std::function<void(double)> set) {
    return [set = std::move(set)](const QVariant& value) {
        if (const auto number = ToNumber(value)) set(*number);
    };
}

} // namespace

TControlValue::TControlValue(QAbstractButton* box)
    : Get([box] { return int(box->isChecked()); }),
      Set(Numbers([box](double value) { box->setChecked(value != 0); })) {}

TControlValue::TControlValue(QComboBox* combo)
    : Get([combo] { return combo->currentIndex(); }), Set(Numbers([combo](double index) {
          if (index >= 0 && index < combo->count()) combo->setCurrentIndex(int(index));
      })) {}

TControlValue::TControlValue(const TRadioButtons& buttons)
    : Get([buttons] {
          const auto isChecked = [](const TZNRadioButton* button) { return button->isChecked(); };
          const auto checked = std::find_if(buttons.begin(), buttons.end(), isChecked);
          return checked == buttons.end() ? 0 : int(checked - buttons.begin());
      }),
      Set(Numbers([buttons](double index) {
          if (index >= 0 && index < double(buttons.size())) {
              buttons[std::size_t(index)]->setChecked(true);
          }
      })) {}

TControlValue::TControlValue(TZNCustomEdit* edit)
    : Get([edit] { return edit->text(); }),
      Set([edit](const QVariant& value) { edit->setText(value.toString()); }) {}

TControlValue::TControlValue(TZNIntegerEdit* edit)
    : Get([edit] { return edit->Value(); }), Set([edit](const QVariant& value) {
          const auto number = ToNumber(value);
          if (number) edit->SetValue(int(*number));
          if (value.toString().isEmpty()) edit->ClearValue();
      }) {}

TControlValue::TControlValue(TZNCurrencyEdit* edit)
    : Get([edit] { return edit->Value(); }), Set([edit](const QVariant& value) {
          const auto number = ToNumber(value);
          if (number) edit->SetValue(*number);
          if (value.toString().isEmpty()) edit->ClearValue();
      }) {}

TControlValue::TControlValue(TZNSpinEdit* edit)
    : Get([edit] { return edit->IsFloat ? QVariant(edit->Value()) : QVariant(edit->IntValue()); }),
      Set(Numbers([edit](double value) { edit->SetValue(value); })) {}

TControlValue::TControlValue(TZNWKZeitEdit* edit)
    : Get([edit] { return edit->Wert(); }),
      Set(Numbers([edit](double wert) { edit->SetWert(int(wert)); })) {}

// --- Reading and writing ---

void TBoundSettings::Read(const QString& iniFileName) {
    for (TProgramField& bound : fields_) {
        std::visit([&](const auto* field) { bound.Control.Set(*field); }, bound.Field);
        bound.Shown = bound.Control.Get();
    }
    if (entries_.empty()) return;
    // The defaults remain if the file can't be read or contains invalid values.
    for (const TEntry& entry : entries_) {
        entry.Control.Set(entry.Default.isValid() ? entry.Default : entry.Control.Get());
    }
    const IniFile ini(iniFileName);
    for (const TEntry& entry : entries_) {
        if (ini.ValueExists(entry.Section, entry.Key)) {
            entry.Control.Set(ini.ReadString(entry.Section, entry.Key));
        }
    }
}

void TBoundSettings::Write(const QString& iniFileName) {
    bool isChanged = false;
    for (TProgramField& bound : fields_) {
        const QVariant value = bound.Control.Get();
        if (value == std::exchange(bound.Shown, value)) continue;
        std::visit([&]<class Value>(Value* field) { *field = value.value<Value>(); }, bound.Field);
        isChanged = true;
    }
    if (isChanged) AppCfg().WriteAppCfg();
    if (entries_.empty()) return;
    IniFile ini(iniFileName);
    for (const TEntry& entry : entries_) {
        ini.WriteString(entry.Section, entry.Key, entry.Control.Get().toString());
    }
    ini.Save();
}
