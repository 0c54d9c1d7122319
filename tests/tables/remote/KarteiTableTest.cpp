#include "tables/engine/KarteiTableTest.cpp"
