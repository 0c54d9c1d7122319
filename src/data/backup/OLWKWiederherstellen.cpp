#include "data/backup/OLWKWiederherstellen.h"

#include "base/Abort.h"
#include "data/backup/BackupFile.h"
#include "data/backup/DataFiles.h"
#include "data/backup/OLWKSichern.h"
#include "data/backup/TargetWarning.h"
#include "data/competition/DamagedData.h"
#include "data/competition/LogVerzWKs.h"
#include "data/competition/WKFolders.h"
#include "data/competition/WKNames.h"
#include "data/rules/Verluste.h"
#include "framework/basics/AllgemeinFiles.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/basics/MomentText.h"
#include "framework/config/DefaultFolders.h"
#include "framework/config/QVAppCfg.h"
#include "framework/controls/AddControls.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "platform/files/Files.h"
#include "platform/files/Zip.h"

namespace {

constexpr auto InvalidText = "Datensicherung: ungueltiges Dateiformat";

// Ending of a temporary folder with an extracted backup. Such folders are deleted later. If
// restoring fails, the folder loses this ending, and is kept for the user.
const QString InUse = ".temp";

QString UnusedTempVerz() {
    const QString stem = AppCfg().GetAutoTempVerz().chopped(1);
    QString verz = stem;
    const auto isTaken = [&] { return QFileInfo::exists(verz) || QFileInfo::exists(verz + InUse); };
    for (int i = 2; isTaken(); ++i) verz = stem + '_' + QString::number(i);
    return verz + InUse;
}

QString PreserveTempVerz(const QString& tempVerz) {
    const QString kept = tempVerz.chopped(InUse.size());
    return QDir().rename(tempVerz, kept) ? kept : tempVerz;
}

// Only checks reading, since backups are often write-protected.
void CheckBackupReadable(QWidget* owner, const QString& fileName) {
    if (!QFile(PathAsOnDisk(fileName)).open(QIODevice::ReadOnly))
        ShowNoRightsAbort(owner, fileName);
}

QString LastChangeText(const QString& verz) {
    const QFileInfoList tables =
        QDir(PathAsOnDisk(verz)).entryInfoList({"*.dat"}, QDir::Files, QDir::Time);
    return tables.isEmpty() ? QString() : MomentText(tables.first().lastModified());
}

// Returns lines about the backup and the data that it would overwrite. Leaves out what can't be
// determined, since the data may be damaged.
QString OverwriteDetailsText(const QString& fileName, const QString& extractedVerz,
                             const QString& verz, bool isArchiv) {
    const QDateTime moment = NewestZipEntryTime(fileName);
    const std::pair<const char*, QString> lines[]{
        {"Es ist die Sicherung von:", OtherWKNameInExtractedVerz(extractedVerz, verz)},
        {"Die Sicherung wurde erstellt:", moment.isValid() ? MomentText(moment) : QString()},
        {"Hier wurde zuletzt etwas geaendert:", LastChangeText(verz)},
        {"Ueberschrieben werden:", VerzVerluste(verz, isArchiv).Text()},
    };
    QString inhalt;
    for (const auto& [caption, text] : lines) {
        if (!text.isEmpty()) inhalt += '\n' + MLText(caption) + ' ' + text;
    }
    return inhalt;
}

} // namespace

TOLWKWiederherstellenForm::TOLWKWiederherstellenForm(QWidget* owner, const char* name)
    : TBaseDlgForm(owner, name) {
    setWindowTitle("Wettkampf wiederherstellen");
    TZNGroupbox* group = AddGroup(Items, "gb_Datei", "Datei mit der Daten-Sicherung");
    fld_Dateiname = AddControl<TZNDateiEdit>(group, "fld_Dateiname");
    fld_Dateiname->Extensions = {BackupExt};
    fld_Dateiname->OnChange = [this] { CheckRestoreFile(); };

    QFormLayout* fields = AddFormRows();
    fld_WKBez = AddRow<TZNLabel>(fields, "fld_WKBez", "Bezeichnung");
    fld_WKBez->SetEllipsis(ekEnd);
    fld_aktDatenVerz = AddRow<TZNLabel>(fields, "fld_aktDatenVerz", "Stamm-Ordner");
    fld_aktDatenVerz->SetEllipsis(ekPath);
    fld_aktWKVerz = AddRow<TZNTextEdit>(fields, "fld_aktWKVerz", "Ordner", 0, "Wettkampf-Ordner");
    fld_CreateNewRestoreEvent =
        AddCheckbox(Items, "fld_CreateNewRestoreEvent", "Neuen Wettkampf anlegen");
    fld_CreateNewRestoreEvent->OnClick = [this] { ShowRestoreMode(); };
    lbl_RestoreWarnung = AddControl<TZNLabel>(Items, "lbl_RestoreWarnung");
}

