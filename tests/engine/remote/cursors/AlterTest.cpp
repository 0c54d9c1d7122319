#include "engine/maintenance/AlterTest.cpp"
