#include "page_layout.h"

#include "hotel/bill/signature.h"

namespace {
constexpr double leftMargin = 45, contentWidth = 505, contentBottom = 780; // in points

bool isEastAsian(QChar letter) { return letter.unicode() >= 0x2e80; } // Chinese characters and punctuation

// Returns the estimated width of a letter, slightly more than in most fonts.
double letterWidth(QChar letter, double size) { return isEastAsian(letter) ? size : size * 0.6; }

double estimateWidth(QStringView text, double size)
{
    double width = 0;
    for (const auto letter : text)
        width += letterWidth(letter, size);
    return width;
}

// Breaks a text into lines: at blanks, between Chinese characters, and within words that are longer than a line.
QString wrapText(const QString &text, double width, double size)
{
    if (estimateWidth(text, size) <= width && !text.contains(u'\n'))
        return text;
    QString lines;
    double lineWidth = 0;
    int lastBreak = -1; // the last position at which a line can be broken
    for (const auto letter : text) {
        if (letter == u'\n')
            lineWidth = 0;
        const bool exceedsLine = lineWidth + letterWidth(letter, size) > width;
        if (exceedsLine && letter != u' ') { // a blank at the end of a line needs no space
            const bool canBreakThisLine = lastBreak > lines.lastIndexOf(u'\n');
            const int breakPosition = canBreakThisLine ? lastBreak : int(lines.size());
            lines.insert(breakPosition, u'\n');
            lineWidth = estimateWidth(QStringView(lines).mid(breakPosition + 1), size);
        }
        lines += letter;
        lineWidth += letterWidth(letter, size);
        if (letter == u' ' || letter == u'-' || isEastAsian(letter))
            lastBreak = int(lines.size());
    }
    return lines;
}

double textHeight(const QString &lines, double size) { return double(lines.count(u'\n') + 1) * (size + 4); }
} // namespace

PageLayout::PageLayout(const Hotel &hotel)
    : hotel(hotel)
{
    beginPage();
}

void PageLayout::beginPage()
{
    report.pages.insert(report.pageCount++, {});
    nextY = 40;
    addText(leftMargin, contentWidth, hotel.descript, {.size = 15, .weight = Bold, .align = "center", .height = 22});
    nextY += 22;
    // A hotel with English data has the same name in both languages.
    if (hotel.descriptEn != hotel.descript) {
        addText(leftMargin, contentWidth, hotel.descriptEn, {.align = "center"});
        nextY += 16;
    }
    QStringList addressLines{hotel.address1, hotel.address2, hotel.phone};
    addressLines.removeDuplicates();
    addText(leftMargin, contentWidth, addressLines.join("  ·  "), {.size = 8, .align = "center"});
    nextY += 20;
    addHorizontalLine();
}

void PageLayout::reserveHeight(double height)
{
    if (nextY + height > contentBottom)
        beginPage();
}

void PageLayout::addText(double x, double textWidth, const QString &text, const TextStyle &style)
{
    ReportPageItem item;
    item.x = x;
    item.y = nextY;
    item.width = textWidth;
    item.height = style.height;
    item.size = style.size;
    item.bold = style.weight == Bold;
    item.align = style.align;
    item.content = text;
    report.pages.last() += std::move(item);
}

void PageLayout::addHorizontalLine(double spaceAbove)
{
    nextY += spaceAbove;
    ReportPageItem item;
    item.kind = ReportPageItem::Line;
    item.x = leftMargin;
    item.y = nextY;
    item.width = contentWidth;
    item.height = 0.6;
    report.pages.last() += item;
    nextY += 6;
}

void PageLayout::addTitle(const QString &chinese, const QString &english, const QString &note)
{
    QStringList names{chinese, english};
    names.removeDuplicates(); // both names are the same if the hotel's data is English
    footer = names.join(' ') + ' ' + note;
    nextY += 6;
    addText(leftMargin, contentWidth, names.join("  "), {.size = 13, .weight = Bold, .align = "center", .height = 22});
    nextY += 32;
}

