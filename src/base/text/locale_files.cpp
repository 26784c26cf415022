#include "base/text/locale_files.h"

#include <QDir>
#include <QFileInfo>
#include <QJsonDocument>
#include <QRegularExpression>
#include <QSaveFile>
#include <QXmlStreamReader>
#include <QXmlStreamWriter>

#include "moc_locale_files.cpp"

RECORDS(Locale, LocaleText)

namespace {

// Labels of standard buttons. Texts of the workstation or the hotel don't replace them.
const QStringList nonCustomizableTextKeys{"okLabel", "cancelLabel", "yesLabel", "noLabel"};

using LocalePathResolver = std::function<QString(const QString &)>;
LocalePathResolver workstationLocalePathResolver, hotelLocalePathResolver;

QString bundledLocaleFilePath(const QString &name) { return ":/language/" + name; }

// Returns an empty path if the name contains a folder, such as "../secret.xml".
QString resolveIfPlainFileName(const LocalePathResolver &resolver, const QString &name)
{
    return resolver && !name.isEmpty() && QFileInfo(name).fileName() == name ? resolver(name) : QString();
}

// Calls `parse` for each child of the root. Returns nothing if the file is damaged.
template <class T>
QList<T> parseXmlFileChildren(const QString &path, const std::function<T(QXmlStreamReader &)> &parse)
{
    QList<T> rows;
    QFile file(path);
    if (path.isEmpty() || !file.open(QFile::ReadOnly))
        return rows;
    QXmlStreamReader xml(&file);
    xml.readNextStartElement();
    while (xml.readNextStartElement())
        rows << parse(xml);
    while (!xml.atEnd()) // finds errors in the rest of the file
        xml.readNext();
    return xml.hasError() ? QList<T>() : rows;
}

// Removes blanks at both ends, but keeps no-break spaces. They separate the text from a value that is displayed next to
// the text.
QString trimExceptNoBreakSpaces(QStringView text)
{
    const auto isBlank = [](QChar c) { return c == u' ' || c == u'\t' || c == u'\r' || c == u'\n'; };
    while (!text.isEmpty() && isBlank(text.front()))
        text = text.sliced(1);
    while (!text.isEmpty() && isBlank(text.back()))
        text.chop(1);
    return text.isEmpty() ? QLatin1String("") : text.toString();
}

QList<LocaleText> readTexts(const QString &path)
{
    auto texts = parseXmlFileChildren<LocaleText>(path, [](QXmlStreamReader &xml) {
        const auto attributes = xml.attributes();
        LocaleText text;
        text.key = xml.name().toString();
        text.parent = attributes.value("parent").toString();
        text.type = attributes.value("type").toString();
        text.editable = attributes.value("editable") != QLatin1String("false");
        text.text = trimExceptNoBreakSpaces(xml.readElementText(QXmlStreamReader::IncludeChildElements));
        return text;
    });
    QSet<QString> keys; // the first text of each key counts
    texts.removeIf([&](const LocaleText &text) {
        const bool isRepeated = keys.contains(text.key);
        keys.insert(text.key);
        return isRepeated;
    });
    return texts;
}

QList<Locale> readAvailableLanguages(const QString &path)
{
    static const QRegularExpression localeCode("^[A-Za-z]+(_[A-Za-z]+)*$");
    auto locales = parseXmlFileChildren<Locale>(path, [](QXmlStreamReader &xml) {
        Locale locale;
        locale.label = xml.attributes().value("label").toString();
        locale.code = xml.attributes().value("code").toString();
        locale.path = xml.attributes().value("path").toString();
        if (locale.path.isEmpty())
            locale.path = locale.code + ".xml";
        xml.skipCurrentElement();
        return locale;
    });
    locales.removeIf([](const Locale &locale) { return !localeCode.match(locale.code).hasMatch(); });
    return locales;
}

bool isJsonList(const QString &text)
{
    return text.startsWith('[') && QJsonDocument::fromJson(text.toUtf8()).isArray();
}

QHash<QString, qsizetype> textIndexesByKey(const QList<LocaleText> &texts)
{
    QHash<QString, qsizetype> indexes;
    for (qsizetype i = 0; i < texts.size(); ++i)
        indexes.insert(texts[i].key, i);
    return indexes;
}

// Returns an empty text if that fails.
QByteArray writeTextsAsXml(const QList<LocaleText> &texts)
{
    QByteArray data;
    QXmlStreamWriter xml(&data);
    xml.setAutoFormatting(true);
    xml.setAutoFormattingIndent(2);
    xml.writeStartElement("Strings");
    for (const LocaleText &text : texts) {
        const bool isElementEmpty = text.text.isEmpty();
        if (isElementEmpty)
            xml.writeEmptyElement(text.key);
        else
            xml.writeStartElement(text.key);
        if (!text.parent.isEmpty())
            xml.writeAttribute("parent", text.parent);
        if (!text.editable)
            xml.writeAttribute("editable", "false");
        if (!text.type.isEmpty())
            xml.writeAttribute("type", text.type);
        if (!isElementEmpty) {
            xml.writeCharacters(text.text);
            xml.writeEndElement();
        }
    }
    xml.writeEndElement();
    return xml.hasError() ? QByteArray() : data;
}

} // namespace

