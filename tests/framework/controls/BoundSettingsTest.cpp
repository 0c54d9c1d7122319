#include "framework/controls/BoundSettings.h"

#include "framework/controls/AddControls.h"
#include "framework/controls/edits/ZNNumberEdit.h"
#include "platform/files/IniFile.h"
#include "support/framework/Windows.h"

#include <QTemporaryDir>

namespace {

struct TSettingsPanel : TZNGroupbox {
    TBoundSettings Settings;
    TZNCheckbox* Box = Settings.Bind(AddCheckbox(this, "box", ""), "Box", true);
    TZNCombobox* Combo = Settings.Bind(AddCombobox(this, "combo", {"a", "b", "c"}), "Combo", 1);
    TZNIntegerEdit* Number = Settings.Bind(AddControl<TZNIntegerEdit>(this, "nr"), "Nr", 60);
    TZNTextEdit* Text = Settings.Bind(AddControl<TZNTextEdit>(this, "text"), "Text");
    TRadioButtons Modes = Settings.Bind(
        TRadioButtons{AddRadioButton(this, "r0", ""), AddRadioButton(this, "r1", "")}, "Mode");

    QString Shown() const {
        return QString("%1 %2 %3 %4 %5")
            .arg(Box->isChecked())
            .arg(Combo->currentText(), Number->text(), Text->text())
            .arg(Modes[0]->isChecked() + 2 * Modes[1]->isChecked());
    }
};

QString ShownFrom(const QString& file) {
    TSettingsPanel panel;
    panel.Settings.Read(file);
    return panel.Shown();
}

TEST(BoundSettings, AreRestoredAndInvalidOnesBecomeDefaults) {
    const QTemporaryDir folder;
    const QString file = folder.filePath("Form.ini");
    EXPECT_EQ(ShownFrom(file), "1 b 60  1");
    TSettingsPanel panel;
    panel.Combo->setCurrentIndex(2);
    panel.Text->setText("x=y");
    panel.Modes[1]->setChecked(true);
    panel.Settings.Write(file);
    EXPECT_EQ(ShownFrom(file), "0 c  x=y 2");

    IniFile ini(file);
    for (const char* key : {"Box", "Nr"}) ini.WriteString("Settings", key, "what");
    for (const char* key : {"Combo", "Mode"}) ini.WriteInteger("Settings", key, 7);
    ini.Save();
    EXPECT_EQ(ShownFrom(file), "1 b 60 x=y 1");
}

TEST(BoundSettings, UnchangedControlKeepsTheValueOfAnotherWindow) {
    bool field = false;
    TZNCheckbox first, second;
    TBoundSettings one, other;
    one.Bind(&first, &field);
    other.Bind(&second, &field);
    one.Read({});
    other.Read({});
    first.click();
    one.Write({});
    other.Write({});
    EXPECT_TRUE(field);
}

} // namespace
