#pragma once

#include <QObject>

class QKeyEvent;

// While one of these lives, the keys that are pressed wait, beginning with the one given, for who types faster than the
// hotel's server answers. Then they go on in their order, wherever the first of them lead. Esc gives them up.
class HeldKeys
{
public:
    explicit HeldKeys(const QKeyEvent &first);
    ~HeldKeys();
    // What they waited for doesn't come or was refused, and elsewhere they would do something else.
    static void forget();
    Q_DISABLE_COPY(HeldKeys)
};
