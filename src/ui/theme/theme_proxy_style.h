#pragma once

#include <QProxyStyle>

class QLineEdit;

// The part of the program's look that a style sheet can't define, such as distances, delays and the behaviour of
// controls. Also draws checkboxes and radio buttons, so that they look the same in forms and grids.
class ThemeProxyStyle : public QProxyStyle
{
public:
    // The style sets the style sheet `sheet` for each window. If it were set for the whole QApplication, Qt would apply
    // it to all fields again each time they get a new parent.
    explicit ThemeProxyStyle(const QString &sheet);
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
    void polishLineEdit(QLineEdit *field);
    bool filterLineEditEvent(QLineEdit *field, QEvent *event);
    void applyStyleSheetToWindow(QWidget *window);

    const QString sheet;
};