void TOLWKWiederherstellenForm::InitForm() {
    HelpContext = IsArchiv ? 8080 : 1150;
}

// Returns the folder even if its competition is too damaged to be opened.
QString TOLWKWiederherstellenForm::VerzToOverwrite() const {
    return IsArchiv ? AppCfg().LastArchivVerz : OpenOrDamagedWKVerz();
}

QString& TOLWKWiederherstellenForm::LastFile() const {
    return IsArchiv ? AppCfg().LastArchivRestoreFile : AppCfg().LastWKRestoreFile;
}

void TOLWKWiederherstellenForm::InitData() {
    SetWKApp();
    DeleteStaleTempVerze();
    const TAppCfg& cfg = AppCfg();
    fld_CreateNewRestoreEvent->setChecked(true); // the user must choose overwriting each time
    fld_CreateNewRestoreEvent->setEnabled(!VerzToOverwrite().isEmpty());

    QString fileName = LastFile();
    if (fileName.isEmpty()) fileName = IsArchiv ? cfg.LastArchivBackupFile : cfg.LastWKBackupFile;
    if (fileName.isEmpty()) {
        fileName = BackupDefaultVerz();
        // If the user's backup folder doesn't exist, proposes the program's, which has sample
        // backups.
        if (!IsFolder(fileName)) fileName = cfg.GetAutoBackupVerz();
        QDir().mkpath(fileName);
    }
    fld_Dateiname->SetDateinameOrDocuments(fileName);
    ShowRestoreMode();
}

void TOLWKWiederherstellenForm::FreeObjects() {
    DeleteTempVerz();
}

// --- What the dialog shows ---

void TOLWKWiederherstellenForm::ShowRestoreMode() {
    const char* text = nullptr;
    if (IsNew()) {
        text = IsArchiv ? "Wiederherstellung in ein neues Archiv"
                        : "Wiederherstellung in einen neuen Wettkampf";
        ProposeWKVerz();
    } else {
        text = IsArchiv ? "Wiederherstellen ueberschreibt dieses Archiv!"
                        : "Wiederherstellen ueberschreibt diesen Wettkampf!";
        fld_aktWKVerz->setText(QDir(VerzToOverwrite()).dirName());
    }
    fld_aktDatenVerz->setText(
        ToSystemPath(IsNew() ? AppCfg().*Kind().Akt.DatenVerz
                             : QFileInfo(QDir::cleanPath(VerzToOverwrite())).path()));
    fld_aktWKVerz->setEnabled(IsNew());
    ShowTargetWarning(fld_CreateNewRestoreEvent, lbl_RestoreWarnung, text);
}

void TOLWKWiederherstellenForm::ProposeWKVerz() {
    fld_aktWKVerz->setText(RestoreZipOK
                               ? UnusedFolderName(AppCfg().*Kind().Akt.DatenVerz, fld_WKBez->text())
                               : QString());
}

// --- The extracted copy ---

void TOLWKWiederherstellenForm::DeleteTempVerz() {
    WKDaten.reset();
    if (TempVerz.isEmpty()) return;
    CloseAllTables();
    RemoveFromWKsOfLogVerz(TempVerz);
    QDir().rmdir(GetLogVerzName(TempVerz)); // opening the copy has created this folder
    QDir(std::exchange(TempVerz, {})).removeRecursively();
}

// Deletes extracted backups that are over a day old. Another PC may still be using newer ones.
void TOLWKWiederherstellenForm::DeleteStaleTempVerze() {
    const QDateTime yesterday = QDateTime::currentDateTime().addDays(-1);
    const QDir backups(AppCfg().GetAutoBackupVerz());
    for (const QFileInfo& verz : backups.entryInfoList({'*' + InUse}, QDir::Dirs)) {
        if (verz.lastModified() > yesterday) continue;
        TempVerz = verz.filePath();
        DeleteTempVerz();
    }
}

