#include "app/window/error_msg_wnd.h"

#include "app/rights.h"
#include "base/text/language.h"
#include "local/options.h"
#include "ui/theme/theme.h"

#include <QLabel>
#include <QPlainTextEdit>
#include <QPushButton>

ErrorMsgWnd::ErrorMsgWnd()
    : textLabel(new QLabel)
    , detailButton(new QPushButton)
    , detailField(new QPlainTextEdit)
{
    textLabel->setWordWrap(true);
    textLabel->setTextInteractionFlags(Qt::TextSelectableByMouse);
    detailField->setReadOnly(true);
    detailField->setFixedHeight(Theme::size(120));
    setText(detailButton, "fault_show_detail");
    setStyleClass(detailButton, "link");
    detailButton->setCheckable(true);
    connect(detailButton, &QPushButton::toggled, this, [this](bool show) {
        detailField->setVisible(show);
        adjustSize();
        recenter();
    });
    setFixedWidth(Theme::size(400));
    Column{textLabel, Row{detailButton, stretch}, detailField}.attachTo(content());
    showTitleBar(true);
    showCloseButton(true);
}

// If the error names the group's server or the member server, returns the key of the text that this server can't be
// reached. Otherwise, returns nullptr.
static const char *textKeyForUnreachableServer(const QString &detail)
{
    constexpr auto groupServer = "rurudeder", memberServer = "dodurozuzo"; // parts of the servers' URLs
    if (detail.contains(groupServer))
        return "groupConnError";
    if (detail.contains(memberServer))
        return "memberConnError";
    return nullptr;
}

void ErrorMsgWnd::show(const QString &title, const QString &text, const QString &detail)
{
    static QPointer<ErrorMsgWnd> window;
    if (!window)
        window = new ErrorMsgWnd;
    window->setTitleText(title);
    if (const auto *textKey = textKeyForUnreachableServer(detail)) {
        window->textLabel->setText(Language::text(textKey));
        window->detailField->setPlainText(text + '\n' + detail);
    } else {
        window->textLabel->setText(text.isEmpty() ? Language::text("fault_title") : text);
        window->detailField->setPlainText(detail);
    }
    // Hotels can hide technical details from users without the right "sys!code".
    const bool isDetailHidden = SysOptionUtil::getSysOptionByCatalogItem("system", "hide_syserror_detail") == "T" &&
                                !UserManager::hasRights("sys!code");
    const bool repeatsMainText = window->detailField->toPlainText() == window->textLabel->text();
    const bool showsDetail = !isDetailHidden && !repeatsMainText;
    window->detailButton->setVisible(showsDetail);
    window->detailButton->setChecked(showsDetail);
    window->detailField->setVisible(showsDetail); // setChecked() only does this if the state has changed
    window->open();
}
