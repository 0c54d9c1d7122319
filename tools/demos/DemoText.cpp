/*
 * Reads demo texts into rows grouped by table, and writes such rows into records. Cells stay text
 * until they are put into a field, because only the type of the field tells how to convert them.
 * An English demo has its words replaced once, after reading, so later users of the rows needn't
 * know about languages.
 */
#include "DemoText.h"

#include "data/rules/TableChanges.h"
#include "framework/basics/WKZeit.h"
#include "platform/files/Files.h"

// Accepts times of day only, so "24:00:00" throws. "1:30:00" becomes 5400 times Zeit::Sekunde.
static int ToTime(const QString& text) {
    const QTime time = QTime::fromString(text, "H:mm:ss");
    if (!time.isValid()) throw EError("No time: " + text.toStdString());
    return time.msecsSinceStartOfDay() / 1000 * Zeit::Sekunde;
}

static QVariant ToValue(const QString& text, TFieldType type) {
    if (type == ftString) return text;
    if (type == ftBoolean) return text == "yes";
    if (type == ftFloat || type == ftCurrency) return text.toDouble();
    // Times are stored as integers, so just the colon distinguishes them from numbers.
    return text.contains(':') ? ToTime(text) : text.toInt();
}

TDemoRow::TDemoRow(const QStringList& columns, const QStringList& cells) {
    // Needs at least as many cells as columns; Read makes sure of that.
    for (int i = 0; i < columns.size(); ++i) cells_[columns[i].trimmed()] = cells[i].trimmed();
}

QString TDemoRow::Text(const QString& column) const {
    for (const QString& name : {column, '-' + column}) {
        if (cells_.contains(name)) return cells_[name];
    }
    throw EError("No column " + column.toStdString());
}

int TDemoRow::Time(const QString& column) const {
    return ToTime(Text(column));
}

QList<int> TDemoRow::Numbers(const QString& column) const {
    QList<int> numbers;
    for (const QString& word : Text(column).split(' ', Qt::SkipEmptyParts)) numbers += word.toInt();
    return numbers;
}

void TDemoRow::Replace(const QMap<QString, QString>& words) {
    for (QString& cell : cells_) cell = words.value(cell, cell);
}

void TDemoRow::Put(TDataSet& table, const QString& suffix) const {
    // The map is sorted by column name, so the fields aren't set in the order of the text.
    for (const auto& [column, text] : cells_.asKeyValueRange()) {
        if (column.startsWith('-') || text.isEmpty()) continue;
        TField& field = table.FieldByName(column + suffix);
        field.SetValue(ToValue(text, field.DataType()));
    }
}

TDemoText::TDemoText(const QStringList& fileNames) {
    for (const QString& fileName : fileNames) Read(fileName);
    // Translates after all files are read, so the file with the table "English" may stand anywhere
    // in the list.
    if (!IsEnglish()) return;
    QMap<QString, QString> words;
    for (const TDemoRow& row : tables_["English"]) words[row.Text("German")] = row.Text("Text");
    for (QList<TDemoRow>& rows : tables_) {
        for (TDemoRow& row : rows) row.Replace(words);
    }
}

void TDemoText::Read(const QString& fileName) {
    QString table;
    QStringList columns;
    for (const QString& line : QString::fromUtf8(ReadWholeFile(fileName)).split('\n')) {
        if (line.isEmpty() || line.startsWith('#')) continue;
        const QStringList cells = line.split('|');
        if (line.startsWith('[')) {
            table = line.mid(1).chopped(1);
            // Makes the next line the head line. A table may continue in another file, with its
            // own head line; the rows are appended.
            columns.clear();
        } else if (columns.isEmpty()) {
            columns = cells;
        } else if (cells.size() == columns.size()) {
            tables_[table] += TDemoRow(columns, cells);
        } else {
            throw EFileError("The row doesn't fit its head line", fileName, line);
        }
    }
}

void PutValues(TDataSet& table, TFieldValues values) {
    for (const auto& [field, value] : values) table.FieldByName(field).SetValue(value);
}

int AddRecord(TKarteiTable& table, void (*init)(TDataSet&), const TDemoRow* row,
              TFieldValues values) {
    table.Open();
    table.Append();
    // Later steps override earlier ones: defaults, then the row, then the values.
    if (init) init(table);
    if (row) row->Put(table);
    PutValues(table, values);
    table.Fields(0).IsNull() ? PostWithNewIdNr(table) : table.Post();
    return table.Fields(0).AsInteger();
}