void LocaleFiles::setWorkstationPathResolver(std::function<QString(const QString &)> resolver)
{
    workstationLocalePathResolver = std::move(resolver);
}
void LocaleFiles::setHotelPathResolver(std::function<QString(const QString &)> resolver)
{
    hotelLocalePathResolver = std::move(resolver);
}

QList<Locale> LocaleFiles::locales()
{
    const auto workstationLocales =
        readAvailableLanguages(resolveIfPlainFileName(workstationLocalePathResolver, "Language.xml"));
    return workstationLocales.isEmpty() ? readAvailableLanguages(bundledLocaleFilePath("Language.xml"))
                                        : workstationLocales;
}

QList<LocaleText> LocaleFiles::texts(const QString &name)
{
    auto texts = readTexts(bundledLocaleFilePath(name));
    for (LocaleText &text : texts)
        if (nonCustomizableTextKeys.contains(text.key))
            text.editable = false;
    auto indexes = textIndexesByKey(texts);
    const auto customTexts = readTexts(resolveIfPlainFileName(workstationLocalePathResolver, name)) +
                             readTexts(resolveIfPlainFileName(hotelLocalePathResolver, name));
    for (const LocaleText &customText : customTexts) { // the hotel's texts come last, so they replace the others
        if (customText.text.isEmpty() || nonCustomizableTextKeys.contains(customText.key))
            continue;
        if (!indexes.contains(customText.key)) {
            indexes[customText.key] = texts.size();
            texts << customText;
            continue;
        }
        QString &text = texts[indexes[customText.key]].text;
        // The program uses the items of some texts, so a list can only be replaced by another list.
        const bool wouldLoseList = isJsonList(text) && !isJsonList(customText.text);
        if (!wouldLoseList)
            text = customText.text;
    }
    return texts;
}

bool LocaleFiles::save(const QString &name, const QList<std::pair<QString, QString>> &newTexts)
{
    static const QRegularExpression elementName("^[A-Za-z_][A-Za-z0-9_.-]*$");
    static const QRegularExpression invalidXmlCharacters("[\\x00-\\x08\\x0b\\x0c\\x0e-\\x1f\\x{fffe}\\x{ffff}]");

    const auto &resolver = hotelLocalePathResolver ? hotelLocalePathResolver : workstationLocalePathResolver;
    const QString path = resolveIfPlainFileName(resolver, name);
    auto texts = readTexts(path);
    auto indexes = textIndexesByKey(texts);
    for (const auto &[key, text] : newTexts) {
        if (!elementName.match(key).hasMatch())
            return false;
        if (!indexes.contains(key)) {
            indexes[key] = texts.size();
            texts.emplaceBack().key = key;
        }
        texts[indexes[key]].text = QString(text).remove(invalidXmlCharacters);
    }

    const QByteArray data = writeTextsAsXml(texts);
    if (data.isEmpty())
        return false;
    QDir().mkpath(QFileInfo(path).path());
    QSaveFile file(path);
    if (path.isEmpty() || !file.open(QFile::WriteOnly))
        return false;
    file.write("<?xml version=\"1.0\" encoding=\"utf-8\" standalone=\"no\"?>\r\n" + data.trimmed());
    return file.commit();
}
