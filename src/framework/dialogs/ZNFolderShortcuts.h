// Lists the places where users keep their files: home folder, documents and drives.
#pragma once

#include "framework/controls/ZNListbox.h"

class TZNFolderShortcuts : public TZNListbox {
public:
    explicit TZNFolderShortcuts(QWidget* parent = nullptr);

    void Read(); // reads the drives again

    TEvent<QString> OnSelect; // the folder's path, with "/" at its end

protected:
    void KeyPressEvent(QKeyEvent* e) override;

private:
    void Add(const QString& caption, const QString& folder);
    void AddDrives();
    void Choose(const QListWidgetItem* place);
};