void TOLWKWiederherstellenForm::CheckRestoreFile() {
    DeleteTempVerz();
    RestoreZipOK = false;
    const QString fileName = fld_Dateiname->Dateiname();
    const bool isChosen = FileVerzExists(fileName) && QFileInfo(PathAsOnDisk(fileName)).isFile();
    RestoreZipOK = isChosen && fileName.endsWith(BackupExt, Qt::CaseInsensitive) &&
                   Extract(fileName) && TidyAndTestWKOfApp(TempVerz, WKapp, false);
    fld_WKBez->setText(RestoreZipOK ? LastInspectedWK().Bez
                       : isChosen   ? MLText(InvalidText)
                                    : QString());
    if (IsNew()) ProposeWKVerz();
}

bool TOLWKWiederherstellenForm::Extract(const QString& fileName) {
    try {
        CheckBackupReadable(this, fileName);
        if (!IsZipFile(fileName)) return false;
        TempVerz = UnusedTempVerz();
        ExtractZip(fileName, TempVerz);
        return true;
    } catch (const EFileError& error) {
        // If the backup can be read but an extracted file can't be written, shows the error.
        if (error.FileName != fileName) ShowCurrentException(this);
    } catch (const EAbort&) {
        // The user was already told of the error.
    }
    return false;
}

// --- OK ---

void TOLWKWiederherstellenForm::ValidateData() {
    fld_Dateiname->CheckSourceFile(*this);
    CheckBackupReadable(this, fld_Dateiname->Dateiname());
    // If the backup wasn't extracted when the user chose it, extracts it now.
    if (TempVerz.isEmpty()) {
        const QString ordner = fld_aktWKVerz->text();
        CheckRestoreFile();
        if (!ordner.isEmpty()) fld_aktWKVerz->setText(ordner);
    }
    if (!RestoreZipOK) ShowFehlerAbort(this, InvalidText);
    if (IsNew()) {
        CheckAndSetNewVerz();
    } else {
        RestoreVerz = VerzToOverwrite();
        CloseTablesAndConfirmOverwrite();
    }
    OpenRestoreDaten();
}

void TOLWKWiederherstellenForm::CheckAndSetNewVerz() {
    fld_aktWKVerz->setText(StripNameChars30(fld_aktWKVerz->text()));
    CheckEingabe(fld_aktWKVerz);
    CheckFehler();
    RestoreVerz = WithSlash(AppCfg().*Kind().Akt.DatenVerz) + fld_aktWKVerz->text();
    // A folder that only contains the user's own files can be used.
    if (!FilesMadeByProgram(RestoreVerz).isEmpty()) SetFehler(fld_aktWKVerz, VerzExistsText);
    CheckFehler();
}

void TOLWKWiederherstellenForm::CloseTablesAndConfirmOverwrite() {
    if (TidyAndTestForOtherKind(Kind(), RestoreVerz)) ShowFehlerAbort(this, VerzExistsText);
    const QString inhalt =
        OverwriteDetailsText(fld_Dateiname->Dateiname(), TempVerz, RestoreVerz, IsArchiv);
    CloseAllTables();
    ConfirmIfInUse(this, RestoreVerz);
    const bool isAgreed =
        IsArchiv ? FrageNein(this, "Archiv wiederherstellen",
                             MLText("Das aktuelle Archiv wird mit der Sicherung ueberschrieben.") +
                                 inhalt)
                 : FrageNein(this, "Wettkampf wiederherstellen",
                             MLText("Der aktuelle Wettkampf wird mit der Sicherung "
                                    "ueberschrieben.") +
                                 inhalt);
    if (!isAgreed) Abort();
}

void TOLWKWiederherstellenForm::SaveData() {
    LastFile() = fld_Dateiname->Dateiname();
    AppCfg().WriteAppCfgWKVerz();
    WKDaten.reset();
    try {
        CloseAllTables();
        RestoreBackup(TempVerz, RestoreVerz);
    } catch (...) {
        ShowCurrentException(this);
        ShowFehlerCaptionAbort(this, "Abgebrochen mit Fehler",
                               MLText("Die Daten der Sicherung liegen in diesem Ordner:") + '\n' +
                                   ToSystemPath(PreserveTempVerz(std::exchange(TempVerz, {}))));
    }
    SaveLastVerz(Kind(), AppCfg().*Kind().Akt.DatenVerz, RestoreVerz);
}
