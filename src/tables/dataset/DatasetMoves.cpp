// Moving from record to record, and the filter, order and master of a dataset.
#include "tables/dataset/Dataset.h"

// --- Moving ---

bool TDataSet::IsEmpty() const {
    CheckActive();
    return !hasRecord_;
}

int TDataSet::RecordCount() const {
    CheckActive();
    return store_->RecordCount();
}

int TDataSet::RecNo() {
    CheckActive();
    const TRecord* record = CurrentRecord();
    return record ? store_->RecNo(*record->Stored) : 0;
}

// Call it when another record has become active, or none is left.
void TDataSet::HandleRecordChange(bool found, TDataChange change) {
    hasRecord_ = found;
    active_.IsCalculated = false;
    ++moves_;
    Notify(change);
    if (state_ == dsBrowse) Fire(AfterScroll);
}

void TDataSet::First() {
    if (!PrepareScroll()) return;
    const bool found = store_->First(*active_.Stored);
    bof_ = true;
    eof_ = !found;
    HandleRecordChange(found, dcPosition);
}

void TDataSet::Last() {
    if (!PrepareScroll()) return;
    const bool found = store_->Last(*active_.Stored);
    eof_ = true;
    bof_ = !found;
    HandleRecordChange(found, dcPosition);
}

int TDataSet::MoveBy(int distance) {
    PostPendingEdit();
    if (distance == 0 || (distance > 0 ? eof_ : bof_)) return 0;
    Fire(BeforeScroll);
    if (state_ != dsBrowse) return 0;
    const int moved = store_->MoveBy(*active_.Stored, distance);
    const bool isAtEnd = moved < std::abs(distance);
    eof_ = isAtEnd && distance > 0;
    bof_ = isAtEnd && distance < 0;
    if (moved > 0) HandleRecordChange(true, dcPosition);
    return moved;
}

bool TDataSet::PrepareScroll() {
    PostPendingEdit();
    Fire(BeforeScroll);
    return state_ == dsBrowse;
}

bool TDataSet::MoveWithEvents(const std::function<bool(TStoreRecord&)>& findRecord) {
    if (!PrepareScroll() || !findRecord(*active_.Stored)) return false;
    bof_ = eof_ = false;
    HandleRecordChange(true, dcPosition);
    return true;
}

// Reads the active record again. If it is gone, its neighbour becomes active.
void TDataSet::RereadActiveOrNeighbour() {
    TRecordStore::TReread found = TRecordStore::rrNone;
    if (hasRecord_) {
        found = store_->ReadSameOrNeighbour(*active_.Stored);
    } else if (store_->First(*active_.Stored)) {
        found = TRecordStore::rrNeighbour;
    }
    hasRecord_ = found != TRecordStore::rrNone;
    if (found != TRecordStore::rrSame) ++moves_;
    active_.IsCalculated = false;
    bof_ = eof_ = !hasRecord_;
}

void TDataSet::RereadActiveAndNotify() {
    RereadActiveOrNeighbour();
    Notify(dcRecords);
}

// --- Bookmarks ---

TBookmark TDataSet::GetBookmark() {
    CheckActive();
    const TRecord* record = CurrentRecord();
    return record && state_ != dsInsert ? store_->GetBookmark(*record->Stored) : TBookmark();
}

bool TDataSet::BookmarkValid(const TBookmark& bookmark) const {
    return Active() && !bookmark.isEmpty() &&
           store_->GotoBookmark(*store_->CreateRecordBuffer(), bookmark);
}

void TDataSet::GotoBookmark(const TBookmark& bookmark) {
    if (bookmark.isEmpty()) return;
    const bool found = MoveWithEvents(
        [&](TStoreRecord& record) { return store_->GotoBookmark(record, bookmark); });
    if (!found && Active()) Raise("Der Datensatz ist nicht mehr vorhanden");
}

int TDataSet::CompareBookmarks(const TBookmark& a, const TBookmark& b) const {
    if (a.isEmpty() || b.isEmpty()) return a.isEmpty() - b.isEmpty();
    CheckActive();
    return store_->CompareBookmarks(a, b);
}

