#pragma once

// Identifies the key press or click that has caused the running code to run, directly or through asynchronous replies.
// Code that was started by a timer or an incoming message has no user action.
class UserActionId
{
public:
    // Must be called when the user presses a key or mouse button. All code that runs until the event loop is idle
    // belongs to the new action.
    static void begin();
    // Must be called when the user releases the key or mouse button. Buttons react only to the release, and the code
    // that they run belongs to the same action.
    static void restoreActionOnKeyOrMouseRelease();
    static UserActionId current();
    // Returns the latest action, even if the event loop has been idle since.
    static UserActionId latest();
    // Whether the running code handles the key press or click itself, and not a later reply.
    static bool isHandlingInput();

    // Returns false if the user has pressed a key or clicked since this action.
    bool isLatest() const;
    bool isNewerThan(const UserActionId &other) const { return number > other.number; }

private:
    friend class UserActionScope;
    int number = 0; // 0 means no user action
};

// Assigns the code in its scope to an earlier action, for example in a timer's handler:
//     [action = UserActionId::current()] { const UserActionScope scope(action); ... }
class UserActionScope
{
public:
    explicit UserActionScope(const UserActionId &action);
    ~UserActionScope();
    UserActionScope(const UserActionScope &) = delete;
    UserActionScope &operator=(const UserActionScope &) = delete;

private:
    const UserActionId previousAction;
    const bool wasHandlingInputBefore;
};
