#pragma once

#include "base/callback.h"
#include "local/update_step.h"

namespace Http {
struct Response;
}

// A hotel can replace texts of the user interface by its own. This class downloads these texts. They are grouped by the
// locale file that they belong to.
class HotelResourceUtil : public UpdateStep
{
    Q_OBJECT

public:
    static HotelResourceUtil &getInstance();

    void check() override;
    void update() override;

    using KeyTextPairs = QList<std::pair<QString, QString>>; // pairs of a key and its text
    // Parses the server's reply, such as "<texts><en_US.xml><save>Save</save></en_US.xml></texts>". Returns an empty
    // map if there are no new texts, and nothing if the reply is invalid.
    static std::optional<QMap<QString, KeyTextPairs>> parseInterfaceTextsFromReply(const QByteArray &answer);

private:
    void handleCheckReply(const Http::Response &answer);

    QMap<QString, KeyTextPairs> downloadedTextsByLocaleFile;
    StaleReplyFilter latestRequest;
};
