#include "tables/engine/KarteiTableUsersTest.cpp"
