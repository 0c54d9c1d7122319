// Another process that works on the same files, as another PC would.
//
// It is the test program itself, started once more. What it can be asked to do are the actions that
// the test's source file registers:
//
//     const TPeerAction openAction("open", [](const TPeerArguments& arguments) { … return "yes";
//     });
//
//     TSecondProcess peer;
//     EXPECT_EQ(peer.Call("open", {fileName}), "yes");
//
// What an action leaves in variables of the file is there for the next one.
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
    ~TSecondProcess(); // ends it in good order
    TSecondProcess(const TSecondProcess&) = delete;
    TSecondProcess& operator=(const TSecondProcess&) = delete;

    // The action's result. An exception there gives "error" and its engine error code or text.
    std::string Call(const std::string& action, const TPeerArguments& arguments = {});
    // The same in two steps, for an action that has to wait for something done here.
    void Start(const std::string& action, const TPeerArguments& arguments = {});
    std::string Result();
    bool HasResult() const; // so that Result wouldn't wait

    void Kill(); // without any chance to give back what it holds

private:
    void Wait();

    const TPeer FPeer;
    bool FIsRunning = true;
};
