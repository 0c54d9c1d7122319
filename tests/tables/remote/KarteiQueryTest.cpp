#include "tables/engine/KarteiQueryTest.cpp"
