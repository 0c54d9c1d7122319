#include "framework/dialogs/ZNVerzTree.h"

#include "framework/basics/ZNML.h"
#include "framework/controls/look/ZNImageContainer.h"
#include "platform/files/Files.h"

namespace {

// The system's own icons would be read from each file. The model asks in the background, so the
// icons are made before.
class TFileIcons : public QAbstractFileIconProvider {
public:
    QIcon icon(const QFileInfo& file) const override { return file.isDir() ? folder_ : file_; }
    QIcon icon(IconType type) const override { return type == File ? file_ : folder_; }
    // Nobody sees it, but Qt's model only shows a file once it has got a type.
    QString type(const QFileInfo&) const override { return "-"; }

private:
    const QIcon folder_ = ImageModul().imlSonst.Icon(2);
    const QIcon file_ = ImageModul().imlReportButtons.Icon(15);
};

} // namespace

TZNFileModel::TZNFileModel(QDir::Filters filter) {
    static TFileIcons* icons = new TFileIcons; // outlives the reading in the background
    setOptions(DontWatchForChanges);
    setIconProvider(icons);
    setFilter(filter | QDir::NoDotAndDotDot);
    setReadOnly(false);
    Connect(this, &QFileSystemModel::directoryLoaded, this, [this](const QString& folder) {
        reading_.remove(folder);
        if (isDeletePending_) DeleteAfterReading();
    });
    setRootPath({});
}

void TZNFileModel::fetchMore(const QModelIndex& folder) {
    // Qt doesn't tell when it has read the list of disks, which comes first.
    if (folder.isValid() && canFetchMore(folder)) reading_.insert(filePath(folder));
    QFileSystemModel::fetchMore(folder);
}

void TZNFileModel::DeleteAfterReading() {
    isDeletePending_ = true;
    if (reading_.isEmpty()) deleteLater();
}

// The tree renames; Qt's model would tell of failures in a box of its own.
class TZNVerzTree::TDelegate : public QStyledItemDelegate {
public:
    explicit TDelegate(TZNVerzTree* tree) : QStyledItemDelegate(tree), tree_(tree) {}

    void setModelData(QWidget* editor, QAbstractItemModel*,
                      const QModelIndex& index) const override {
        const auto* edit = qobject_cast<QLineEdit*>(editor);
        if (!edit) return;
        // Later, when the editor has closed: the tree is read anew.
        PostCall(tree_, [tree = tree_, verz = tree_->model_->filePath(index),
                         name = edit->text().trimmed()] { tree->Rename(verz, name); });
    }

private:
    TZNVerzTree* tree_;
};

TZNVerzTree::TZNVerzTree(QWidget* parent) : TGuardedArea(parent) {
    setHeaderHidden(true);
    header()->setSectionResizeMode(QHeaderView::ResizeToContents); // deep folders keep their names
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
    // Folders are read and sorted later, and then the selected one moves.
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

// Qt scrolls to the beginning of the column, which a deep folder is far from.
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
    for (int i = 2; QFileInfo::exists(FindPath(Verz() + name)); ++i) {
        name = usual + QString(" (%1)").arg(i);
    }
    const QModelIndex created = model_->mkdir(parent, name);
    if (!created.isValid()) return false;
    expand(parent);
    Select(created);
    edit(created);
    return true;
}

bool TZNVerzTree::EditVerzName() {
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
    if (!isName || !QDir().rename(FindPath(verz), renamed)) return OnRenameFailed(verz);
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
