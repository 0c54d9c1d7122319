#include "tables/query/KarteiQueryTest.cpp"
