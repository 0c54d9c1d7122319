#include "reports/output/OutputFiles.h"

#include "framework/dialogs/BaseDlg.h"
#include "framework/dialogs/ZNDateiEdit.h"
#include "platform/Files.h"

QString NumberedFileName(const QString& mainFileName, int number) {
    QString name = NormalizePath(mainFileName);
    const qsizetype dot = name.lastIndexOf('.');
    const qsizetype end = dot > name.lastIndexOf('/') ? dot : name.size();
    return name.insert(end, '_' + QString::number(number).rightJustified(4, '0'));
}

void DeleteNumberedFiles(const QString& mainFileName, int first) {
    QStringList files;
    for (int number = first;; ++number) {
        const QString name = FindPath(NumberedFileName(mainFileName, number));
        if (!QFileInfo(name).isFile()) break;
        files.prepend(name);
    }
    // From the last one on: what a failure leaves is still a row, and is found the next time.
    for (const QString& name : files) {
        QFile file(name);
        if (file.remove()) continue;
        throw EFileError("Datei konnte nicht geloescht werden", name, file.errorString());
    }
}

void CheckEMailDateiname(TBaseDlgForm& dialog, TZNDateiEdit& edit, bool uniqueFileNames) {
    constexpr int Longest = 94, LongestBeforeStamp = 76;
    if (edit.Dateiname().size() > (uniqueFileNames ? LongestBeforeStamp : Longest)) {
        dialog.SetFehler(&edit, "Ordner-/Dateiname zu lang");
    }
}
