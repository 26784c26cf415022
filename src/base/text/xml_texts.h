#pragma once

#include <QHash>
#include <QXmlStreamReader>

// The texts right below the element that was begun last, by the names of their own elements.
inline QHash<QString, QString> readChildTexts(QXmlStreamReader &xml)
{
    QHash<QString, QString> texts;
    while (xml.readNextStartElement()) {
        const auto name = xml.name().toString();
        texts[name] = xml.readElementText(QXmlStreamReader::SkipChildElements).trimmed();
    }
    return texts;
}
