#include "finish/timing/window/DazeGroup.h"

#include "chips/daze/DazeTreiber.h"
#include "platform/files/IniFile.h"

TDazeGroup::TDazeGroup(int codeDigits) : TZNGroupbox("Daze") {
    setObjectName("gb_Daze");
    TZNGroupbox* const posten = AddGroup(this, "gb_DazePosten", "Posten");
    rb_DazeFest = AddRadioButton(posten, "rb_DazeFest", "Feste Codenr");
    fld_DazeCodeNr = AddControl<TZNIntegerEdit>(posten, "fld_DazeCodeNr");
    fld_DazeCodeNr->MaxLength = codeDigits;
    rb_DazeSamlingsbox = AddRadioButton(posten, "rb_DazeSamlingsbox", "Samlingsbox/Online Posten");
    lbl_Dazetag = AddControl<TZNLabel>(posten, "lbl_Dazetag");
    lbl_Dazetag->setText("ETS/ECB");
    lbl_Dazetag->setContentsMargins(24, 0, 0, 0);
    rb_DazeFest->setChecked(true);
    for (TZNRadioButton* button : {rb_DazeFest, rb_DazeSamlingsbox}) {
        button->OnClick = [this] {
            // Ignores clicks that don't change the choice.
            if (fld_DazeCodeNr->isEnabled() == rb_DazeFest->isChecked()) return;
            ShowDazeCodeMode();
            OnCodeModeChange();
        };
    }

    TZNGroupbox* const geraet = AddGroup(this, "gb_DazeGeraet", "Daze-Geraet");
    rb_dazeTyp250 = AddRadioButton(geraet, "rb_dazeTyp250", "RS232 Posten (9p DSub)");
    rb_dazeTypDazetag = AddRadioButton(geraet, "rb_dazeTypDazetag", "ETS/ECB");
    rb_dazeTypOnline = AddRadioButton(geraet, "rb_dazeTypOnline", "Online Posten (8p rund)");
    rb_dazeTyp250->setChecked(true);
    for (TZNRadioButton* button : {rb_dazeTyp250, rb_dazeTypDazetag, rb_dazeTypOnline}) {
        button->OnClick = [this] { OnTypChange(); };
    }
    for (TZNGroupbox* group : {posten, geraet}) {
        group->SetUserCanFold(false);
        group->SetHasWhiteGround(true);
    }
    ShowDazeCodeMode();
}

void TDazeGroup::ShowDazeCodeMode() {
    const bool isFixed = rb_DazeFest->isChecked();
    fld_DazeCodeNr->setEnabled(isFixed);
    const auto mark = [](QWidget* control, bool isChosen) {
        QPalette colors = control->palette();
        colors.setColor(QPalette::WindowText, isChosen ? Qt::darkGreen : Qt::black);
        control->setPalette(colors);
    };
    mark(rb_DazeFest, isFixed);
    mark(rb_DazeSamlingsbox, !isFixed);
    mark(lbl_Dazetag, !isFixed);
}

int TDazeGroup::ChosenTyp() const {
    return rb_dazeTypOnline->isChecked()    ? DazeTyp::OnlinePosten
           : rb_dazeTypDazetag->isChecked() ? DazeTyp::Dazetag
                                            : DazeTyp::Leser250;
}

int TDazeGroup::EffectiveCodeNr(int sentCode) const {
    return rb_DazeFest->isChecked() ? fld_DazeCodeNr->Value().toInt() : sentCode;
}

void TDazeGroup::ReadSettings(const IniFile& ini, const QString& section) {
    const bool isFixed = ini.ReadBool(section, "DazeUseFixedCode", true);
    (isFixed ? rb_DazeFest : rb_DazeSamlingsbox)->setChecked(true);
    const int codeNr = ini.ReadInteger(section, "DazeFixedCodeNo", 0);
    fld_DazeCodeNr->SetValue(codeNr > 0 ? QVariant(codeNr) : QVariant());
    const int typ = ini.ReadInteger(section, "DazeDevice", DazeTyp::Leser250);
    (typ == DazeTyp::OnlinePosten ? rb_dazeTypOnline
     : typ == DazeTyp::Dazetag    ? rb_dazeTypDazetag
                                  : rb_dazeTyp250)
        ->setChecked(true);
    ShowDazeCodeMode();
}

void TDazeGroup::WriteSettings(IniFile& ini, const QString& section) const {
    ini.WriteBool(section, "DazeUseFixedCode", rb_DazeFest->isChecked());
    ini.WriteInteger(section, "DazeFixedCodeNo",
                     fld_DazeCodeNr->IsNull() ? -1 : fld_DazeCodeNr->Value().toInt());
    ini.WriteInteger(section, "DazeDevice", ChosenTyp());
}
