#include "engine/support/RequestCodes.h"

namespace kartei {

std::string TranslateRequestConstant(std::uint16_t requestCode) {
    static const struct {
        std::uint16_t Code;
        const char* Name;
    } names[] = {
#define KARTEI_REQUEST_NAME(name, code) {code, #name},
        KARTEI_REQUESTS(KARTEI_REQUEST_NAME)
#undef KARTEI_REQUEST_NAME
    };
    for (const auto& entry : names) {
        if (entry.Code == requestCode) return entry.Name;
    }
    return "";
}

} // namespace kartei
