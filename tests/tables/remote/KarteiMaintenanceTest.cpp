#include "tables/engine/KarteiMaintenanceTest.cpp"
