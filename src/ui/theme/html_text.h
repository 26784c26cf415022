#pragma once

#include <QTextDocument>

// HTML from outside, such as a message. It may not load files, however it names them.
class HtmlText : public QTextDocument
{
public:
    // Without a width it stays in one line.
    HtmlText(const QString &html, const QFont &font, int width = -1);

protected:
    QVariant loadResource(int type, const QUrl &name) override;
};
