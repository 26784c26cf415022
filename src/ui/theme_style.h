#pragma once

#include <QProxyStyle>

// Answers what a style sheet can't say: distances, delays and habits of the controls. It draws nothing.
class ThemeStyle : public QProxyStyle
{
public:
    ThemeStyle();
    int pixelMetric(PixelMetric, const QStyleOption *, const QWidget *) const override;
    int styleHint(StyleHint, const QStyleOption *, const QWidget *, QStyleHintReturn *) const override;
};
