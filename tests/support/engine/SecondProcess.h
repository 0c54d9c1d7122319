// A second process that works on the same files, like another PC.
//
// The process is another instance of the test program. It can run the actions that the test's
// source file registers:
//
//     const TPeerAction openAction("open", [](const TPeerArguments& arguments) { … return "yes";
//     });
//
//     TSecondProcess peer;
//     EXPECT_EQ(peer.Call("open", {fileName}), "yes");
//
// Variables of the file keep their values from one action to the next.
#pragma once

#include "support/engine/Peer.h"

#include <functional>
#include <string>
#include <vector>

using TPeerArguments = std::vector<std::string>;

class TPeerAction {
public:
    TPeerAction(const std::string& name,
                std::function<std::string(const TPeerArguments& arguments)> run);
};

class TSecondProcess {
public:
    TSecondProcess();
    ~TSecondProcess(); // ends the process normally
    TSecondProcess(const TSecondProcess&) = delete;
    TSecondProcess& operator=(const TSecondProcess&) = delete;

    // Returns the action's result. If the action throws, returns "error" and the engine error code
    // or text.
    std::string Call(const std::string& action, const TPeerArguments& arguments = {});
    // Start() and Result() split Call(), for an action that waits for something done here.
    void Start(const std::string& action, const TPeerArguments& arguments = {});
    std::string Result();
    bool HasResult() const; // Result() wouldn't wait

    void Kill(); // the process can't release its locks

private:
    void Wait();

    const TPeer FPeer;
    bool FIsRunning = true;
};
