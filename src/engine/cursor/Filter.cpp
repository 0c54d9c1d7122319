#include "engine/cursor/Filter.h"

#include "engine/cursor/Cursor.h"

namespace kartei {

void TKarteiCallbackFilter::Update(bool withinBitmap) {
    FCursor.EvaluateFilterRecords(Bitmap, withinBitmap,
                                  [this](const std::uint8_t* record, int recordNumber) {
                                      return PassesRecord(record, recordNumber);
                                  });
}

} // namespace kartei
