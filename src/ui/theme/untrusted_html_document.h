#pragma once

#include <QTextDocument>

// A document with HTML from an untrusted source, such as a message. It can't load any files or pictures.
class UntrustedHtmlDocument : public QTextDocument
{
public:
    // If no width is given, the text isn't wrapped.
    UntrustedHtmlDocument(const QString &html, const QFont &font, int width = -1);
    static int margin(); // the space between the edges of the document and its text

protected:
    QVariant loadResource(int type, const QUrl &name) override;
};
