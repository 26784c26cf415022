/*
 * Draws icons from SVG files in the resources and tints them when they are shown. icon() looks up
 * the name in a table and puts the file name into an icon engine, which picks the colour from the
 * button's state at each request. Finished pictures go into QPixmapCache, so another icon with the
 * same file, colour and size reuses them. Coloured squares take a separate path: they are painted
 * once into a pixmap and keep their colour in each state.
 */
#include "ui/theme/icon.h"

#include <QFile>
#include <QIconEngine>
#include <QPainter>
#include <QPixmapCache>
#include <QSvgRenderer>

namespace {
// The search takes the first entry with a matching name, so a second entry with the same name
// would have no effect. iconNames() returns the names in this order.
constexpr struct
{
    // The file name has neither folder nor extension: "plus-lg" is read from
    // ":/icons/plus-lg.svg".
    const char *name, *svgFileName;
} iconSvgFiles[] = {
    {"add", "plus-lg"},
    {"alarm", "alarm"},
    {"arrival", "box-arrow-in-right"},
    {"audit", "moon-stars"},
    {"back", "arrow-left"},
    {"bed", "bed"},
    {"bell", "bell"},
    {"bill", "receipt"},
    {"board", "grid-3x3-gap"},
    {"breakfast", "cup-hot"},
    {"building", "building"},
    {"calculator", "calculator"},
    {"calendar", "calendar3"},
    {"camera", "camera"},
    {"card", "credit-card"},
    {"cash", "cash-coin"},
    {"chart", "bar-chart-line"},
    {"cleaning", "broom"},
    {"clock", "clock"},
    {"close", "x-lg"},
    {"cloud", "cloud"},
    {"company", "buildings"},
    {"copy", "files"},
    {"delete", "trash3"},
    {"departure", "box-arrow-right"},
    {"device", "hdd-network"},
    {"done", "check-circle"},
    {"door", "door-open"},
    {"down", "chevron-down"},
    {"download", "download"},
    {"edit", "pencil"},
    {"error", "x-octagon"},
    {"export", "file-earmark-spreadsheet"},
    {"filter", "funnel"},
    {"first", "chevron-bar-left"},
    {"forward", "arrow-right"},
    {"gift", "gift"},
    {"group", "people"},
    {"guest", "person"},
    {"help", "question-circle"},
    {"history", "clock-history"},
    {"home", "house"},
    {"identity", "person-vcard"},
    {"info", "info-circle"},
    {"insert", "plus-circle"},
    {"key", "key"},
    {"language", "translate"},
    {"last", "chevron-bar-right"},
    {"left", "chevron-left"},
    {"link", "link"},
    {"list", "list-ul"},
    {"lock", "lock"},
    {"logout", "power"},
    {"luggage", "luggage"},
    {"mail", "envelope"},
    {"member", "gem"},
    {"menu", "list"},
    {"message", "chat-left-text"},
    {"more", "three-dots"},
    {"move", "arrow-left-right"},
    {"network", "wifi"},
    {"note", "sticky"},
    {"ok", "check-lg"},
    {"online", "globe2"},
    {"password", "shield-lock"},
    {"phone", "telephone"},
    {"picture", "image"},
    {"pin", "pin-angle"},
    {"print", "printer"},
    {"program", "mivo"},
    {"rain", "cloud-rain"},
    {"rate", "tag"},
    {"rebuild", "rebuild"},
    {"refresh", "arrow-clockwise"},
    {"remove", "dash-lg"},
    {"repair", "wrench"},
    {"reservation", "calendar-check"},
    {"right", "chevron-right"},
    {"rights", "person-lock"},
    {"safe", "safe"},
    {"save", "save"},
    {"scan", "upc-scan"},
    {"search", "search"},
    {"settings", "gear"},
    {"shop", "shop"},
    {"snow", "cloud-snow"},
    {"split", "scissors"},
    {"star", "star"},
    {"sun", "sun"},
    {"sunCloud", "cloud-sun"},
    {"tray", "inbox"},
    {"undo", "arrow-counterclockwise"},
    {"unlock", "unlock"},
    {"up", "chevron-up"},
    {"upload", "upload"},
    {"user", "person-circle"},
    {"users", "person-gear"},
    {"walkIn", "person-plus"},
    {"wallet", "wallet2"},
    {"warning", "exclamation-triangle"},
};

// An icon that is drawn from an SVG file. Its colour depends on the state of the button that shows it.
class TintedIcon : public QIconEngine
{
public:
    TintedIcon(const char *svgFileName, std::optional<Theme::Colour> fixedColour)
        : svgFileName(svgFileName)
        , fixedColour(fixedColour)
    {}

    void paint(QPainter *painter, const QRect &rect, QIcon::Mode mode, QIcon::State state) override
    {
        // The rectangle is in logical units. With a ratio of 2, a 16x16 rectangle gets a picture
        // of 32x32 pixels, which keeps it sharp.
        const double ratio = painter->device()->devicePixelRatio();
        painter->drawPixmap(rect, scaledPixmap(rect.size() * ratio, mode, state, ratio));
    }

