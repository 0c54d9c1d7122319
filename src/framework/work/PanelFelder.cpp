#include "framework/work/PanelFelder.h"

#include "framework/controls/EnterKey.h"
#include "framework/controls/ZNSimpleControls.h"

namespace {

constexpr int Spacing = 4;
constexpr int NumberLength = 7;

} // namespace

QFormLayout* AddFieldRows(TZNGroupbox* group) {
    auto* rows = new QFormLayout;
    rows->setHorizontalSpacing(2 * Spacing);
    rows->setVerticalSpacing(Spacing);
    rows->setLabelAlignment(Qt::AlignLeft | Qt::AlignVCenter);
    rows->setFieldGrowthPolicy(QFormLayout::AllNonFixedFieldsGrow);
    group->Items->addLayout(rows);
    return rows;
}

void TPanelFelder::Add(TZNGroupbox* group, const QByteArray& name,
                       const std::vector<TFeld>& fields) {
    QFormLayout* rows = AddFieldRows(group);
    for (const TFeld& field : fields) {
        TZNCustomEdit* edit = nullptr;
        if (field.IsNumber) {
            edit = new TZNIntegerEdit;
            edit->MaxLength = NumberLength;
        } else {
            edit = new TZNTextEdit;
        }
        Named((name + field.Name).constData(), edit);
        edit->OnChange = [this] { OnTyped(); };
        edit->OnKeyDown = [this](QKeyEvent* e, bool& handled) {
            if (e->key() == Qt::Key_Escape) OnEscape(handled);
            if (!IsEnter(*e)) return;
            handled = true;
            if (!e->isAutoRepeat()) OnEnter();
        };
        rows->addRow(new TZNLabel(field.Caption), edit);
        edits_[field.Name] = edit;
    }
}

void TPanelFelder::Clear() {
    for (const auto& [field, edit] : edits_) edit->setText({});
    shown_.clear();
}

void TPanelFelder::Show(const TDataSet& table) {
    for (const auto& [field, edit] : edits_) {
        const QString text = table.FieldByName(field).AsString();
        edit->setText(text);
        shown_[field] = text.trimmed();
    }
}

void TPanelFelder::SetMaxLengths(const TDataSet& table) {
    for (const auto& [field, edit] : edits_) {
        const TField& limit = table.FieldByName(field);
        if (IsTextField(limit.DataType())) edit->MaxLength = limit.Size();
    }
}

TFeldTexte TPanelFelder::Texts() const {
    TFeldTexte texts;
    for (const auto& [field, edit] : edits_) {
        const auto shown = shown_.find(field);
        texts[field] = {edit->text().trimmed(), shown == shown_.end() ? QString() : shown->second};
    }
    return texts;
}

TZNGraphicButton* AddCloseButtonRow(TZNFoldPanel* panel, const char* name, const QString& hint,
                                    QWidget* first) {
    auto* row = new QHBoxLayout;
    if (first) row->addWidget(first);
    row->addStretch(1);
    auto* button = Named(name, new TZNGraphicButton);
    button->setToolTip(hint);
    button->SetImage(&ImageModul().imlEditButtons, 3);
    button->setFocusPolicy(Qt::NoFocus);
    row->addWidget(button);
    panel->Items->addLayout(row);
    return button;
}

QVBoxLayout* AddScrollArea(TZNFoldPanel* panel) {
    auto* box = new TZNScrollbox;
    auto* content = new QWidget;
    auto* items = new QVBoxLayout(content);
    items->setContentsMargins(0, 0, 0, 0);
    items->setSpacing(Spacing);
    box->setWidget(content);
    box->setWidgetResizable(true);
    panel->Items->addWidget(box, 1);
    return items;
}
