#include "shell/OLCfgFormat.h"

#include "framework/config/QVAppCfg.h"
#include "framework/controls/ZNPanels.h"

namespace {

constexpr int GroupMargin = 8;

void Show(const TOLCfgFormatForm::TFormat& format, bool use, TWKZeitFormat zeitFormat, bool zeitAbs,
          int nameLayout) {
    format.UseStdFormat->setChecked(use);
    format.ZeitFormat->SetWKZeitFormat(zeitFormat);
    format.ZeitAbs->SetWKZeitAbs(zeitAbs);
    format.NameLayout->SetNameLayout(nameLayout);
}

void ReadChosenFormat(const TOLCfgFormatForm::TFormat& format, bool& useStdFormat,
                      TWKZeitFormat& zeitFormat, bool& zeitAbs, int& nameLayout) {
    useStdFormat = format.UseStdFormat->isChecked();
    zeitFormat = format.ZeitFormat->WKZeitFormat();
    zeitAbs = format.ZeitAbs->WKZeitAbs();
    nameLayout = format.NameLayout->NameLayout();
}

} // namespace

TOLCfgFormatForm::TOLCfgFormatForm(QWidget* owner) : TBaseDlgForm(owner, "OLCfgFormatForm") {
    setWindowTitle("Anzeige-Formate");
    Report = AddFormatGroup("Report", "Berichte",
                            "Diese Format-Einstellungen in allen Berichten verwenden");
    Work = AddFormatGroup("Work", "Arbeitsfensters",
                          "Diese Format-Einstellungen in allen Arbeitsfenstern verwenden");
}

TOLCfgFormatForm::TFormat TOLCfgFormatForm::AddFormatGroup(const QString& name,
                                                           const QString& caption,
                                                           const QString& useCaption) {
    auto* group = new TZNGroupbox(caption);
    group->SetUserCanFold(false);
    group->Items->setContentsMargins(GroupMargin, GroupMargin, GroupMargin, GroupMargin);
    Items->addWidget(group);

    const auto named = [&](const QString& part, auto* control) {
        control->setObjectName("fld_" + part);
        return control;
    };
    const TFormat format{
        named("Use" + name + "StdFormat", new TZNCheckbox),
        named(name + "StdZeitFormat", new TZNWKZeitFormatCombo),
        named(name + "StdZeitAbs", new TZNWKZeitAbsCombo),
        named(name + "StdNameLayout", new TZNNameLayoutCombo),
    };
    format.UseStdFormat->setText(useCaption);
    group->Items->addWidget(format.UseStdFormat);
    auto* zeit = new QHBoxLayout;
    zeit->setSpacing(GroupMargin);
    zeit->addWidget(format.ZeitFormat);
    zeit->addWidget(format.ZeitAbs, 1);
    QFormLayout* fields = AddFormRows(group->Items);
    fields->addRow(new TZNLabel("Zeitformat"), zeit);
    fields->addRow(new TZNLabel("Namen"), format.NameLayout);

    const auto check = [format] {
        if (format.ZeitAbs->WKZeitAbs()) format.ZeitFormat->CheckAbsolutFormat();
    };
    format.ZeitFormat->OnChange = check;
    format.ZeitAbs->OnChange = check;
    return format;
}

void TOLCfgFormatForm::InitForm() {
    HelpContext = 9030;
}

void TOLCfgFormatForm::InitData() {
    const TAppCfg& cfg = AppCfg();
    Show(Report, cfg.UseReportStdFormat, cfg.ReportStdZeitFormat, cfg.ReportStdZeitAbs,
         cfg.ReportStdNameLayout);
    Show(Work, cfg.UseWorkStdFormat, cfg.WorkStdZeitFormat, cfg.WorkStdZeitAbs,
         cfg.WorkStdNameLayout);
}

void TOLCfgFormatForm::SaveData() {
    TAppCfg& cfg = AppCfg();
    ReadChosenFormat(Report, cfg.UseReportStdFormat, cfg.ReportStdZeitFormat, cfg.ReportStdZeitAbs,
                     cfg.ReportStdNameLayout);
    ReadChosenFormat(Work, cfg.UseWorkStdFormat, cfg.WorkStdZeitFormat, cfg.WorkStdZeitAbs,
                     cfg.WorkStdNameLayout);
    cfg.WriteAppCfgStdFormat();
}