    QPixmap pixmap(const QSize &size, QIcon::Mode mode, QIcon::State state) override
    {
        return scaledPixmap(size, mode, state, 1);
    }

    // `size` is in pixels of the screen, so the scale isn't needed.
    QPixmap scaledPixmap(const QSize &size, QIcon::Mode mode, QIcon::State state, qreal /* scale */) override
    {
        // The state is reduced to a colour before the cache is searched, so a checked button and
        // one under the mouse share a picture.
        const QColor colour = Theme::colour(colourFor(mode, state));
        // Everything that changes the picture must be part of the key, for example
        // "icon/bell/#566271/32x32". Otherwise, icons would get each other's pictures.
        const QString cacheKey =
            QString("icon/%1/%2/%3x%4").arg(svgFileName, colour.name()).arg(size.width()).arg(size.height());
        QPixmap pixmap;
        if (QPixmapCache::find(cacheKey, &pixmap))
            return pixmap;
        pixmap = QPixmap(size);
        // A new pixmap has undefined content, and the drawing may not cover all of it.
        pixmap.fill(Qt::transparent);
        QFile file(QString(":/icons/%1.svg").arg(svgFileName));
        // If the file can't be opened, the picture stays transparent and is cached like any other.
        if (file.open(QFile::ReadOnly)) {
            // Only the parts of the drawing that use "currentColor" are tinted. The replacement
            // happens in the text of the SVG, before it is parsed.
            QSvgRenderer drawing(file.readAll().replace("currentColor", colour.name().toLatin1()));
            drawing.setAspectRatioMode(Qt::KeepAspectRatio);
            // This painter ends with the block, before the pixmap is copied into the cache.
            QPainter painter(&pixmap);
            drawing.render(&painter);
        }
        QPixmapCache::insert(cacheKey, pixmap);
        return pixmap;
    }

    // QIcon needs a copy of the engine when a shared icon is changed. The file name and the fixed
    // colour are all it has to copy.
    QIconEngine *clone() const override { return new TintedIcon(*this); }
    QString key() const override { return "TintedIcon"; }

private:
    // The order of the checks matters: a disabled button is grey even if its icon has a fixed
    // colour, and a fixed colour ignores the mouse and the checked state.
    Theme::Colour colourFor(QIcon::Mode mode, QIcon::State state) const
    {
        if (mode == QIcon::Disabled)
            return Theme::TextDisabled;
        if (fixedColour)
            return *fixedColour;
        return state == QIcon::On || mode == QIcon::Active ? Theme::Accent : Theme::TextMuted;
    }

    QString svgFileName;
    // Empty if the colour follows the state of the button.
    std::optional<Theme::Colour> fixedColour;
};

QIcon createIconByName(const char *name, std::optional<Theme::Colour> fixedColour)
{
    for (const auto &iconFile : iconSvgFiles)
        if (qstrcmp(iconFile.name, name) == 0)
            return QIcon(new TintedIcon(iconFile.svgFileName, fixedColour));
    // An unknown name gives an empty icon and a warning in the log, so the program continues
    // without the picture.
    qWarning("There is no icon named %s.", name);
    return {};
}
} // namespace

QIcon icon(const char *name) { return createIconByName(name, {}); }

QIcon icon(const char *name, Theme::Colour colour) { return createIconByName(name, colour); }

QIcon createColourSquareIcon(const QColor &colour)
{
    // The size is computed once, so an existing icon keeps its pixels if the scale factor changes
    // later.
    const int iconSize = Theme::size(Theme::Icon);
    constexpr int pixelRatio = 2; // so that the icon is also sharp on screens with a high resolution
    QPixmap pixmap(QSize(iconSize, iconSize) * pixelRatio);
    // From here on, the painter works in logical units: at a scale factor of 1, it sees 16x16
    // units on 32x32 pixels.
    pixmap.setDevicePixelRatio(pixelRatio);
    pixmap.fill(Qt::transparent);
    QPainter painter(&pixmap);
    painter.setRenderHint(QPainter::Antialiasing);
    // The darker border keeps a white square visible on a white background.
    const QColor borderColour = colour.darker(130);
    painter.setPen(borderColour);
    painter.setBrush(colour);
    // With an icon size of 16, the margin is 3.2 on each side, which leaves a square of 9.6.
    const double margin = iconSize * 0.2, cornerRadius = 2;
    painter.drawRoundedRect(QRectF(margin, margin, iconSize - 2 * margin, iconSize - 2 * margin), cornerRadius,
                            cornerRadius);
    // The painter must release the pixmap before the icon takes its copies.
    painter.end();
    QIcon icon(pixmap);
    icon.addPixmap(pixmap, QIcon::Disabled); // otherwise, Qt would show a grey square on a disabled button
    return icon;
}

QList<QByteArray> iconNames()
{
    QList<QByteArray> names;
    for (const auto &iconFile : iconSvgFiles)
        names << iconFile.name;
    return names;
}
