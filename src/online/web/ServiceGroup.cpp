#include "online/web/ServiceGroup.h"

static constexpr int ResetImage = 11;
static constexpr int IdDigits = 10;

TServiceGroup::TServiceGroup(const TWebService& service, QWidget* window)
    : TZNGroupbox(service.Caption), Service(service) {
    setObjectName(ControlName("gb_%1"));
    QFormLayout* const server = AddSubgroup("gb_%1Server", "Server");
    fld_ServerURL = AddResettableEdit(server, "fld_%1ServerURL", "URL", service.UsualHost());
    fld_Request = AddResettableEdit(server, "fld_%1Request", "Abfrage", service.UsualRequest);
    if (!service.HasUnits()) {
        fld_Id =
            AddRow<TZNIntegerEdit>(server, ControlName("fld_%1") + service.IdKey, "Wettkampf-Id");
        fld_Id->MaxLength = IdDigits;
    }
    if (service.HasApiKey) {
        fld_ApiKey = AddRow<TZNPasswordEdit>(server, ControlName("fld_%1ApiKey"), "API-Key");
    }

    QFormLayout* const punches = AddSubgroup("gb_%1Punches", "Stempel ab");
    fld_AnfDatum = AddRow<TZNDateEdit>(punches, ControlName("fld_%1AnfDatum"), "Datum");
    fld_AnfZeit = AddRow<TZNWKZeitEdit>(punches, ControlName("fld_%1AnfZeit"), "Zeit");
    fld_AnfZeit->SetWKNullzeit(0);
    fld_AnfZeit->SetWKZeitAbs(true);
    if (!service.HasUnits()) {
        fld_LastId = AddRow<TZNIntegerEdit>(punches, ControlName("fld_%1LastId"), "Stempel-Id");
        fld_LastId->MaxLength = IdDigits;
    }
    fld_ThisDayOnly =
        AddCheckbox(parts_.back(), ControlName("fld_%1ThisDayOnly"), "Nur diesen Tag");
    fld_ThisDayOnly->setChecked(true);

    if (!service.HasUnits()) return;
    fld_DazeUnits = new TDazeUnitList(window);
    AddSubgroup("gb_%1Units", "Daze Geraete-Ids")->addRow(fld_DazeUnits);
}

QByteArray TServiceGroup::ControlName(const char* pattern) const {
    return QString(pattern).arg(Service.Prefix).toLatin1();
}

QFormLayout* TServiceGroup::AddSubgroup(const char* namePattern, const QString& caption) {
    TZNGroupbox* const part =
        parts_.emplace_back(AddGroup(this, ControlName(namePattern), caption));
    part->SetUserCanFold(false);
    part->SetHasWhiteGround(true);
    auto* const rows = new QFormLayout;
    part->Items->addLayout(rows);
    return rows;
}

// Adds the edit below its caption, since it needs the whole width.
TZNTextEdit* TServiceGroup::AddResettableEdit(QFormLayout* rows, const char* namePattern,
                                              const QString& caption, const QString& usual) {
    auto* const edit = Named(ControlName(namePattern), new TZNTextEdit);
    rows->addRow(new TZNLabel(caption));
    rows->addRow(edit);
    edit->RightButton()->SetImage(&ImageModul().imlDlgButtons, ResetImage);
    edit->RightButton()->setToolTip("Zuruecksetzen auf die Vorgabe");
    edit->RightButton()->OnClick = [edit, usual] { edit->setText(usual); };
    return edit;
}

// --- Values ---

void TServiceGroup::Show(const TWebCfg& cfg) {
    fld_ServerURL->setText(cfg.URL);
    fld_Request->setText(cfg.Request);
    for (TZNTextEdit* edit : {fld_ServerURL, fld_Request}) edit->setCursorPosition(0);
    if (fld_Id) fld_Id->SetValue(cfg.Id);
    if (fld_ApiKey) fld_ApiKey->setText(cfg.ApiKey);
    ShowStartingPoint(cfg);
    if (!fld_DazeUnits) return;
    fld_DazeUnits->clear();
    for (const TDazeUnit& unit : cfg.DazeUnits) fld_DazeUnits->addItem(unit.UnitId);
    fld_DazeUnits->setCurrentRow(0);
}

void TServiceGroup::ShowStartingPoint(const TWebCfg& cfg) {
    fld_AnfDatum->SetDate(cfg.Start.date());
    fld_AnfZeit->SetWert(cfg.Start.time().msecsSinceStartOfDay() / 10);
    if (fld_LastId) fld_LastId->SetValue(cfg.LastId);
}

TWebCfg TServiceGroup::Cfg() const {
    TWebCfg cfg;
    cfg.URL = fld_ServerURL->text().trimmed();
    cfg.Request = fld_Request->text().trimmed();
    if (fld_ApiKey) cfg.ApiKey = fld_ApiKey->text().trimmed();
    if (fld_Id) cfg.Id = fld_Id->Value().toInt();
    if (fld_LastId) cfg.LastId = fld_LastId->Value().toInt();
    cfg.Start = ZonelessDateTime(fld_AnfDatum->Date(), QTime(0, 0))
                    .addSecs(fld_AnfZeit->Wert() / Zeit::Sekunde);
    cfg.ThisDayOnly = fld_ThisDayOnly->isChecked();
    for (int i = 0; fld_DazeUnits && i < fld_DazeUnits->count(); ++i) {
        cfg.DazeUnits.push_back({fld_DazeUnits->item(i)->text(), cfg.Start, cfg.Start});
    }
    return cfg;
}

QWidgetList TServiceGroup::MissingFields() const {
    QWidgetList missing;
    for (TZNCustomEdit* edit :
         std::initializer_list<TZNCustomEdit*>{fld_ServerURL, fld_Request, fld_Id, fld_ApiKey,
                                               fld_AnfDatum, fld_AnfZeit, fld_LastId}) {
        if (edit && (edit->IsNull() || (edit == fld_Id && fld_Id->Value() == 0))) missing += edit;
    }
    if (fld_DazeUnits && fld_DazeUnits->count() == 0) missing += fld_DazeUnits;
    return missing;
}

void TServiceGroup::EnableFields(bool enable) {
    for (TZNGroupbox* part : parts_) part->setEnabled(enable);
}
