#include "engine/maintenance/CopyTest.cpp"
