#include "reports/output/OutputFiles.h"

#include "base/Abort.h"
#include "framework/basics/AllgemeinFiles.h"
#include "framework/config/DefaultFolders.h"
#include "framework/config/QVAppCfg.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/dialogs/BaseDlg.h"
#include "framework/dialogs/ZNDateiEdit.h"
#include "platform/files/Files.h"
#include "reports/window/BaseReport.h"

namespace {

constexpr int LongestForEMail = 94, LongestBeforeStamp = 76;

QString AsFileName(const QString& text) {
    static const QRegularExpression notInNames(R"([\\/:*?"<>|])");
    return QString(text).replace(notInNames, " ").simplified();
}

// Returns the folder of the last output of this kind, or the documents folder if it no longer
// exists.
QString OutputFolder(const QString& extension) {
    const bool isExport = extension == ".csv" || extension == ".xml";
    const QString& verz = isExport ? AppCfg().LastExportVerz : AppCfg().LastPublishVerz;
    return IsFolder(verz) ? WithSlash(ToForwardSlashes(verz)) : DocumentsFolder();
}

// Returns for example "Herbststaffel 2026 - ", or the archive's name for its lists.
QString CompetitionPrefix(const QWidget* report) {
    const auto* list = dynamic_cast<const TBaseReportForm*>(report);
    const QString text = AsFileName(list ? list->WKTitel : QString());
    return text.isEmpty() ? text : text + " - ";
}

} // namespace

bool HasFileName(const QString& path) {
    return !path.isEmpty() && !path.endsWith('/') && !IsFolder(path);
}

QString ProposedFileName(const QWidget* report, const QString& title, const QString& extension) {
    return OutputFolder(extension) + CompetitionPrefix(report) + AsFileName(title) + extension;
}

QString LastOrProposedFile(const QWidget* report, const QString& title, const QString& extension,
                           const QString& lastFile) {
    const QString last = ToForwardSlashes(lastFile);
    // Proposes a new file if the folder is missing: it may have been on a USB stick.
    const bool folderExists = IsFolder(last.left(last.lastIndexOf('/') + 1));
    if (!HasFileName(last) || !folderExists) return ProposedFileName(report, title, extension);
    const QString name = AsFileName(title) + extension;
    if (!last.endsWith(" - " + name)) return lastFile;
    return last.left(last.lastIndexOf('/') + 1) + CompetitionPrefix(report) + name;
}

QString ShortenForEMail(const QString& proposedFile, const QString& title) {
    const QFileInfo file(proposedFile);
    const QString name = AsFileName(title) + '.' + file.suffix();
    const bool isTooLong = proposedFile.size() > LongestBeforeStamp;
    return isTooLong && proposedFile.endsWith(" - " + name) ? WithSlash(file.path()) + name
                                                            : proposedFile;
}

QString NumberedFileName(const QString& mainFileName, int number) {
    QString name = ToForwardSlashes(mainFileName);
    const qsizetype dot = name.lastIndexOf('.');
    const qsizetype end = dot > name.lastIndexOf('/') ? dot : name.size();
    return name.insert(end, '_' + QString::number(number).rightJustified(4, '0'));
}

QStringList FindNumberedFiles(const QString& mainFileName, int first) {
    QStringList files;
    for (int number = first;; ++number) {
        const QString name = PathAsOnDisk(NumberedFileName(mainFileName, number));
        if (!QFileInfo(name).isFile()) return files;
        files += name;
    }
}

void DeleteNumberedFiles(const QString& mainFileName, int first) {
    QStringList files = FindNumberedFiles(mainFileName, first);
    // Begins with the last file, so that a failed deletion leaves no gap in the numbers.
    while (!files.isEmpty()) {
        QFile file(files.takeLast());
        if (file.remove()) continue;
        throw EFileError("Datei konnte nicht geloescht werden", file.fileName(),
                         file.errorString());
    }
}

void CheckEMailDateinameLength(TBaseDlgForm& dialog, TZNDateiEdit& edit, bool uniqueFileNames) {
    if (edit.Dateiname().size() > (uniqueFileNames ? LongestBeforeStamp : LongestForEMail)) {
        dialog.SetFehler(&edit, "Ordner-/Dateiname zu lang");
    }
}

bool ConfirmOverwrite(QWidget* owner, const QString& caption, const QStringList& files) {
    QStringList present = files;
    present.removeIf([](const QString& name) { return !QFileInfo(PathAsOnDisk(name)).isFile(); });
    if (present.isEmpty()) return true;
    QString text = MLText("Diese Datei gibt es schon:") + '\n' + ToSystemPath(present.takeFirst());
    if (!present.isEmpty()) {
        text += '\n' + MLText("Weitere Dateien dieser Ausgabe: %1").arg(present.size());
    }
    return FrageNein(owner, caption, text + '\n' + MLText("Ueberschreiben?"));
}

void CheckFehlerAndConfirmOverwrite(TBaseDlgForm& dialog, const QStringList& files) {
    dialog.CheckFehler();
    if (!ConfirmOverwrite(&dialog, dialog.windowTitle(), files)) Abort();
}
