#pragma once

#include <QHash>
#include <QXmlStreamReader>

// Returns the texts of the current element's children by element name.
inline QHash<QString, QString> readChildTexts(QXmlStreamReader &xml)
{
    QHash<QString, QString> texts;
    while (xml.readNextStartElement()) {
        const auto name = xml.name().toString();
        texts[name] = xml.readElementText(QXmlStreamReader::SkipChildElements).trimmed();
    }
    return texts;
}
