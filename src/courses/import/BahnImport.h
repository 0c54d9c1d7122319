// The base of the formats from which courses are imported. It has the steps that they share; these
// reject or raise when they fail.
#pragma once

#include "courses/import/BahnFindings.h"
#include "courses/import/BahnTables.h"
#include "courses/import/Varianten.h"
#include "framework/config/ImportHandler.h"
#include "imports/ImportLine.h"

#include <QSet>

#include <set>

constexpr int MetresPerKm = 1000;

struct TBahnImportCounts {
    int Anz = 0; // lines, or courses where each has several
    TImportCounts Bahnen, Teile, Posten, PosReserv;
    TImportCounts Kats, StartNrs; // given a course or a variant
    int BahnNrFehler = 0;         // courses that were given a number
};

// What an import works with; all of it outlives the import.
struct TBahnImportContext {
    const TBahnTables& DBs;
    const TImportHandler& Handler;
    TBahnImportCounts& Counts;
    IImportProtokoll& Protokoll;
};

// It remembers what it has read: nobody else changes the tables while it lives.
class TBahnImport : protected TBahnImportContext {
public:
    explicit TBahnImport(const TBahnImportContext& context);
    virtual ~TBahnImport() = default;

    using TRecord = QList<TImportLine>; // lines that belong together, at least one
    // Each line that isn't blank, unless the format says otherwise.
    virtual QList<TRecord> ParseRecords(const QStringList& lines, const TCSVFormat& format) const;
    // Rejects one that can't give a course, once the old ones are deleted if that is asked for.
    // Changes nothing.
    virtual void CheckRecord(const TImportLine& first) = 0;
    virtual void CollectVarianten(const TRecord&) {} // of all, before the first one is imported
    // What fails is counted and written into the protocol.
    virtual void ImportRecord(const TRecord& record) = 0;
    // After the last one; before is what the first one has found. Runners hold the numbers of
    // variants, and a new course may only be another name for the one that their leg had, when the
    // file lacks that. So its variants keep their numbers in it, and those that it lacks come
    // along.
    void RestoreVarianteNumbers(const TBahnSnapshot& before);
    // Behind that. Variants that the file lacks stay, but not under a name that another one
    // has there: distributions know them by it.
    void ClearDuplicateImportNames();

    static constexpr auto BahnNotImported = "Bahn wurde nicht importiert";

    // The parts that the file has had so far: those of its courses that aren't among them are as
    // they were before.
    const TBahnTeile& ImportedTeile() const { return importedTeile_; }

protected:
    // A field's text; none when the line doesn't state it, and the record keeps what it has.
    using TOptionalText = std::optional<QString>;
    static TOptionalText TextIfPresent(const TImportLine& line, int field);

    static constexpr auto TeilNotImported = "Teilbahn wurde nicht importiert";
    static constexpr auto KatNotAssigned =
        "Kategorien konnten nicht auf die Bahn zugeordnet werden";

    // As TryImport; a failure cancels all edits, is counted there and is written.
    bool TryOrLogError(const TImportLine& line, TImportCounts& counts, const QString& reason,
                       const std::function<void()>& work);

    // --- Controls ---

    // Up to the first empty text, and as many as a part holds.
    static QList<int> ParsePosten(const QStringList& codes);
    // Those of the line that aren't there yet. Names the ones that a part has no room for.
    QList<int> InsertPosten(const TImportLine& line, const QStringList& codes);
    bool HasPosten(int codeNr) const { return posten_.contains(codeNr); }

    // --- The course that the table stands on ---

    bool LocateBahn(const QString& bez);
    int AktBahnNr() const;
    QString AktBahnText() const;   // with its number: "3 Lang"
    int NextFreeBahnNr() const;    // for one that comes without a number
    void CheckSimpleModus() const; // one that everybody runs alike can get it
    void AppendSimpleBahn(const QString& bez, const TOptionalText& start,
                          const TOptionalText& ziel); // empty
    void SetStartAndZiel(const TOptionalText& start,
                         const TOptionalText& ziel); // while it is edited
    // A file that doesn't state the legs may give a class several courses, and people have chosen
    // among them: a leg that had one of these keeps it, and the others have none until then.
    void AssignTo(int katNr, const QList<int>& legs, bool isStated);
    // Goes to a new, last variant of it, and returns that.
    TVariante& AppendVariante();
    void MarkVarianteImported(int tbNr); // one that the file has as it is

    // Into the part that the table stands on.
    void StoreTeil(const TOptionalText& importVar, const TOptionalText& km, const TOptionalText& hm,
                   const std::optional<QList<int>>& posten);

    TVarianten Varianten;

private:
    void MergeFormerVarianten(int bahnNr, int former); // the variants of that course

    QSet<int> posten_;
    TBahnTeile importedTeile_;
    // The legs of the classes, as they were before or as the file states them.
    TKatBahnenListe kats_;
    std::set<std::pair<int, int>> statedLegs_;
    QHash<int, QSet<int>> candidateBahnen_; // courses that the file gives a class without a leg
};
