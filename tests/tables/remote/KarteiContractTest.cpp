#include "tables/engine/KarteiContractTest.cpp"
