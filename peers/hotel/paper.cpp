#include "paper.h"

#include "hotel/bill/signature.h"

namespace {
constexpr double left = 45, width = 505, bottom = 780;

// Somewhat more than a letter takes in most fonts.
double room(QChar letter, double size) { return letter.unicode() >= 0x2e80 ? size : size * 0.6; }

// Broken into lines: at blanks, between Chinese signs, and inside a word that is longer than a line.
QString wrapped(const QString &text, double width, double size)
{
    double used = 0;
    for (const auto letter : text)
        used += room(letter, size);
    if (used <= width && !text.contains(u'\n'))
        return text;
    QString lines;
    used = 0;
    int mayBreak = -1;
    for (const auto letter : text) {
        if (letter == u'\n')
            used = 0;
        if (used + room(letter, size) > width && letter != u' ') {
            const int place = mayBreak > lines.lastIndexOf(u'\n') ? mayBreak : int(lines.size());
            lines.insert(place, u'\n');
            used = 0;
            for (int i = place + 1; i < lines.size(); ++i)
                used += room(lines[i], size);
        }
        lines += letter;
        used += room(letter, size);
        if (letter == u' ' || letter == u'-' || letter.unicode() >= 0x2e80)
            mayBreak = int(lines.size());
    }
    return lines;
}

double heightOf(const QString &lines, double size) { return double(lines.count(u'\n') + 1) * (size + 4); }
} // namespace

Paper::Paper(const Hotel &hotel)
    : hotel(hotel)
{
    begin();
}

void Paper::begin()
{
    report.pages.insert(report.pageCount++, {});
    y = 40;
    write(left, width, hotel.descript, 15, true, "center", 22);
    y += 22;
    // A hotel that writes English has the same in both languages.
    if (hotel.descriptEn != hotel.descript) {
        write(left, width, hotel.descriptEn, 10, false, "center");
        y += 16;
    }
    QStringList places{hotel.address1, hotel.address2, hotel.phone};
    places.removeDuplicates();
    write(left, width, places.join("  ·  "), 8, false, "center");
    y += 20;
    line();
}

void Paper::need(double height)
{
    if (y + height > bottom)
        begin();
}

void Paper::write(double x, double room, const QString &text, double size, bool bold, const QString &align,
                  double height)
{
    PageItem item;
    item.x = x;
    item.y = y;
    item.width = room;
    item.height = height;
    item.size = size;
    item.bold = bold;
    item.align = align;
    item.content = text;
    report.pages.last() += std::move(item);
}

void Paper::line(double above)
{
    y += above;
    PageItem item;
    item.kind = PageItem::Line;
    item.x = left;
    item.y = y;
    item.width = width;
    item.height = 0.6;
    report.pages.last() += item;
    y += 6;
}

void Paper::title(const QString &inChinese, const QString &inEnglish, const QString &note)
{
    footer = inChinese + ' ' + inEnglish + ' ' + note;
    y += 6;
    write(left, width, inChinese + "  " + inEnglish, 13, true, "center", 22);
    y += 32;
}

void Paper::fields(const QList<std::pair<QString, QString>> &pairs)
{
    constexpr double caption = 105, column = width / 2, size = 10;
    for (int i = 0; i < pairs.size(); i += 2) {
        const auto line = pairs.mid(i, 2);
        QStringList values;
        double height = 0;
        for (const auto &pair : line) {
            values << wrapped(pair.second, column - caption - 5, size);
            height = qMax(height, heightOf(values.last(), size));
        }
        need(height + 6);
        for (int j = 0; j < line.size(); ++j) {
            write(left + j * column, caption, line[j].first, 9, false, "left", size + 4);
            write(left + j * column + caption, column - caption, values[j], size, true, "left",
                  heightOf(values[j], size));
        }
        y += height + 6;
    }
    y += 6;
}

void Paper::sums(const QList<std::pair<QString, QString>> &pairs)
{
    need(18.0 * double(pairs.size()));
    for (const auto &[caption, sum] : pairs) {
        write(left + width - 260, 170, caption, 9, false, "right");
        write(left + width - 85, 80, sum, 10, true, "right");
        y += 18;
    }
    y += 6;
}

void Paper::cells(const QList<Column> &columns, const QStringList &texts, bool bold)
{
    double x = left, height = 0;
    if (texts.size() == 1) { // has the line for itself
        write(left, width, texts.first(), 9, bold);
        y += 17;
        return;
    }
    for (int i = 0; i < columns.size(); ++i) {
        const auto text = wrapped(texts.value(i), columns[i].width - 5, 9);
        write(x, columns[i].width - 5, text, 9, bold, columns[i].align, heightOf(text, 9));
        x += columns[i].width;
        height = qMax(height, heightOf(text, 9));
    }
    y += height + 4;
}

