#include "engine/cursor/ReferenceTest.cpp"