// --- Finding ---

// A search in the form that the store needs.
struct TDataSet::TSearch {
    std::vector<int> Fields;
    QVariantList Values;
    bool IsPossible = true; // false if a value is too large for its field: no record can have it
};

TDataSet::TSearch TDataSet::PrepareSearch(const QString& keyFields, const QVariant& keyValues,
                                          TLocateOptions options) const {
    CheckActive();
    const std::vector<TField*> fields = FieldList(keyFields);
    if (fields.empty()) Raise("No fields specified for locate");
    if (fields.size() > 128) Raise("Too many fields for locate");
    const bool isList = keyValues.typeId() == QMetaType::QVariantList ||
                        keyValues.typeId() == QMetaType::QStringList;
    const QVariantList values = isList ? keyValues.toList() : QVariantList{keyValues};
    if (values.size() != static_cast<qsizetype>(fields.size())) {
        Raise(QString("Für die Suche nach '%1' fehlen Werte").arg(keyFields));
    }

    TSearch search;
    for (std::size_t i = 0; i < fields.size(); ++i) {
        TFieldDef def = fields[i]->Def();
        if (IsBlobField(def.DataType)) {
            Raise(QString("Blob field '%1' not allowed in locate or lookup").arg(def.Name));
        }
        if (fields[i]->FieldNo() == 0) RaiseNoField(def.Name);
        // A partial key keeps its trailing blank: "von " must not find "Vonlanthen".
        if (options.testFlag(loPartialKey) && def.DataType == ftString) def.DataType = ftFixedChar;
        search.Fields.push_back(fields[i]->FieldNo() - 1);
        try {
            search.Values.append(ToFieldValue(def, values[static_cast<qsizetype>(i)]));
        } catch (const EDatabaseError&) {
            search.IsPossible = false;
        }
    }
    return search;
}

bool TDataSet::Locate(const QString& keyFields, const QVariant& keyValues, TLocateOptions options) {
    const TSearch search = PrepareSearch(keyFields, keyValues, options);
    return MoveWithEvents([&](TStoreRecord& record) {
        return search.IsPossible && store_->Locate(record, search.Fields, search.Values, options);
    });
}

QVariant TDataSet::Lookup(const QString& keyFields, const QVariant& keyValues,
                          const QString& resultFields) {
    const TSearch search = PrepareSearch(keyFields, keyValues, {});
    const std::vector<TField*> results = FieldList(resultFields);
    TRecord record = CreateRecordBuffer();
    if (!search.IsPossible || !store_->Locate(*record.Stored, search.Fields, search.Values, {})) {
        return {};
    }
    if (results.size() == 1) return FieldValue(*results[0], record);
    QVariantList values;
    for (const TField* field : results) values.append(FieldValue(*field, record));
    return values;
}

void TDataSet::FindNearest(const QVariantList& keyValues) {
    CheckActive();
    const QVariantList values = ToIndexValues(keyValues);
    MoveWithEvents([&](TStoreRecord& record) { return store_->FindNearest(record, values); });
}

// Converts values to the types of the first index fields.
QVariantList TDataSet::ToIndexValues(const QVariantList& values) const {
    const std::vector<int> fields = store_->IndexFields();
    if (values.size() > static_cast<qsizetype>(fields.size())) {
        Raise("No fields defined for the current index");
    }
    QVariantList result;
    for (qsizetype i = 0; i < values.size(); ++i) {
        const int field = fields[static_cast<std::size_t>(i)];
        result.append(ToFieldValue(fields_[static_cast<std::size_t>(field)]->Def(), values[i]));
    }
    return result;
}

// --- Filter ---

void TDataSet::SetFilter(const QString& text) {
    TStoreFilter filter = filter_;
    filter.Text = text;
    ChangeFilter(filter, onFilterRecord_, filtered_);
}

void TDataSet::SetFilterOptions(TFilterOptions options) {
    TStoreFilter filter = filter_;
    filter.Options = options;
    ChangeFilter(filter, onFilterRecord_, filtered_);
}

