#pragma once

#include <QProxyStyle>

// What a style sheet can't say: distances, delays and habits of the controls. It draws the marks of check boxes and
// radio buttons, which are the same in a form and in a grid.
class ThemeStyle : public QProxyStyle
{
public:
    // The sheet goes to each window by itself. That of an application would be worked out anew for all fields at each
    // widget that they are put into while a form is made.
    explicit ThemeStyle(const QString &sheet);
    void polish(QWidget *widget) override;
    void unpolish(QWidget *widget) override;
    using QProxyStyle::polish;
    using QProxyStyle::unpolish;
    void drawPrimitive(PrimitiveElement, const QStyleOption *, QPainter *, const QWidget *) const override;
    int pixelMetric(PixelMetric, const QStyleOption *, const QWidget *) const override;
    QIcon standardIcon(StandardPixmap, const QStyleOption *, const QWidget *) const override;
    int styleHint(StyleHint, const QStyleOption *, const QWidget *, QStyleHintReturn *) const override;

protected:
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    void applyStyleSheet(QWidget *window);

    const QString sheet;
};
