// Short ways to where people keep their files: their home folder, their documents and the drives.
#pragma once

#include "framework/controls/ZNListbox.h"

class TZNFolderShortcuts : public TZNListbox {
public:
    explicit TZNFolderShortcuts(QWidget* parent = nullptr);

    void Read(); // sticks come and go

    TEvent<QString> OnSelect; // the folder, with "/" at its end

protected:
    void KeyPressEvent(QKeyEvent* e) override;

private:
    void Add(const QString& caption, const QString& folder);
    void AddDrives();
    void Choose(const QListWidgetItem* place);
};
