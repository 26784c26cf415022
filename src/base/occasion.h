#pragma once

// The key or click of the user from which something follows: what it does at once, the answers to what that asks, and
// what those ask. Nobody's hand stands behind a tick of the clock or a message from elsewhere.
class Occasion
{
public:
    // The user has pressed a key or clicked. What that puts off until the program is at rest belongs to it, too.
    static void begin();
    // And lets go, which is what presses a button.
    static void goOn();
    static Occasion now();
    // The last one, however long ago.
    static Occasion last();
    // In the key or click itself, and not in an answer to it.
    static bool isAtHand();

    // Nothing was typed or clicked since.
    bool isLast() const;
    bool isAfter(const Occasion &other) const { return number > other.number; }

private:
    friend class Following;
    int number = 0;
};

// What runs while one of these lives follows from that, however late:
//     [occasion = Occasion::now()] { const Following answer(occasion); ... }
class Following
{
public:
    explicit Following(const Occasion &occasion);
    ~Following();
    Following(const Following &) = delete;
    Following &operator=(const Following &) = delete;

private:
    const Occasion outer;
    const bool wasAtHand;
};
