#include "platform/system/Registry.h"

TReadRegistry SystemRegistry() {
    return {};
}
