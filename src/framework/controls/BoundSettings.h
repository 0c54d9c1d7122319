// The controls of a window whose values are remembered. Work windows, report windows and dialogs
// have one, FormSettings; a setting is one line of their constructor:
//
//     fld_Quick = FormSettings.Bind(AddCheckbox(gb_Archiv, "fld_Quick", "Schnell"), "QuickLoad");
//     FormSettings.Bind(fld_Abstand, "Interval", 60);
//     FormSettings.Bind(fld_Automatisch, &AppCfg().MldAutoArchiv);
//     FormSettings.Bind(TRadioButtons{rb_Alle, rb_Neue}, "Mode");
//
// Windows read them before ReadSettings and write them before WriteSettings; dialogs before
// InitData and, on OK, before SaveData. A combo box must have its entries when it is read.
#pragma once

#include <QString>
#include <QVariant>

#include <functional>
#include <variant>
#include <vector>

class QAbstractButton;
class QComboBox;
class TZNCurrencyEdit;
class TZNCustomEdit;
class TZNIntegerEdit;
class TZNPasswordEdit;
class TZNRadioButton;
class TZNSpinEdit;
class TZNWKZeitEdit;

using TRadioButtons = std::vector<TZNRadioButton*>;

// What a control holds. Of combo boxes and radio buttons it is the number of the choice, from 0;
// one that they don't have leaves them as they are.
struct TControlValue {
    TControlValue(QAbstractButton* box);
    TControlValue(QComboBox* combo);
    TControlValue(const TRadioButtons& buttons);
    TControlValue(TZNCustomEdit* edit); // its text
    TControlValue(TZNIntegerEdit* edit);
    TControlValue(TZNCurrencyEdit* edit);
    TControlValue(TZNSpinEdit* edit);
    TControlValue(TZNWKZeitEdit* edit);

    std::function<QVariant()> Get;
    std::function<void(const QVariant& value)> Set;
};

class TBoundSettings {
public:
    static constexpr char DefaultSection[] = "Settings";

    // To an entry of the window's own settings file. Without a default it is what the control has.
    template <class Control>
    Control Bind(Control control, const QString& key, const QVariant& def = {},
                 const QString& section = DefaultSection) {
        static_assert(!std::is_same_v<Control, TZNPasswordEdit*>, "belongs to AppCfg, as sfSecret");
        entries_.push_back({control, section, key, def});
        return control;
    }
    // To one of the program's settings. It is only changed when the control was: other windows may
    // have it too.
    template <class Control, class Value>
    requires(!std::is_const_v<Value>) Control Bind(Control control, Value* field) {
        fields_.push_back({control, field, {}});
        return control;
    }

    void Read(const QString& iniFileName);
    void Write(const QString& iniFileName); // a failure raises EFileError

private:
    struct TEntry {
        TControlValue Control;
        QString Section, Key;
        QVariant Default;
    };
    struct TProgramField {
        TControlValue Control;
        std::variant<bool*, int*, QString*> Field;
        QVariant Shown;
    };
    std::vector<TEntry> entries_;
    std::vector<TProgramField> fields_;
};
