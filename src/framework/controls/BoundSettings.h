// Stores and restores the values of a window's controls. Each window and dialog has such an object,
// FormSettings. Each setting is one line of the constructor:
//
//     fld_Quick = FormSettings.Bind(AddCheckbox(gb_Archiv, "fld_Quick", "Schnell"), "QuickLoad");
//     FormSettings.Bind(fld_Abstand, "Interval", 60);
//     FormSettings.Bind(fld_Automatisch, &AppCfg().MldAutoArchiv);
//     FormSettings.Bind(TRadioButtons{rb_Alle, rb_Neue}, "Mode");
//
// Windows read these settings before ReadSettings() and write them before WriteSettings(); dialogs
// before InitData() and, on OK, before SaveData(). Fill a combo box before its setting is read.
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

// Gets and sets the value of a control. For a combo box or radio buttons, this is the index of the
// selected entry. Setting an invalid index changes nothing.
struct TControlValue {
    TControlValue(QAbstractButton* box);
    TControlValue(QComboBox* combo);
    TControlValue(const TRadioButtons& buttons);
    TControlValue(TZNCustomEdit* edit); // the value is the text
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

    // Binds a control to an entry of the window's own settings file. Without `def`, the control's
    // current value is the default.
    template <class Control>
    Control Bind(Control control, const QString& key, const QVariant& def = {},
                 const QString& section = DefaultSection) {
        static_assert(!std::is_same_v<Control, TZNPasswordEdit*>, "belongs to AppCfg, as sfSecret");
        entries_.push_back({control, section, key, def});
        return control;
    }
    // Binds a control to one of the program's settings. Write() skips unchanged controls, because
    // other windows may have changed the setting.
    template <class Control, class Value>
    requires(!std::is_const_v<Value>) Control Bind(Control control, Value* field) {
        fields_.push_back({control, field, {}});
        return control;
    }

    void Read(const QString& iniFileName);
    void Write(const QString& iniFileName); // a failure throws EFileError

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
