// Visits all pages of an index. If the index is damaged and its pages lead in a circle, throws
// KARTEI_INDEXCORRUPT.
#pragma once

#include "engine/cursor/Cursor.h"
#include "engine/support/Bitmap.h"

namespace kartei {

class TKarteiPageWalk {
public:
    static constexpr int MaxLevels = 64;

    TKarteiPageWalk(TKarteiCursor& cursor, int indexPos)
        : FFile(cursor.Index()), FTree(cursor.Tree(indexPos)), FSeen(cursor.PhysicalPagesUsed()) {}

    // Calls visit for each page, first a page and then those below it.
    template <class TVisit>
    void Run(TVisit visit) {
        if (const TKarteiHeld<TKarteiPage> root = FTree.GetRootPage()) Run(*root, visit, 1);
    }
    void MarkSeen(const TKarteiPage& page, int level) {
        if (level > MaxLevels || FSeen.BitSet(page.Number())) FFile.RaiseCorruptError();
        FSeen.SetBit(page.Number());
    }
    TKarteiIndexTree& Tree() { return FTree; }

private:
    template <class TVisit>
    void Run(const TKarteiPage& page, TVisit& visit, int level) {
        MarkSeen(page, level);
        visit(page);
        for (int i = 1; !page.IsLeaf() && i <= page.NumberOfKeys(); i++)
            Run(*FTree.GetPage(page.GetRecordNumber(i)), visit, level + 1);
    }

    TKarteiIndexFile& FFile;
    TKarteiIndexTree FTree;
    TKarteiBitmap FSeen;
};

} // namespace kartei
