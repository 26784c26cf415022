#include "hotel/report/report_document.h"

#include <QXmlStreamReader>
#include <QXmlStreamWriter>

#include "moc_report_document.cpp"

RECORDS(ReportPageItem)

namespace {

// The names of the XML elements, in the order of ReportPageItem::Kind.
constexpr QLatin1String itemElementNames[] = {QLatin1String("text"), QLatin1String("line"), QLatin1String("picture")};
constexpr const char *landscapeOrientation = "Landscape";

ReportPageItem readItem(QXmlStreamReader &xml, ReportPageItem::Kind kind)
{
    ReportPageItem item;
    item.kind = kind;
    for (const auto &field : RecordType::of<ReportPageItem>().fields) // the attributes have the names of the fields
        if (const auto attribute = QLatin1String(field.name); xml.attributes().hasAttribute(attribute))
            field.setValue(&item, xml.attributes().value(attribute).toString());
    while (xml.readNextStartElement()) {
        const auto name = xml.attributes().value(QLatin1String("name")).toString();
        const bool isContent = xml.name() == QLatin1String("content");
        const auto text = xml.readElementText(QXmlStreamReader::SkipChildElements);
        if (isContent)
            item.content = text;
        else if (!name.isEmpty())
            item.parameters[name] = text;
    }
    return item;
}

void writeItemAsXml(QXmlStreamWriter &xml, const ReportPageItem &item)
{
    static const ReportPageItem defaults;
    xml.writeStartElement(itemElementNames[item.kind]);
    for (const auto &field : RecordType::of<ReportPageItem>().fields)
        if (const auto value = field.value(&item); value != field.value(&defaults))
            xml.writeAttribute(QLatin1String(field.name), value.toString());
    for (auto i = item.parameters.begin(); i != item.parameters.end(); ++i) {
        xml.writeStartElement(QLatin1String("hyperlinkParameter"));
        xml.writeAttribute(QLatin1String("name"), i.key());
        xml.writeCDATA(i.value().toString());
        xml.writeEndElement();
    }
    if (!item.content.isEmpty()) {
        xml.writeStartElement(QLatin1String("content"));
        xml.writeCDATA(item.content);
        xml.writeEndElement();
    }
    xml.writeEndElement();
}

} // namespace

std::optional<ReportDocument> ReportDocument::fromXml(const QString &text)
{
    QXmlStreamReader xml(text);
    if (!xml.readNextStartElement() || xml.name() != QLatin1String("report"))
        return {};
    ReportDocument report;
    const auto header = xml.attributes();
    const auto headerNumber = [&header](const char *name) { return header.value(QLatin1String(name)).toDouble(); };
    report.pageWidth = headerNumber("pageWidth");
    report.pageHeight = headerNumber("pageHeight");
    report.isLandscape = header.value(QLatin1String("orientation")) == QLatin1String(landscapeOrientation);
    report.pageCount = int(headerNumber("pageCount"));
    int page = int(headerNumber("firstPage"));
    for (; xml.readNextStartElement(); ++page) {
        auto &items = report.pages[page];
        while (xml.readNextStartElement()) {
            const auto name = std::find(std::begin(itemElementNames), std::end(itemElementNames), xml.name());
            if (name == std::end(itemElementNames))
                xml.skipCurrentElement();
            else
                items += readItem(xml, ReportPageItem::Kind(name - std::begin(itemElementNames)));
        }
    }
    if (xml.hasError() || report.pageWidth <= 0 || report.pageHeight <= 0)
        return {};
    return report;
}

QString ReportDocument::toXml() const
{
    QString text;
    QXmlStreamWriter xml(&text);
    xml.writeStartElement(QLatin1String("report"));
    const std::pair<const char *, QString> header[] = {
        {"pageWidth", QString::number(pageWidth)},
        {"pageHeight", QString::number(pageHeight)},
        {"orientation", isLandscape ? QLatin1String(landscapeOrientation) : QLatin1String("Portrait")},
        {"pageCount", QString::number(pageCount)},
        {"firstPage", QString::number(pages.isEmpty() ? 0 : pages.firstKey())}};
    for (const auto &[name, value] : header)
        xml.writeAttribute(QLatin1String(name), value);
    for (const auto &items : pages) {
        xml.writeStartElement(QLatin1String("page"));
        for (const auto &item : items)
            writeItemAsXml(xml, item);
        xml.writeEndElement();
    }
    xml.writeEndElement();
    return text;
}

std::optional<ReportDocument::PageRange> ReportDocument::pageRangeToLoad(int page) const
{
    if (pages.contains(page) || page < 0 || page >= pageCount)
        return {};
    return PageRange{std::max(0, page - 1), std::min(page + 1, pageCount - 1)};
}

int ReportDocument::firstMissingPage() const
{
    int index = 0;
    while (pages.contains(index))
        ++index;
    return index;
}

void ReportDocument::addPages(const ReportDocument &more)
{
    auto mergedPages = pages;
    mergedPages.insert(more.pages);
    *this = more; // takes over the size and number of pages, which may have changed
    pages = std::move(mergedPages);
}
