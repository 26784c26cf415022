#pragma once

#include "base/record.h"

#include <QMap>

// A text, line or picture on a page. Positions are in points from the upper left corner of the page. The server sends
// each item as an XML element, whose attributes are these fields:
//     <text x="40" y="60" width="200" height="14" hyperlinkAnchor="GUEST_SIGN">
//         <hyperlinkParameter name="serviceId"><![CDATA[10001]]></hyperlinkParameter>
//         <content><![CDATA[Signature]]></content>
//     </text>
struct ReportPageItem : Record
{
    Q_GADGET
    FIELDS_WITH_DEFAULT(double, 0, x, y, width, height)
    FIELD(double, size, 10) // font size
    FIELD(bool, bold, false)
    FIELD(QString, align, QStringLiteral("left")) // also "center" or "right"
    FIELD(QString, hyperlinkAnchor)               // only set if the item can be clicked

public: // Q_GADGET ends with a private section
    enum Kind { Text, Line, Picture } kind = Text;
    QString content{};        // the text, or the file of the picture in Base64
    QVariantMap parameters{}; // parameters of the hyperlink, by name

    bool operator==(const ReportPageItem &) const = default;
};
using ReportPageItems = QList<ReportPageItem>;

// The finished pages of a bill, form or report. They are loaded from the server when they are needed, so `pages` may
// not contain all of them. The first page is 0.
struct ReportDocument
{
    double pageWidth = 595, pageHeight = 842;
    bool isLandscape = false;
    int pageCount = 0;
    QMap<int, ReportPageItems> pages{};

    // Returns nothing if the XML contains no report.
    static std::optional<ReportDocument> fromXml(const QString &xml);
    QString toXml() const;

    struct PageRange
    {
        int first, last; // in a request, 0 as `last` means that the server decides how many pages it sends
        bool operator==(const PageRange &) const = default;
    };
    // Returns the pages to load before `page` can be shown: the page and its neighbours. Returns nothing if it is
    // already loaded or doesn't exist.
    std::optional<PageRange> pageRangeToLoad(int page) const;
    // Returns `pageCount` if no page is missing.
    int firstMissingPage() const;
    void addPages(const ReportDocument &more);
};
