/*
 * Fills a list with folders and reports the chosen one through OnSelect, after a click or Enter.
 * Each entry carries its path as user data, so the caption can be any text. The list stays empty
 * until Read() is called.
 */
#include "framework/dialogs/ZNFolderShortcuts.h"

#include "framework/basics/ZNML.h"
#include "framework/config/DefaultFolders.h"
#include "framework/controls/EnterKey.h"
#include "framework/controls/look/ZNImageContainer.h"
#include "platform/files/Files.h"
#include "platform/files/Mounts.h"

namespace {

constexpr int FolderImage = 2;
constexpr int LongestList = 5; // entries; a longer list scrolls

} // namespace

TZNFolderShortcuts::TZNFolderShortcuts(QWidget* parent) : TZNListbox(parent) {
    Connect(this, &QListWidget::itemClicked, this,
            [this](const QListWidgetItem* place) { Choose(place); });
}

void TZNFolderShortcuts::Read() {
    clear();
    const QString home = WithSlash(QDir::homePath());
    Add(MLText("Persoenlicher Ordner"), home);
    // Where both are the same folder, one entry is enough.
    if (DocumentsFolder() != home) Add(MLText("Dokumente"), DocumentsFolder());
    AddDrives();
    const int rows = std::min(count(), LongestList);
    // Fits the height to the rows, so 3 entries take 3 rows and 8 entries take 5. Row 0 exists,
    // because the home folder has been added.
    setFixedHeight(rows * sizeHintForRow(0) + 2 * frameWidth() + 2);
}

void TZNFolderShortcuts::AddDrives() {
    for (const QFileInfo& drive : QDir::drives()) {
        Add(ToSystemPath(drive.absoluteFilePath()), drive.absoluteFilePath());
    }
    // The caption is the last part of the path: "/media/usb" becomes "usb".
    for (const QString& drive : UserMounts()) Add(drive.section('/', -1), drive);
}

void TZNFolderShortcuts::Add(const QString& caption, const QString& folder) {
    auto* place = new QListWidgetItem(ImageModul().imlSonst.Icon(FolderImage), caption, this);
    place->setData(Qt::UserRole, WithSlash(folder));
    place->setToolTip(ToSystemPath(folder));
}

void TZNFolderShortcuts::Choose(const QListWidgetItem* place) {
    // There is no current item if Enter is pressed before one was selected.
    if (place) OnSelect(place->data(Qt::UserRole).toString());
}

void TZNFolderShortcuts::KeyPressEvent(QKeyEvent* e) {
    if (IsEnter(*e)) return Choose(currentItem());
    TZNListbox::KeyPressEvent(e);
}
