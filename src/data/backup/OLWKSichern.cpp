#include "data/backup/OLWKSichern.h"

#include "base/Abort.h"
#include "data/backup/BackupFile.h"
#include "data/backup/DataFiles.h"
#include "data/competition/DatenVerz.h"
#include "data/competition/QVWKDaten.h"
#include "data/competition/WKMount.h"
#include "framework/basics/AllgemeinFiles.h"
#include "framework/config/DefaultFolders.h"
#include "framework/config/QVAppCfg.h"
#include "framework/controls/AddControls.h"
#include "framework/controls/forms/FormSteps.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "platform/files/Files.h"

void ShowNoRightsAbort(QWidget* owner, const QString& fileName) {
    ShowFehlerAbort(owner, MLText("Unzureichende Zugriffsrechte auf Programmdaten") + ": \n" +
                               ToSystemPath(fileName));
}

void ConfirmIfInUse(QWidget* owner, const QString& verz) {
    CheckMount(verz);
    if (HasOpenTables(verz) &&
        !FrageJaNein(owner, "Exclusiver Datenzugriff wird benoetigt",
                     "Bitte informieren Sie die Benutzer, ihre Arbeit fuer das Backup kurz zu "
                     "unterbrechen.\\\\nSicherung jetzt starten?")) {
        Abort();
    }
}

TOLWKSichernForm::TOLWKSichernForm(QWidget* owner, const char* name) : TBaseDlgForm(owner, name) {
    setWindowTitle("Wettkampf sichern");
    TZNGroupbox* group = AddGroup(Items, "gb_Datei", "Datei fuer die Daten-Sicherung");
    fld_Dateiname = AddControl<TZNDateiEdit>(group, "fld_Dateiname");
    fld_Dateiname->Extensions = {BackupExt};
    btn_AutoName = AddPushButton(group, "btn_AutoName", "Dateinamen automatisch erzeugen", {},
                                 [this] { btn_AutoNameClick(); });
    lbl_Schluessel = AddControl<TZNLabel>(Items, "lbl_Schluessel");
    lbl_Schluessel->setText("Die Sicherung enthaelt auch den Schluessel zum Online-Dienst.");
}

void TOLWKSichernForm::InitForm() {
    HelpContext = IsArchiv ? 8070 : 1140;
}

QString TOLWKSichernForm::SourceVerz() const {
    return IsArchiv ? AppCfg().LastArchivVerz : AktWK()->aktWKVerz;
}

QString& TOLWKSichernForm::LastFile() const {
    return IsArchiv ? AppCfg().LastArchivBackupFile : AppCfg().LastWKBackupFile;
}

void TOLWKSichernForm::InitData() {
    lbl_Schluessel->setVisible(!IsArchiv && HasServiceKey(SourceVerz()));
    const bool isFirst = LastFile().isEmpty();
    if (isFirst) QDir().mkpath(BackupDefaultVerz());
    fld_Dateiname->SetDateinameOrDocuments(isFirst ? BackupDefaultVerz() : LastFile());
    // An automatic name contains the time of the backup, so each backup needs a new name.
    if (isFirst || TAppCfg::IsAutoBackupFile(LastFile())) btn_AutoNameClick();
}

void TOLWKSichernForm::btn_AutoNameClick() {
    const QString text = fld_Dateiname->Dateiname();
    QString verz = IsFolder(text) ? text : text.left(text.lastIndexOf('/') + 1);
    if (!QDir::isAbsolutePath(verz)) verz = BackupDefaultVerz();
    // Ignores a failure: the user sees the error when he clicks OK.
    RunQuietly(this, [&] { QDir().mkpath(PathAsOnDisk(verz)); });
    fld_Dateiname->SetDateinameOrDocuments(AppCfg().GetAutoBackupFile(verz, IsArchiv));
    fld_Dateiname->setFocus();
}

void TOLWKSichernForm::ValidateData() {
    fld_Dateiname->CheckAndCompleteTargetFile(*this);
    const QString fileName = fld_Dateiname->Dateiname();
    if (!IsFileFree(fileName)) ShowNoRightsAbort(this, fileName);
    ConfirmOverwrite(fileName);
    ConfirmIfInUse(this, SourceVerz());
}

// Asks, since the proposed file may be the backup of another competition.
void TOLWKSichernForm::ConfirmOverwrite(const QString& fileName) {
    const QFileInfo file(PathAsOnDisk(fileName));
    if (!file.exists()) return;
    const QString other = OtherWKNameInBackup(fileName, SourceVerz());
    const QString text = other.isEmpty()
                             ? MLText("Diese Datei enthaelt die Sicherung vom") + ' ' +
                                   file.lastModified().toString("dd.MM.yyyy HH:mm")
                             : MLText("Diese Datei enthaelt eine andere Sicherung:") + '\n' + other;
    if (!FrageNein(this, FormCaption, text + '\n' + MLText("Ueberschreiben?"))) Abort();
}

// Asks before damaged tables replace the last backup, which may still be good.
void TOLWKSichernForm::ConfirmDamagedTables(const QStringList& damaged) {
    const bool isThere = QFileInfo::exists(PathAsOnDisk(LastFile()));
    const char* question =
        isThere ? "Soll die vorhandene Sicherung trotzdem ersetzt werden?" : "Trotzdem sichern?";
    const QString text = MLText("Diese Daten sind beschaedigt:") + '\n' + damaged.join('\n') +
                         '\n' +
                         MLText("Waehlen Sie im Menue \"Reparieren\", oder stellen Sie eine "
                                "Sicherung wieder her.") +
                         '\n' + MLText(question);
    if (!FrageNein(this, FormCaption, text)) Abort();
}

void TOLWKSichernForm::SaveData() {
    try {
        LastFile() = fld_Dateiname->Dateiname();
        AppCfg().WriteAppCfgWKVerz();
        WriteBackup(SourceVerz(), LastFile(),
                    [this](const QStringList& damaged) { ConfirmDamagedTables(damaged); });
    } catch (...) {
        ShowCurrentException(this);
        Abort();
    }
    ShowMeldung(this, FormCaption, "Fertig!");
}
