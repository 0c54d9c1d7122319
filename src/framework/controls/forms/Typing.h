// What a person is doing with the keys at this moment.
#pragma once

// Whether this Enter, which a form gets just now, ends an entry: letters or digits came right
// before it. A box that has come up meanwhile is not what it is for.
bool EndsEntry();
