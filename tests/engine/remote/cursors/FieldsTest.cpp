#include "engine/cursor/FieldsTest.cpp"
