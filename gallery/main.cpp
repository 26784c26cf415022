#include "pages.h"
#include "ui/theme.h"

#include <QApplication>
#include <QCommandLineParser>
#include <QFrame>
#include <QScrollArea>
#include <QTabWidget>

namespace {
constexpr struct
{
    const char *title;
    QWidget *(*make)();
} pages[] = {
    {"Buttons", buttons}, {"Fields", fields}, {"Grids", grids}, {"Frames", frames}, {"Icons", icons},
};
QString locale = "en_US";
} // namespace

QString word(const char *english)
{
    static const struct
    {
        const char *english, *simplified, *traditional, *korean;
    } words[] = {
        {"Save", "保存", "儲存", "저장"},
        {"Cancel", "取消", "取消", "취소"},
        {"Check in", "入住", "入住", "체크인"},
        {"Check out", "退房", "退房", "체크아웃"},
        {"Delete", "删除", "刪除", "삭제"},
        {"Reservation", "预订", "預訂", "예약"},
        {"Guest", "客人", "客人", "고객"},
        {"Room", "房间", "房間", "객실"},
        {"Arrival", "到店", "到店", "도착"},
        {"Departure", "离店", "離店", "출발"},
        {"Arrivals today", "今日将到", "今日將到", "오늘 도착"},
        {"In house", "在店", "在店", "투숙 중"},
        {"Deposit", "押金", "押金", "보증금"},
        {"Breakfast included", "含早餐", "含早餐", "조식 포함"},
        {"Please enter the name", "请输入姓名", "請輸入姓名", "이름을 입력하세요"},
        {"Remark", "备注", "備註", "비고"},
        {"More", "更多", "更多", "더 보기"},
    };
    for (const auto &row : words) {
        if (qstrcmp(row.english, english) == 0)
            return locale == "zh_CN"   ? row.simplified
                   : locale == "zh_TW" ? row.traditional
                   : locale == "ko_KR" ? row.korean
                                       : row.english;
    }
    return english;
}

QBoxLayout *row(const QList<QWidget *> &widgets)
{
    auto *layout = new QHBoxLayout;
    for (QWidget *widget : widgets)
        layout->addWidget(widget);
    layout->addStretch();
    return layout;
}

QBoxLayout *column(const QList<QWidget *> &widgets)
{
    auto *layout = new QVBoxLayout;
    for (QWidget *widget : widgets)
        layout->addWidget(widget);
    return layout;
}

QWidget *card(const char *title, QLayout *content)
{
    auto *frame = new QFrame;
    setLook(frame, "card");
    auto *caption = new QLabel(title);
    setLook(caption, "title");
    auto *layout = new QVBoxLayout(frame);
    layout->addWidget(caption);
    layout->addLayout(content);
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
                       {"scale", "How much larger than on a window of 1024 by 768.", "factor", "1"},
                       {"locale", "zh_CN, zh_TW, en_US or ko_KR.", "code", locale}});
    parser.process(app);
    locale = parser.value("locale");
    Theme::setScale(parser.value("scale").toDouble());
    Theme::apply(app);
    Theme::setLanguage(locale);

    QTabWidget window;
    for (const auto &[title, make] : pages) {
        auto *page = make();
        auto *area = new QScrollArea;
        area->setWidgetResizable(true);
        area->setWidget(page);
        window.addTab(area, title);
    }
    window.setCurrentIndex(parser.value("page").toInt());
    window.resize(Theme::size(1024), Theme::size(768));
    window.show();
    if (!parser.isSet("picture"))
        return app.exec();
    app.processEvents();
    return window.grab().save(parser.value("picture")) ? 0 : 1;
}
