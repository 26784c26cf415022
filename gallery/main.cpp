/*
 * Starts the gallery and puts each page into a tab. It then either runs as a normal window or
 * writes the chosen page to a picture and ends. Locale, scale and theme are set before the pages
 * are made, because the pages calculate scaled sizes while they are built. When a picture is
 * requested, the exit code tells whether it was saved.
 */
#include "base/text/locale_files.h"
#include "pages.h"
#include "ui/theme/theme.h"

#include <QAbstractButton>
#include <QApplication>
#include <QComboBox>
#include <QCommandLineParser>
#include <QFrame>
#include <QScrollArea>
#include <QTabWidget>

namespace {
// The order gives both the order of the tabs and the numbers for --page: "Buttons" is 0, "Grids"
// is 2 and "Dates" is 8.
constexpr struct
{
    const char *title;
    QWidget *(*make)();
} pages[] = {
    {"Buttons", createButtonsPage}, {"Fields", createFieldsPage},    {"Grids", createGridsPage},
    {"Frames", createFramesPage},   {"Dialogs", createDialogsPage},  {"Controls", createControlsPage},
    {"Icons", createIconsPage},     {"Codes", createCodeFieldsPage}, {"Dates", createDatesPage},
};
} // namespace

QWidget *createTitledFrame(const char *title, QLayout *content)
{
    auto *frame = new QFrame;
    setStyleClass(frame, "card");
    auto *caption = new QLabel(title);
    setStyleClass(caption, "title");
    // The caption keeps its height, and the content, with the factor 1, takes the rest of the
    // card.
    caption->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    Column{caption, {content, 1}}.attachTo(frame);
    return frame;
}

int main(int argc, char **argv)
{
    QApplication app(argc, argv);
    QCommandLineParser parser;
    parser.setApplicationDescription("Shows every control of Mivo in every state.");
    parser.addHelpOption();
    parser.addOptions({{"picture", "Write the page to a picture and leave.", "file"},
                       {"page", "The page to show, from 0.", "number", "0"},
                       {"press", "The button of the page to press first, from 0.", "number"},
                       {"scale", "How much larger than on a window of 1024 by 768.", "factor", "1"},
                       {"locale", "zh_CN, zh_TW, en_US or ko_KR.", "code", "en_US"}});
    // Ends the program itself after --help or an unknown option.
    parser.process(app);
    Language::setLocale(parser.value("locale"));
    Theme::setScaleFactor(parser.value("scale").toDouble());
    Theme::apply(app);

    if (parser.isSet("picture"))
        QCursor::setPos(9999, 9999); // so that no control is hovered
    // Declared after `app`, so that it is destroyed first: widgets need a living QApplication.
    QTabWidget window;
    for (const auto &[title, make] : pages) {
        auto *page = make();
        auto *area = new QScrollArea;
        // Lets the page grow with the window. Without this, it would keep its own size.
        area->setWidgetResizable(true);
        area->setWidget(page);
        window.addTab(area, title);
    }
    auto *languages = new QComboBox;
    setStyleClass(languages, "flat");
    for (const Locale &locale : LocaleFiles::locales())
        languages->addItem(locale.label, locale.code);
    // Selects the current locale in the list. This doesn't call the function connected below, as
    // activated() is emitted only when the user chooses an entry.
    languages->setCurrentIndex(languages->findData(Language::locale()));
    QObject::connect(languages, &QComboBox::activated, languages,
                     [=] { Language::setLocale(languages->currentData().toString()); });
    window.setCornerWidget(languages);

    window.setCurrentIndex(parser.value("page").toInt());
    window.resize(Theme::size(1024), Theme::size(768));
    window.show();
    // Searches all levels below the current tab, so buttons inside larger controls count too.
    if (parser.isSet("press"))
        window.currentWidget()->findChildren<QAbstractButton *>().value(parser.value("press").toInt())->click();
    if (!parser.isSet("picture"))
        return app.exec();
    // The cast holds because each tab was added above as a QScrollArea.
    auto *area = static_cast<QScrollArea *>(window.currentWidget());
    area->setFocus(); // so that no control is shown with the focus
    // Enlarges the window, so that the picture shows the whole page.
    const int hiddenHeight = area->widget()->sizeHint().height() - area->viewport()->height();
    window.resize(window.width(), window.height() + std::max(0, hiddenHeight));
    // Handles the pending resize and layout events, so that the picture shows the new size.
    app.processEvents();
    return window.grab().save(parser.value("picture")) ? 0 : 1;
}
