/*
 * Gives a default-made TReadRegistry, since these systems have no Windows registry.
 */
#include "platform/Registry.h"

TReadRegistry SystemRegistry() {
    return {};
}