void PageLayout::addFields(const QList<std::pair<QString, QString>> &pairs)
{
    constexpr double captionWidth = 105, columnWidth = contentWidth / 2, size = 10;
    for (int i = 0; i < pairs.size(); i += 2) {
        const auto line = pairs.mid(i, 2);
        QStringList values;
        double height = 0;
        for (const auto &pair : line) {
            values << wrapText(pair.second, columnWidth - captionWidth - 5, size);
            height = qMax(height, textHeight(values.last(), size));
        }
        reserveHeight(height + 6);
        for (int j = 0; j < line.size(); ++j) {
            addText(leftMargin + j * columnWidth, captionWidth, line[j].first, {.size = 9, .height = size + 4});
            addText(leftMargin + j * columnWidth + captionWidth, columnWidth - captionWidth, values[j],
                    {.size = size, .weight = Bold, .height = textHeight(values[j], size)});
        }
        nextY += height + 6;
    }
    nextY += 6;
}

void PageLayout::addTotals(const QList<std::pair<QString, QString>> &pairs)
{
    constexpr double lineHeight = 18, rightEdge = leftMargin + contentWidth;
    constexpr double captionX = rightEdge - 260, captionWidth = 170, sumX = rightEdge - 85, sumWidth = 80;
    reserveHeight(lineHeight * double(pairs.size()));
    for (const auto &[caption, sum] : pairs) {
        addText(captionX, captionWidth, caption, {.size = 9, .align = "right"});
        addText(sumX, sumWidth, sum, {.weight = Bold, .align = "right"});
        nextY += lineHeight;
    }
    nextY += 6;
}

void PageLayout::addCells(const QList<Column> &columns, const QStringList &texts, FontWeight weight)
{
    constexpr double size = 9, columnGap = 5;
    if (texts.size() == 1) {
        addText(leftMargin, contentWidth, texts.first(), {.size = size, .weight = weight});
        nextY += 17;
        return;
    }
    double x = leftMargin, height = 0;
    for (int i = 0; i < columns.size(); ++i) {
        const double cellWidth = columns[i].width - columnGap;
        const auto text = wrapText(texts.value(i), cellWidth, size);
        addText(x, cellWidth, text,
                {.size = size, .weight = weight, .align = columns[i].align, .height = textHeight(text, size)});
        x += columns[i].width;
        height = qMax(height, textHeight(text, size));
    }
    nextY += height + 4;
}

void PageLayout::addTable(const QList<Column> &columns, const QList<QStringList> &rows, const QStringList &totals,
                          const std::set<int> &boldRows)
{
    const auto addHeader = [&] {
        QStringList captions;
        for (const auto &column : columns)
            captions << column.caption;
        addCells(columns, captions, Bold);
        addHorizontalLine(2);
    };
    constexpr double headerAndFirstRowHeight = 60, rowHeight = 30; // for texts of up to two lines
    reserveHeight(headerAndFirstRowHeight);
    addHorizontalLine(4);
    addHeader();
    for (int i = 0; i < rows.size(); ++i) {
        if (nextY + rowHeight > contentBottom) {
            beginPage();
            addHeader();
        }
        addCells(columns, rows[i], boldRows.contains(i) ? Bold : Normal);
    }
    addHorizontalLine(2);
    if (!totals.isEmpty()) {
        reserveHeight(rowHeight);
        addCells(columns, totals, Bold);
        addHorizontalLine(2);
    }
}

void PageLayout::addParagraph(const QString &text)
{
    const auto lines = wrapText(text, contentWidth, 9);
    const auto height = textHeight(lines, 9) + 8;
    reserveHeight(height);
    addText(leftMargin, contentWidth, lines, {.size = 9, .height = height});
    nextY += height + 6;
}

void PageLayout::addSignatureField(const QVariantMap &parameters, const QByteArray &picture)
{
    reserveHeight(90);
    nextY += 14;
    addText(leftMargin, 150, "客人签名 Guest's signature", {.size = 9, .height = 60});
    // An empty text marks the place for the signature. The program finds it by the name in `hyperlinkAnchor`.
    addText(leftMargin + 150, 230, QString(), {.height = 60});
    auto &signatureField = report.pages.last().last();
    signatureField.hyperlinkAnchor = SignaturePlaceholderParameters::GUEST_SIGN;
    signatureField.parameters = parameters;
    if (!picture.isEmpty()) {
        auto pictureItem = signatureField;
        pictureItem.kind = ReportPageItem::Picture;
        pictureItem.hyperlinkAnchor.clear();
        pictureItem.parameters.clear();
        pictureItem.content = QString::fromLatin1(picture.toBase64());
        report.pages.last() += pictureItem;
    }
    nextY += 60;
    addHorizontalLine();
}

