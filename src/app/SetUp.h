// Sets the application's name, look and error handlers.
#pragma once

void SetUpApplication(); // call it once, before settings are read or windows created
