/*
 * Lets the user enter a key, fetch the event that belongs to it and link both. InitData() copies
 * the link's event to event_, a search replaces that copy, and SaveData() writes it to the link
 * together with the typed key.
 */
#include "services/key/KeyCfgForm.h"

#include <QScopeGuard>

TKeyCfgForm::TKeyCfgForm(QWidget* owner, const TKind& kind, TServiceLink& link, TApiKeyEvent& event,
                         QString& key)
    : TLinkCfgForm(owner, kind.FormName, link, kind.Help),
      link_(link),
      linkedEvent_(event),
      linkedKey_(key) {
    setWindowTitle(link.Service.Name + QString(" - Einstellungen"));
    QHBoxLayout* const row = AddSpacedRow(AddAlwaysOpenGroup("gb_Key", kind.KeyCaption));
    fld_Key = AddControl<TZNPasswordEdit>(row, kind.EditName);
    fld_Key->MaxLength = TApiKeyEvent::KeyLength;
    row->setStretchFactor(fld_Key, 1);
    AddSearchButton(row, kind.ButtonName,
                    QString("Wettkampfdaten von %1 anzeigen").arg(link.Service.Name),
                    [this] { SearchAndShowEvent(); });
    // Must come before FindPart(), and the link must add a TApiKeyEventGroup, because gb_Event is
    // used without a null check. TEventGroup sets the name "gb_Event".
    link.AddEventGroupBox(Items);
    gb_Event = FindPart<TApiKeyEventGroup>(this, "gb_Event");
}

void TKeyCfgForm::InitData() {
    // Comes first, because it reads the link's settings, which the next lines copy.
    TLinkCfgForm::InitData();
    fld_Key->setText(linkedKey_);
    event_ = linkedEvent_;
    gb_Event->ShowApiKeyEvent(event_);
}

QString TKeyCfgForm::TypedKey() const {
    return fld_Key->text().trimmed();
}

void TKeyCfgForm::SearchAndShowEvent() {
    if (TypedKey().isEmpty()) SetFehler(fld_Key, "Eingabe fehlt");
    CheckFehler();
    event_ = RequestEventOrAbort(TypedKey());
    gb_Event->ShowApiKeyEvent(event_);
}

void TKeyCfgForm::ValidateData() {
    if (TypedKey().isEmpty() || event_.IdNr <= 0 || !event_.NzDatum.isValid()) {
        SetNoEventFehler(gb_Event->fld_WebWKBez);
    }
}

void TKeyCfgForm::SaveData() {
    link_.EncryptCfgDB();
    // If storing fails, restores the link's event and key.
    auto undo = qScopeGuard([this, event = linkedEvent_, key = linkedKey_] {
        // Needs the copies made with the guard: linkedEvent_ and linkedKey_ are references into
        // the link and may already hold the new values.
        linkedEvent_ = event;
        linkedKey_ = key;
    });
    linkedEvent_ = event_;
    linkedKey_ = TypedKey();
    link_.WriteCfgOrRestoreDefaults();
    // Reached only if nothing above has thrown. From here on, the new event and key stay.
    undo.dismiss();
}