ReportDocument PageLayout::finishWithPageNumbers()
{
    constexpr double footerY = 800;
    for (auto page = report.pages.begin(); page != report.pages.end(); ++page) {
        ReportPageItem number;
        number.x = leftMargin;
        number.y = footerY;
        number.width = contentWidth;
        number.height = 16;
        number.size = 8;
        number.align = "center";
        number.content = QStringLiteral("%1   %2 / %3").arg(footer).arg(page.key() + 1).arg(report.pageCount);
        *page += number;
    }
    return report;
}

// The Chinese font isn't embedded, because PDF readers include it.
QByteArray toPdf(const ReportDocument &report)
{
    // A PDF file consists of numbered objects. Object 1 is the catalog, 2 the list of pages, which is filled in at the
    // end, and 3 the font. Two objects follow for each page: its content, and the page itself. The end of the font's
    // definition contains the widths of characters, in thousandths of the font size.
    QList<QByteArray> objects{"<</Type/Catalog/Pages 2 0 R>>",
                              {},
                              "<</Type/Font/Subtype/Type0/BaseFont/STSong-Light/Encoding/UniGB-UCS2-H/DescendantFonts"
                              "[<</Type/Font/Subtype/CIDFontType0/BaseFont/STSong-Light/CIDSystemInfo<</Registry(Adobe)"
                              "/Ordering(GB1)/Supplement 2>>/DW 1000/W[1[500]814[500]]>>]>>"};
    QByteArray pageReferences;
    for (const auto &page : report.pages) {
        // The content consists of operators, which follow their values: "re f" fills a rectangle, and "BT … ET" writes
        // a text. "Tf" selects its font, and "Td" its position.
        QByteArray content;
        for (const auto &item : page) {
            const auto formatNumber = [](double value) { return QByteArray::number(value, 'f', 1); };
            const auto distanceFromBottom = report.pageHeight - item.y;
            if (item.kind == ReportPageItem::Line)
                content += formatNumber(item.x) + ' ' + formatNumber(distanceFromBottom) + ' ' +
                           formatNumber(item.width) + " 0.6 re f\n";
            double baseline = distanceFromBottom - item.size - 2;
            if (item.kind == ReportPageItem::Text)
                for (const auto &text : item.content.split('\n', Qt::SkipEmptyParts)) {
                    QByteArray glyphs;
                    for (const auto letter : text)
                        glyphs += QByteArray::number(letter.unicode(), 16).rightJustified(4, '0');
                    content += "BT /F " + formatNumber(item.size) + " Tf " + formatNumber(item.x) + ' ' +
                               formatNumber(baseline) + " Td <" + glyphs + "> Tj ET\n";
                    baseline -= item.size + 3;
                }
        }
        objects << "<</Length " + QByteArray::number(content.size()) + ">>stream\n" + content + "endstream";
        const auto stream = QByteArray::number(objects.size());
        objects << "<</Type/Page/Parent 2 0 R/Resources<</Font<</F 3 0 R>>>>/Contents " + stream + " 0 R>>";
        pageReferences += QByteArray::number(objects.size()) + " 0 R ";
    }
    constexpr int pageListIndex = 1;
    objects[pageListIndex] = "<</Type/Pages/Kids[" + pageReferences + "]/Count " +
                             QByteArray::number(report.pages.size()) + "/MediaBox[0 0 " +
                             QByteArray::number(report.pageWidth) + ' ' + QByteArray::number(report.pageHeight) + "]>>";
    // The file ends with a table ("xref") of the positions at which the objects begin.
    QByteArray file = "%PDF-1.4\n", objectPositions;
    for (int i = 0; i < objects.size(); ++i) {
        objectPositions += QByteArray::number(file.size()).rightJustified(10, '0') + " 00000 n \n";
        file += QByteArray::number(i + 1) + " 0 obj\n" + objects[i] + "\nendobj\n";
    }
    const auto count = QByteArray::number(objects.size() + 1); // with object 0, which each PDF file must list
    return file + "xref\n0 " + count + "\n0000000000 65535 f \n" + objectPositions + "trailer<</Size " + count +
           "/Root 1 0 R>>\nstartxref\n" + QByteArray::number(file.size()) + "\n%%EOF\n";
}
