#include "engine/cursor/BlobTest.cpp"
