#pragma once

// The key or click of the user from which something follows: what it does at once, the answers to what that asks, and
// what those ask. Nobody's hand stands behind a tick of the clock or a message from elsewhere.
class UserAction
{
public:
    // The user has pressed a key or clicked. What that puts off until the program is at rest belongs to it, too.
    static void begin();
    // And lets go, which is what presses a button.
    static void resume();
    static UserAction current();
    // The last one, however long ago.
    static UserAction last();
    // In the key or click itself, and not in an answer to it.
    static bool isHandlingInput();

    // Nothing was typed or clicked since.
    bool isLast() const;
    bool isAfter(const UserAction &other) const { return number > other.number; }

private:
    friend class UserActionScope;
    int number = 0;
};

// What runs while one of these lives follows from that, however late:
//     [occasion = UserAction::now()] { const Following answer(occasion); ... }
class UserActionScope
{
public:
    explicit UserActionScope(const UserAction &occasion);
    ~UserActionScope();
    UserActionScope(const UserActionScope &) = delete;
    UserActionScope &operator=(const UserActionScope &) = delete;

private:
    const UserAction outer;
    const bool wasHandlingInput;
};
