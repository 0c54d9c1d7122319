// A list of the files in a folder, with its subfolders in front.
#pragma once

#include "framework/dialogs/ZNVerzTree.h"

class TZNFileList : public TGuardedArea<QTreeView> {
public:
    explicit TZNFileList(QWidget* parent = nullptr);

    // Masks are patterns such as "*.znb". Files for which fileFilter returns false are left out.
    void SetFilter(const QStringList& masks,
                   std::function<bool(const QString& fileName)> fileFilter);
    void Read(); // reads the files again
    void SetVerz(const QString& verz);
    void SelectFile(const QString& fileName); // also if the folder is still being read

    TEvent<QString> OnSelectFile;
    TEvent<QString> OnExecuteFile; // by a double click or Enter
    TEvent<QString> OnOpenVerz;    // a folder's path, by a double click or Enter

protected:
    void KeyPressEvent(QKeyEvent* e) override;

private:
    class TShownFiles;
    void Execute(const QModelIndex& item);
    void SelectPendingFile();

    TFileModelPtr model_;
    TShownFiles* shown_ = nullptr;
    QStringList masks_;
    std::function<bool(const QString&)> fileFilter_;
    QString pendingFile_; // to be selected as soon as it has been read
    bool isProgramSelecting_ = false;
};
