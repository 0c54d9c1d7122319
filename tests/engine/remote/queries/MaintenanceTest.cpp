#include "engine/sql/MaintenanceTest.cpp"
