#pragma once

#include "local/codes/fields.h"

#include <QMap>

// What stands on a page, in points from the page's upper left corner. The server's XML has an element for each, with
// these fields as its attributes:
//     <text x="40" y="60" width="200" height="14" hyperlinkAnchor="GUEST_SIGN">
//         <hyperlinkParameter name="serviceId"><![CDATA[10001]]></hyperlinkParameter>
//         <content><![CDATA[Signature]]></content>
//     </text>
struct PageItem : Record
{
    Q_GADGET
    FIELDS(double, 0, x, y, width, height)
    FIELD(double, size, 10) // of its letters
    FIELD(bool, bold, false)
    FIELD(QString, align, QStringLiteral("left")) // "center", "right"
    FIELD(QString, hyperlinkAnchor)               // a press on it means something

public:
    enum Kind { Text, Line, Picture } kind = Text;
    QString content{};        // of a picture its file in Base64
    QVariantMap parameters{}; // of the anchor, by name

    bool operator==(const PageItem &) const = default;
};
using PageItems = QList<PageItem>;

// A bill, form or report as the server lays it out, with the pages that came so far. All count from 0.
struct ReportPages
{
    double pageWidth = 595, pageHeight = 842;
    bool isLandscape = false;
    int pageCount = 0;
    QMap<int, PageItems> pages{};

    // Nothing for a text that holds no report.
    static std::optional<ReportPages> fromXml(const QString &xml);
    QString toXml() const;

    struct PageRange
    {
        int first, last; // nothing as the last one: all that follow
        bool operator==(const PageRange &) const = default;
    };
    // What to ask for, to show a page: itself with its neighbours, or nothing when it is here or isn't there.
    std::optional<PageRange> pagesToFetch(int page) const;
    void merge(const ReportPages &more);
};
