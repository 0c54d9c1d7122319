#include "tables/engine/KarteiTableSearchTest.cpp"
