#include "platform/system/Registry.h"

TRegistryReader SystemRegistryReader() {
    return {};
}
