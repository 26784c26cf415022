#pragma once

#include <QLayout>
#include <memory>

// Arranges fields with their captions beside them. Create it with Form{...} from layout.h. All captions of a column are
// as wide as the longest one, up to a limit, and all fields have the same width. A row may contain several pairs of
// caption and field. If a field is hidden, so is its caption.
class FormLayout : public QLayout
{
public:
    // Lengths in points. A point is a pixel if the window has 1024 by 768 pixels, and grows with the window. In these
    // names, "header" is the caption of a field, and "body" the field itself.
    struct Measures
    {
        double paddingLeft = 5;
        double paddingTop = 5;
        // If set, the fields use the whole width of the form up to this margin. If not, all fields get the width that
        // the widest one needs.
        std::optional<double> paddingRight{};
        double horizontalGap = 5; // the gap gets smaller if there isn't enough space for the fields
        double verticalGap = 5;
        // The normal limit for captions; 0: no limit. If there is space left, a longer caption gets up to twice
        // this width.
        double maxHeaderWidth = 100;
        std::optional<double> headerWidth{}; // a fixed width for all captions
        std::optional<double> bodyWidth{};   // a fixed width for all fields
    };
    static const Measures fullWidthFormMeasures;

    FormLayout() = default;
    ~FormLayout() override;

    Measures measures;

    // Adds a caption with its field, or with a layout that contains several fields. If `caption` is null, the field
    // takes a whole row.
    void addCaptionAndField(QWidget *caption, QWidget *field);
    void addCaptionAndField(QWidget *caption, QLayout *fields);
    void endRow() { ++currentRow; }
    int pairsInCurrentRow() const;

    QSize sizeHint() const override;
    // The height if no text has to wrap. A narrow form is higher: see heightForWidth().
    QSize minimumSize() const override { return {0, heightForWidth(QLAYOUTSIZE_MAX)}; }
    bool hasHeightForWidth() const override { return true; }
    int heightForWidth(int width) const override { return measureOrArrange({0, 0, width, 0}, Measure); }
    void setGeometry(const QRect &rect) override;
    int count() const override { return int(items.size()); }
    QLayoutItem *itemAt(int index) const override { return items.value(index); }
    QLayoutItem *takeAt(int index) override;
    void addItem(QLayoutItem *item) override;

private:
    struct CaptionAndField
    {
        QLayoutItem *caption, *field; // if `caption` is null, the field takes a whole row
        int row, column;
    };
    struct ColumnWidths
    {
        QList<int> captions, fields; // one width for each column
        QList<int> fullCaptions;     // the widths that the captions need to be shown in full
        int gap = 0;
        // The gaps within and between the pairs of caption and field.
        int gapCount() const { return 2 * int(fields.size()) - 1; }
    };

    QLayoutItem *addWidgetItem(QWidget *widget);
    void addPair(QLayoutItem *caption, QLayoutItem *field);
    ColumnWidths preferredColumnWidths() const;
    // Adjusts the preferred widths to the width of the form. If that isn't known yet, it is 0: the columns then get
    // the widths that they need.
    ColumnWidths calculateColumnWidths(int width) const;
    int widestSingleColumnField(int columnCount) const;
    static int shrinkGaps(ColumnWidths &widths, int missingWidth);
    int widenCaptions(ColumnWidths &widths, int spareWidth) const;
    int widestFieldExceptLongTexts() const;
    enum Task { Measure, Arrange };
    // Returns the height of the form. With Arrange, also moves the widgets to their places.
    int measureOrArrange(const QRect &rect, Task task) const;
    // `endPair` is the index after the last pair of the row.
    int heightOfRow(qsizetype firstPair, qsizetype endPair, int rowWidth, const ColumnWidths &widths) const;
    void arrangeRow(qsizetype firstPair, qsizetype endPair, const QRect &rowRect, const ColumnWidths &widths) const;

    QList<QLayoutItem *> items;
    QList<CaptionAndField> pairs;
    int currentRow = 0;
};
