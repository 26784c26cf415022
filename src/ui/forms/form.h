#pragma once

#include <QLayout>
#include <memory>

// Captions beside their fields, made with Form{...} of layout.h. The captions are as wide as the widest of them, up to
// a cap, and the fields all have one width. A row may hold several pairs, and a hidden field hides its caption.
class FormLayout : public QLayout
{
public:
    // Points on a window of 1024 by 768.
    struct Measures
    {
        double paddingLeft = 5;
        double paddingTop = 5;
        std::optional<double>
            paddingRight{};       // the fields fill the room up to here; else they are as wide as the widest
        double horizontalGap = 5; // less where the fields lack room
        double verticalGap = 5;
        double maxHeaderWidth = 100; // 0: no cap
        bool wholeCaptions = true;   // up to twice the cap, where the fields leave room
        std::optional<double> headerWidth{};
        std::optional<double> bodyWidth{};
    };
    // For a form that fills a step or a dialog.
    static const Measures wide;

    FormLayout() = default;
    ~FormLayout() override;

    Measures measures;

    // A pair without a caption takes a whole row. One of the two is given for the field.
    void addPair(QWidget *caption, QWidget *field, QLayout *fields);
    void endRow() { ++row; }
    // In the row that isn't ended yet.
    int pairsInRow() const;

    QSize sizeHint() const override;
    // Texts that wrap need more than this where it is narrow: see heightForWidth().
    QSize minimumSize() const override { return {0, heightForWidth(QLAYOUTSIZE_MAX)}; }
    bool hasHeightForWidth() const override { return true; }
    int heightForWidth(int width) const override { return arrange({0, 0, width, 0}, false); }
    void setGeometry(const QRect &rect) override;
    int count() const override { return int(items.size()); }
    QLayoutItem *itemAt(int index) const override { return items.value(index); }
    QLayoutItem *takeAt(int index) override;
    void addItem(QLayoutItem *item) override;

private:
    struct Pair
    {
        QLayoutItem *caption, *field;
        int row, column;
    };
    struct Widths
    {
        QList<int> captions, fields; // by column
        int gap = 0;
    };

    Widths widths(int width) const;
    int arrange(const QRect &rect, bool place) const;

    QList<QLayoutItem *> items;
    QList<Pair> pairs;
    int row = 0;
};
