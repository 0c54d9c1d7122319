// A tree with the folders of all disks.
//
// It reads each folder once, and later shows only changes that the user makes in the tree. It
// doesn't watch folders, because some systems can't rename a watched folder.
#pragma once

#include "framework/controls/forms/Event.h"
#include "framework/controls/forms/GuardedWidget.h"

#include <QFileSystemModel>

// Qt's model of files and folders, which reads them in its own thread. The destructor would wait
// for a network share that doesn't answer, so an unneeded model deletes itself after its thread has
// finished.
class TZNFileModel : public QFileSystemModel {
public:
    explicit TZNFileModel(QDir::Filters filter);

    void DeleteSelfAfterReading();
    void fetchMore(const QModelIndex& folder) override;

private:
    QSet<QString> reading_;
    bool isDeletePending_ = false;
};

struct TFileModelDeleter {
    void operator()(TZNFileModel* model) const { model->DeleteSelfAfterReading(); }
};
using TFileModelPtr = std::unique_ptr<TZNFileModel, TFileModelDeleter>;

class TZNVerzTree : public TGuardedArea<QTreeView> {
public:
    explicit TZNVerzTree(QWidget* parent = nullptr);

    void Read();          // reads the disks again
    QString Verz() const; // empty if no folder is selected
    void SetVerz(const QString& verz);

    // Create a folder in the selected one, or rename the selected one. The user types the name in
    // the tree. Both return false if no folder is selected or it can't be changed.
    bool CreateVerz();
    bool StartRenaming();
    bool IsEditing() const { return state() == EditingState; }

    TEvent<> OnSelect;              // the user has selected a folder
    TEvent<QPoint> OnContextMenu;   // the place for the menu, below the clicked folder
    TEvent<QString> OnRenameFailed; // the folder's path

    void scrollTo(const QModelIndex& folder, ScrollHint hint = EnsureVisible) override;

protected:
    bool ViewportEvent(QEvent* e) override;
    void ContextMenuEvent(QContextMenuEvent* e) override;

private:
    class TDelegate;
    void Rename(const QString& verz, const QString& name);
    void Select(const QModelIndex& folder);

    TFileModelPtr model_;
    bool isProgramSelecting_ = false;
    bool hasUserScrolled_ = false; // the user has scrolled or clicked since SetVerz()
};
