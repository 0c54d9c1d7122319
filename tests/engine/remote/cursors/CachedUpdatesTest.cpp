#include "engine/transfer/CachedUpdatesTest.cpp"
