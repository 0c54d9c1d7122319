/*
 * Translates index definitions between the engine's records, which refer to fields by number, and
 * a form for the program with field names joined by ";". The constructor reads such a record and
 * ToEngine() writes one, both with the help of the table's field definitions. SetDescFields() and
 * SetOptions() together keep one rule: ixDescending is set exactly when descFields_ isn't empty.
 * The searches by fields compare the joined names as text, so blanks and order count.
 */
#include "tables/engine/KarteiIndexDefs.h"

#include "engine/support/errors/EngineError.h"
#include "tables/dataset/AnsiText.h"

using namespace kartei;

namespace {

// Doubled or trailing separators add no name: "Name; Vorname;" gives "Name" and "Vorname".
QStringList SplitNames(const QString& fields) {
    QStringList names;
    for (const QString& name : fields.split(';', Qt::SkipEmptyParts)) names.append(name.trimmed());
    return names;
}

bool IsSameName(const QString& a, const QString& b) {
    return a.compare(b, Qt::CaseInsensitive) == 0;
}

int FieldNumber(const QString& name, const TKarteiFieldDefs& fields) {
    if (IsSameName(name, RecordIDFieldName)) return RecordIDFieldNum;
    if (IsSameName(name, RecordHashFieldName)) return RecordHashFieldNum;
    return fields.Find(name).FieldNo;
}

// Returns an empty name if `fields` lacks the field.
QString FieldName(int number, const TKarteiFieldDefs& fields) {
    if (number == RecordIDFieldNum) return RecordIDFieldName;
    if (number == RecordHashFieldNum) return RecordHashFieldName;
    const TKarteiFieldDef* def = fields.FindByNo(number);
    return def ? def->Name : QString();
}

} // namespace

TKarteiIndexDef::TKarteiIndexDef(const TKarteiIndexDefinition& definition, int position,
                                 const TKarteiFieldDefs& fields)
    : Name(FromAnsi(definition.IndexName)),
      Compression(static_cast<TIndexCompression>(definition.KeyCompressionType)),
      NoKeyStatistics(definition.NoKeyStatistics) {
    QStringList names, descending;
    // Limits the stored count, so that a larger one can't lead past MaxKeyFieldCount entries.
    for (int i = 0; i < std::min<int>(definition.KeyFieldCount, MaxKeyFieldCount); ++i) {
        const QString name = FieldName(definition.KeyFields[i], fields);
        if (name.isEmpty()) continue;
        names.append(name);
        if (definition.KeyDescendingFields[i]) descending.append(name);
    }
    Fields = names.join(';');
    options_.setFlag(ixPrimary, position == PrimaryIndexPos);
    options_.setFlag(ixUnique, definition.KeyUnique);
    options_.setFlag(ixCaseInsensitive, definition.KeyCaseInsensitive);
    // The record's KeyDescending isn't read: ixDescending follows from the names collected above.
    SetDescFields(descending.join(';'));
}

TKarteiIndexDefinition TKarteiIndexDef::ToEngine(const TKarteiFieldDefs& fields) const {
    const QStringList names = SplitNames(Fields);
    // Must come before the loop below, which fills KeyFields without checking the index.
    if (names.size() > MaxKeyFieldCount) {
        RaiseError(KARTEI_INVALIDIDXDESC, {.IndexName = ToAnsi(Name)});
    }
    TKarteiIndexDefinition definition;
    definition.IndexName = ToAnsi(Name);
    definition.KeyDescending = options_.testFlag(ixDescending);
    definition.KeyCaseInsensitive = options_.testFlag(ixCaseInsensitive);
    definition.KeyUnique = options_.testFlag(ixUnique);
    definition.KeyCompressionType = Compression;
    definition.NoKeyStatistics = NoKeyStatistics;
    for (const QString& name : names) {
        definition.KeyFields[definition.KeyFieldCount++] =
            static_cast<std::uint16_t>(FieldNumber(name, fields));
    }
    // Fields are matched by number. With Fields "Name;Vorname" and descFields_ "Vorname", only
    // KeyDescendingFields[1] becomes true.
    for (const QString& name : SplitNames(descFields_)) {
        const int number = FieldNumber(name, fields);
        for (int i = 0; i < definition.KeyFieldCount; ++i) {
            if (definition.KeyFields[i] == number) definition.KeyDescendingFields[i] = true;
        }
    }
    return definition;
}

void TKarteiIndexDef::SetDescFields(const QString& value) {
    descFields_ = value;
    options_.setFlag(ixDescending, !value.isEmpty());
}

void TKarteiIndexDef::SetOptions(TIndexOptions value) {
    options_ = value;
    // Copies Fields as they are now; a later change of Fields doesn't reach descFields_. Without
    // ixDescending, an existing list stays and turns the flag on again.
    if (value.testFlag(ixDescending) && descFields_.isEmpty()) descFields_ = Fields;
    options_.setFlag(ixDescending, !descFields_.isEmpty());
}

// --- The list ---

TKarteiIndexDef& TKarteiIndexDefs::Add(const QString& name, const QString& fields,
                                       TIndexOptions options, const QString& descFields,
                                       TIndexCompression compression, bool noKeyStatistics) {
    if (FindDef(name)) Raise(QString("Doppelter Indexname '%1'").arg(name));
    TKarteiIndexDef def;
    def.Name = name;
    def.Fields = fields;
    // Must precede SetOptions(): in reverse order, an empty descFields would wipe the list that
    // SetOptions() takes from Fields for ixDescending.
    def.SetDescFields(descFields);
    def.SetOptions(options);
    def.Compression = compression;
    def.NoKeyStatistics = noKeyStatistics;
    return defs_.emplace_back(std::move(def));
}

TKarteiIndexDef& TKarteiIndexDefs::Find(const QString& name) {
    if (TKarteiIndexDef* def = FindDef(name)) return *def;
    Raise(QString("Index '%1' wurde nicht gefunden").arg(name));
}

// Remembers the first longer index but goes on looking for an exact one: with "Name;Vorname"
// before "Name", a search for "Name" returns the second. Without caseInsensitive, both kinds of
// index qualify. Returns nullptr if none fits.
TKarteiIndexDef* TKarteiIndexDefs::GetIndexForFields(const QString& fields, bool caseInsensitive) {
    Update();
    TKarteiIndexDef* longer = nullptr;
    for (TKarteiIndexDef& def : defs_) {
        if (caseInsensitive && !def.Options().testFlag(ixCaseInsensitive)) continue;
        if (IsSameName(def.Fields, fields)) return &def;
        // The added ";" keeps "Name" from matching an index on "Namenszusatz;Ort".
        const bool startsWithThem = def.Fields.startsWith(fields + ';', Qt::CaseInsensitive);
        if (startsWithThem && !longer) longer = &def;
    }
    return longer;
}

TKarteiIndexDef& TKarteiIndexDefs::FindIndexForFields(const QString& fields) {
    if (TKarteiIndexDef* def = GetIndexForFields(fields, false)) return *def;
    Raise(QString("Kein Index für die Felder '%1' vorhanden").arg(fields));
}