void TDataSet::SetOnFilterRecord(TFilterRecordEvent event) {
    ChangeFilter(filter_, event, filtered_);
}

void TDataSet::SetFiltered(bool filtered) {
    ChangeFilter(filter_, onFilterRecord_, filtered);
}

// If the new filter is invalid, the former one still applies.
void TDataSet::ChangeFilter(const TStoreFilter& filter, const TFilterRecordEvent& event,
                            bool filtered) {
    const bool isShown = Active() && (filtered || filtered_);
    if (isShown) {
        if (!PrepareScroll()) return;
        ApplyFilter(filter, event, filtered);
    }
    filter_ = filter;
    onFilterRecord_ = event;
    filtered_ = filtered;
    if (isShown) ResetToFirstRecord();
}

void TDataSet::ApplyFilter(const TStoreFilter& filter, const TFilterRecordEvent& event,
                           bool filtered) {
    filterFailed_ = false;
    if (!filtered) {
        store_->SetFilter({});
        return;
    }
    TStoreFilter complete = filter;
    if (event) {
        complete.Accept = [this, event](const TStoreRecord& record) {
            return PassesFilterEvent(event, record);
        };
    }
    store_->SetFilter(complete);
}

TDataSet::TSelection TDataSet::ExchangeSelection(const TSelection& selection) {
    return {std::exchange(filter_, selection.Filter), std::exchange(filtered_, selection.Filtered),
            std::exchange(masterFields_, selection.MasterFields),
            std::exchange(masterValues_, selection.MasterValues)};
}

void TDataSet::ResetToFirstRecord() {
    const bool found = store_->First(*active_.Stored);
    bof_ = true;
    eof_ = !found;
    HandleRecordChange(found, dcRecords);
}

// --- Order ---

void TDataSet::SetIndexName(const QString& name) {
    SetIndex(name, false);
}

void TDataSet::SetIndexFieldNames(const QString& fields) {
    SetIndex(fields, !fields.isEmpty());
}

void TDataSet::SetIndex(const QString& nameOrFields, bool isFields) {
    if (Active()) PostPendingEdit();
    if (nameOrFields != index_ || isFields != isIndexFields_) ApplyIndex(nameOrFields, isFields);
}

void TDataSet::ApplyIndex(const QString& nameOrFields, bool isFields) {
    if (Active()) store_->SetIndexAndResetRange(nameOrFields, isFields);
    index_ = nameOrFields;
    isIndexFields_ = isFields;
    if (!Active()) return;
    masterValues_ = ToIndexValues(MasterValues());
    if (!masterValues_.isEmpty()) store_->SetRange(masterValues_, masterValues_);
    RereadActiveAndNotify();
}

// --- Master ---

void TDataSet::SetMasterSource(TDataSet* master) {
    LinkMaster(master);
    FilterByMasterValues();
}

void TDataSet::LinkMaster(TDataSet* master) {
    for (const TDataSet* next = master; next; next = next->master_) {
        if (next == this) Raise("Circular data links are not allowed");
    }
    if (master_) std::erase(master_->details_, this);
    master_ = master;
    if (master_) master_->details_.push_back(this);
}

void TDataSet::SetMasterFields(const QString& fields) {
    masterFields_ = fields;
    FilterByMasterValues();
}

QVariantList TDataSet::MasterValues() const {
    QVariantList values;
    if (!master_ || !master_->Active()) return values;
    for (const TField* field : master_->FieldList(masterFields_)) values.append(field->Value());
    return values;
}

void TDataSet::FilterByMasterValues() {
    if (!Active()) return;
    const QVariantList values = ToIndexValues(MasterValues());
    if (values == masterValues_ || !PrepareScroll()) return;
    store_->SetRange(values, values);
    masterValues_ = values;
    ResetToFirstRecord();
}

void TDataSet::CopyMasterValuesTo(TStoreRecord& record) const {
    const std::vector<int> fields = store_->IndexFields();
    for (qsizetype i = 0; i < masterValues_.size(); ++i) {
        record.SetValue(fields[static_cast<std::size_t>(i)], masterValues_[i]);
    }
}
