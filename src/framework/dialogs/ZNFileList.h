// The files of one folder, with its folders in front.
#pragma once

#include "framework/dialogs/ZNVerzTree.h"

class TZNFileList : public TGuardedArea<QTreeView> {
public:
    explicit TZNFileList(QWidget* parent = nullptr);

    // Names such as "*.znb". Files for which the test says no are left out.
    void SetFilter(const QStringList& masks, std::function<bool(const QString& fileName)> shows);
    void Read(); // anew
    void SetVerz(const QString& verz);
    void SelectFile(const QString& fileName); // as soon as it is in the list

    TEvent<QString> OnSelectFile;  // its name; by the user
    TEvent<QString> OnExecuteFile; // with a double click or Enter
    TEvent<QString> OnOpenVerz;    // the same on a folder: its path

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
    QString pendingFile_; // still to be found
    bool isProgramSelecting_ = false;
};
