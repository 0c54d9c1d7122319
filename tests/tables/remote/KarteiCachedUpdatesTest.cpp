#include "tables/engine/KarteiCachedUpdatesTest.cpp"