void Paper::table(const QList<Column> &columns, const QList<QStringList> &rows, const QStringList &totals,
                  const std::set<int> &strong)
{
    const auto head = [&] {
        QStringList captions;
        for (const auto &column : columns)
            captions << column.caption;
        cells(columns, captions, true);
        line(2);
    };
    need(60);
    line(4);
    head();
    for (int i = 0; i < rows.size(); ++i) {
        if (y + 30 > bottom) {
            begin();
            head();
        }
        cells(columns, rows[i], strong.contains(i));
    }
    line(2);
    if (!totals.isEmpty()) {
        need(30);
        cells(columns, totals, true);
        line(2);
    }
}

void Paper::text(const QString &text)
{
    const auto lines = wrapped(text, width, 9);
    const auto height = heightOf(lines, 9) + 8;
    need(height);
    write(left, width, lines, 9, false, "left", height);
    y += height + 6;
}

void Paper::signature(const QVariantMap &parameters, const QByteArray &picture)
{
    need(90);
    y += 14;
    write(left, 150, "客人签名 Guest's signature", 9, false, "left", 60);
    write(left + 150, 230, {}, 10, false, "left", 60);
    auto &place = report.pages.last().last();
    place.hyperlinkAnchor = SignAnchor::GUEST_SIGN;
    place.parameters = parameters;
    if (!picture.isEmpty()) {
        auto sign = place;
        sign.kind = PageItem::Picture;
        sign.hyperlinkAnchor.clear();
        sign.parameters.clear();
        sign.content = QString::fromLatin1(picture.toBase64());
        report.pages.last() += sign;
    }
    y += 60;
    line();
}

ReportPages Paper::finished()
{
    y = 800;
    for (auto page = report.pages.begin(); page != report.pages.end(); ++page) {
        PageItem number;
        number.x = left;
        number.y = y;
        number.width = width;
        number.height = 16;
        number.size = 8;
        number.align = "center";
        number.content = QStringLiteral("%1   %2 / %3").arg(footer).arg(page.key() + 1).arg(report.pageCount);
        *page += number;
    }
    return report;
}

// Readers bring the Chinese font themselves.
QByteArray pdf(const ReportPages &report)
{
    QList<QByteArray> objects{"<</Type/Catalog/Pages 2 0 R>>",
                              {},
                              "<</Type/Font/Subtype/Type0/BaseFont/STSong-Light/Encoding/UniGB-UCS2-H/DescendantFonts"
                              "[<</Type/Font/Subtype/CIDFontType0/BaseFont/STSong-Light/CIDSystemInfo<</Registry(Adobe)"
                              "/Ordering(GB1)/Supplement 2>>/DW 1000/W[1[500]814[500]]>>]>>"};
    QByteArray kids;
    for (const auto &page : report.pages) {
        QByteArray content;
        for (const auto &item : page) {
            const auto number = [](double value) { return QByteArray::number(value, 'f', 1); };
            const auto low = report.pageHeight - item.y;
            if (item.kind == PageItem::Line)
                content += number(item.x) + ' ' + number(low) + ' ' + number(item.width) + " 0.6 re f\n";
            double y = low - item.size - 2;
            if (item.kind == PageItem::Text)
                for (const auto &text : item.content.split('\n', Qt::SkipEmptyParts)) {
                    QByteArray code;
                    for (const auto letter : text)
                        code += QByteArray::number(letter.unicode(), 16).rightJustified(4, '0');
                    content += "BT /F " + number(item.size) + " Tf " + number(item.x) + ' ' + number(y) + " Td <" +
                               code + "> Tj ET\n";
                    y -= item.size + 3;
                }
        }
        objects << "<</Length " + QByteArray::number(content.size()) + ">>stream\n" + content + "endstream";
        const auto stream = QByteArray::number(objects.size());
        objects << "<</Type/Page/Parent 2 0 R/Resources<</Font<</F 3 0 R>>>>/Contents " + stream + " 0 R>>";
        kids += QByteArray::number(objects.size()) + " 0 R ";
    }
    objects[1] = "<</Type/Pages/Kids[" + kids + "]/Count " + QByteArray::number(report.pages.size()) +
                 "/MediaBox[0 0 " + QByteArray::number(report.pageWidth) + ' ' + QByteArray::number(report.pageHeight) +
                 "]>>";
    QByteArray file = "%PDF-1.4\n", places;
    for (int i = 0; i < objects.size(); ++i) {
        places += QByteArray::number(file.size()).rightJustified(10, '0') + " 00000 n \n";
        file += QByteArray::number(i + 1) + " 0 obj\n" + objects[i] + "\nendobj\n";
    }
    const auto count = QByteArray::number(objects.size() + 1);
    return file + "xref\n0 " + count + "\n0000000000 65535 f \n" + places + "trailer<</Size " + count +
           "/Root 1 0 R>>\nstartxref\n" + QByteArray::number(file.size()) + "\n%%EOF\n";
}
