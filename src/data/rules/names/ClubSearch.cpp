#include "data/rules/names/ClubSearch.h"

#include "data/rules/names/LookupTexts.h"
#include "data/schema/FieldNames.h"
#include "data/schema/OLTables.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/tabledb/DBKeys.h"
#include "framework/tabledb/DBTables.h"

#include <optional>

bool LocateClubByOrtAbk(const QString& ort, const QString& abk, TDataSet& clubDB) {
    const auto isThere = [&](const QString& itsOrt, const QString& itsAbk) {
        return clubDB.Locate(Keys(Club::Ort, Club::Abk), QVariantList{itsOrt, itsAbk},
                             loCaseInsensitive);
    };
    if (isThere(ort, abk)) return true;
    // The field for the place may contain the whole name.
    if (clubDB.Locate(Club::Ort, FormatClubAbkOrt(ort, abk), loCaseInsensitive)) return true;
    if (!abk.isEmpty()) return false;

    // `ort` may begin with the abbreviation: "OLG Altdorf", "OLG Altdorf Nord".
    QStringList words;
    SplitStr(ort, ' ', '"', words);
    for (const int placeWords : {1, 2}) {
        if (words.size() <= placeWords) break;
        const qsizetype first = words.size() - placeWords;
        if (isThere(words.mid(first).join(' '), words.mid(0, first).join(' ').trimmed())) {
            return true;
        }
    }
    return false;
}

// Uses a copy of the dataset, since clubDB may be in edit state.
static std::optional<int> FindClubRecordID(const TKarteiTable& clubDB, const QString& ort,
                                           const QString& abk) {
    TKarteiTable clone;
    AssignTableLink(clubDB, clone);
    clone.Open();
    if (!LocateClubByOrtAbk(ort, abk, clone)) return {};
    return clone.RecordID();
}

bool IsClubFieldUnique(const TField& field, const QString& ort, const QString& abk) {
    return IsClubUnique(dynamic_cast<TKarteiTable&>(field.DataSet()), ort, abk, false);
}

bool IsClubUnique(TKarteiTable& clubDB, const QString& ort, const QString& abk, bool mustBeAbsent) {
    if (ort.isEmpty() && abk.isEmpty()) return false;
    const std::optional<int> found = FindClubRecordID(clubDB, ort, abk);
    if (!found) return true;
    return !mustBeAbsent && clubDB.State() != dsInsert && found == clubDB.RecordID();
}

int GetNextClubNr(TKarteiTable& clubDB) {
    const int next = GetNextIdNr(clubDB, {}, 1);
    if (next < BckClubNr) return next;
    // Only special clubs have numbers from BckClubNr on. So returns the first number of the highest
    // gap below BckClubNr.
    TKarteiTable clone;
    AssignTableLink(clubDB, clone);
    clone.SetIndexName({});
    clone.Open();
    int gapEnd = BckClubNr;
    for (clone.Last(); !clone.Bof(); clone.Prior()) {
        const int clubNr = clone.FieldByName(Club::ClubNr).AsInteger();
        if (clubNr < gapEnd - 1) return std::max(clubNr + 1, 1);
        gapEnd = std::min(gapEnd, clubNr);
    }
    return 1;
}
