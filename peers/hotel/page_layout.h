#pragma once

#include "hotel/report/report_document.h"
#include "hotel/system/hotel.h"

#include <set>

// Lays out a report on A4 pages from top to bottom, with automatic page breaks.
class PageLayout
{
public:
    // Each page begins with the hotel's name and address.
    explicit PageLayout(const Hotel &hotel);

    // Adds a title, which is repeated at the bottom of each page with a note such as the account number.
    void addTitle(const QString &chinese, const QString &english, const QString &note = {});
    // Adds captions with their values, two pairs in each line.
    void addFields(const QList<std::pair<QString, QString>> &pairs);
    // Adds the totals of a bill, one below the other at the right.
    void addTotals(const QList<std::pair<QString, QString>> &pairs);

    struct Column
    {
        QString caption;
        double width;
        QString align = "left"; // or "right"
    };
    // Adds a table. A row with a single text, such as the name of a group, uses the whole width. `boldRows` are the
    // indexes of rows to print in bold, such as the sums of a group.
    void addTable(const QList<Column> &columns, const QList<QStringList> &rows, const QStringList &totals = {},
                  const std::set<int> &boldRows = {});
    void addParagraph(const QString &text);
    // Adds the field for the guest's signature, with a picture of the signature if the guest has already signed.
    void addSignatureField(const QVariantMap &parameters, const QByteArray &picture);

    ReportDocument finishWithPageNumbers();

private:
    enum FontWeight { Normal, Bold };
    void beginPage();
    void reserveHeight(double height); // begins a new page if so much doesn't fit on this one
    struct TextStyle
    {
        double size = 10;
        FontWeight weight = Normal;
        QString align = "left"; // or "right" or "center"
        double height = 16;     // of the area for the text
    };
    void addText(double x, double width, const QString &text, const TextStyle &style);
    void addHorizontalLine(double spaceAbove = 0);
    void addCells(const QList<Column> &columns, const QStringList &texts, FontWeight weight);

    const Hotel hotel;
    QString footer;
    ReportDocument report;
    double nextY = 0; // where the next text begins, in points below the top of the page
};

// Returns the pages as a PDF file, without pictures.
QByteArray toPdf(const ReportDocument &report);
