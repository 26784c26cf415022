#pragma once

#include "base/callback.h"
#include "local/update_step.h"

// The hotel's own wording of texts on screen, by locale file.
class HotelResourceUtil : public UpdateStep
{
    Q_OBJECT

public:
    static HotelResourceUtil &getInstance();

    void check() override;
    void update() override;

    using Texts = QList<std::pair<QString, QString>>; // by key
    // What the server answered; nothing when it can't be read.
    static std::optional<QMap<QString, Texts>> read(const QByteArray &answer);

private:
    QMap<QString, Texts> texts;
    StaleReplyFilter latest;
};
