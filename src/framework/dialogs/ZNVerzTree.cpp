#include "framework/dialogs/ZNVerzTree.h"

#include "framework/basics/ZNML.h"
#include "framework/controls/look/ZNImageContainer.h"
#include "platform/files/Files.h"

namespace {

// Has one icon for all files and one for all folders, since the system's icons would be read from
// each file. Creates both beforehand, since Qt's model asks for them in its own thread.
class TFileIcons : public QAbstractFileIconProvider {
public:
    QIcon icon(const QFileInfo& file) const override { return file.isDir() ? folder_ : file_; }
    QIcon icon(IconType type) const override { return type == File ? file_ : folder_; }
    // The type isn't shown anywhere, but Qt's model shows a file only if it has one.
    QString type(const QFileInfo&) const override { return "-"; }

private:
    const QIcon folder_ = ImageModul().imlSonst.Icon(2);
    const QIcon file_ = ImageModul().imlReportButtons.Icon(15);
};

} // namespace

TZNFileModel::TZNFileModel(QDir::Filters filter) {
    // This object is never deleted, because a model's thread may still use it.
    static TFileIcons* icons = new TFileIcons;
    setOptions(DontWatchForChanges);
    setIconProvider(icons);
    setFilter(filter | QDir::NoDotAndDotDot);
    setReadOnly(false);
    Connect(this, &QFileSystemModel::directoryLoaded, this, [this](const QString& folder) {
        reading_.remove(folder);
        if (isDeletePending_) DeleteSelfAfterReading();
    });
    setRootPath({});
}

void TZNFileModel::fetchMore(const QModelIndex& folder) {
    // Ignores the list of disks (invalid index): Qt sends no signal when it has been read.
    if (folder.isValid() && canFetchMore(folder)) reading_.insert(filePath(folder));
    QFileSystemModel::fetchMore(folder);
}

void TZNFileModel::DeleteSelfAfterReading() {
    isDeletePending_ = true;
    if (reading_.isEmpty()) deleteLater();
}

// Lets the tree rename folders, since Qt's model would show errors in its own message box.
class TZNVerzTree::TDelegate : public QStyledItemDelegate {
public:
    explicit TDelegate(TZNVerzTree* tree) : QStyledItemDelegate(tree), tree_(tree) {}

    void setModelData(QWidget* editor, QAbstractItemModel*,
                      const QModelIndex& index) const override {
        const auto* edit = qobject_cast<QLineEdit*>(editor);
        if (!edit) return;
        // Renames after the editor has closed, because renaming reads the tree again.
        PostCall(tree_, [tree = tree_, verz = tree_->model_->filePath(index),
                         name = edit->text().trimmed()] { tree->Rename(verz, name); });
    }

private:
    TZNVerzTree* tree_;
};

TZNVerzTree::TZNVerzTree(QWidget* parent) : TGuardedArea(parent) {
    setHeaderHidden(true);
    // Makes the column as wide as needed, so that the names of deep folders aren't cut off.
    header()->setSectionResizeMode(QHeaderView::ResizeToContents);
    header()->setStretchLastSection(false);
    setEditTriggers(NoEditTriggers);
    setUniformRowHeights(true);
    setItemDelegate(new TDelegate(this));
}

void TZNVerzTree::Read() {
    const QScopedValueRollback following(isProgramSelecting_, true);
    model_.reset(new TZNFileModel(QDir::AllDirs | QDir::Drives));
    setModel(model_.get());
    for (int column = 1; column < model_->columnCount(); ++column) hideColumn(column);
    Connect(selectionModel(), &QItemSelectionModel::currentChanged, this, [this] {
        if (!isProgramSelecting_) OnSelect();
    });
    // Scrolls to the selected folder again, because Qt reads and sorts folders in the background.
    Connect(model_.get(), &QAbstractItemModel::layoutChanged, this, [this] {
        if (!hasUserScrolled_) scrollTo(currentIndex());
    });
}

QString TZNVerzTree::Verz() const {
    return currentIndex().isValid() ? WithSlash(model_->filePath(currentIndex())) : QString();
}

void TZNVerzTree::SetVerz(const QString& verz) {
    const QScopedValueRollback following(isProgramSelecting_, true);
    hasUserScrolled_ = false;
    Select(model_->index(verz));
}

bool TZNVerzTree::ViewportEvent(QEvent* e) {
    hasUserScrolled_ =
        hasUserScrolled_ || e->type() == QEvent::MouseButtonPress || e->type() == QEvent::Wheel;
    return TGuardedArea::ViewportEvent(e);
}

// Also scrolls right to deep folders. Qt only scrolls to the beginning of the column.
void TZNVerzTree::scrollTo(const QModelIndex& folder, ScrollHint hint) {
    const int before = horizontalScrollBar()->value();
    TGuardedArea::scrollTo(folder, hint);
    if (!folder.isValid()) return;
    resizeColumnToContents(0);
    updateGeometries();
    horizontalScrollBar()->setValue(before);
    const int left = visualRect(folder).left();
    const int beyond = left + sizeHintForIndex(folder).width() - viewport()->width();
    horizontalScrollBar()->setValue(before + std::min(left, std::max(beyond, 0)));
}

void TZNVerzTree::Select(const QModelIndex& folder) {
    setCurrentIndex(folder);
    scrollTo(folder);
}

// --- Changing folders ---

bool TZNVerzTree::CreateVerz() {
    const QModelIndex parent = currentIndex();
    if (!parent.isValid()) return false;
    const QString usual = MLText("Neuer Ordner");
    QString name = usual;
    for (int i = 2; QFileInfo::exists(PathAsOnDisk(Verz() + name)); ++i) {
        name = usual + QString(" (%1)").arg(i);
    }
    const QModelIndex created = model_->mkdir(parent, name);
    if (!created.isValid()) return false;
    expand(parent);
    Select(created);
    edit(created);
    return true;
}

bool TZNVerzTree::StartRenaming() {
    const QModelIndex folder = currentIndex();
    const bool canRename = folder.isValid() && (model_->flags(folder) & Qt::ItemIsEditable);
    if (canRename) edit(folder);
    return canRename;
}

void TZNVerzTree::Rename(const QString& verz, const QString& name) {
    const QFileInfo folder(verz);
    if (name.isEmpty() || name == folder.fileName()) return;
    const QString renamed = WithSlash(folder.path()) + name;
    const bool isName = !name.contains('/') && !name.contains('\\');
    if (!isName || !QDir().rename(PathAsOnDisk(verz), renamed)) return OnRenameFailed(verz);
    Read();
    SetVerz(WithSlash(renamed));
    OnSelect();
}

void TZNVerzTree::ContextMenuEvent(QContextMenuEvent* e) {
    const bool byMouse = e->reason() == QContextMenuEvent::Mouse;
    const QModelIndex folder = byMouse ? indexAt(e->pos()) : currentIndex();
    if (!folder.isValid()) return;
    setCurrentIndex(folder);
    const QRect item = visualRect(folder);
    const int x = byMouse ? e->pos().x() : item.left();
    OnContextMenu(viewport()->mapTo(window(), QPoint(x, item.bottom() + 1)));
}
