#include "screens/login/login_view.h"

#include "screens/login/login_form.h"
#include "ui/layout.h"
#include "ui/theme.h"

#include <QLabel>
#include <QStackedWidget>

LoginView::LoginView()
    : pages(new QStackedWidget)
{
    auto *card = new QFrame;
    setLook(card, "card");
    card->setFixedWidth(Theme::size(380));
    auto *name = new QLabel("Mivo");
    name->setFont(Theme::font(Theme::Figure, true));
    auto *version = new QLabel(MIVO_VERSION);
    setLook(version, "muted");
    pages->addWidget(new LoginForm);
    Column{Row{name, stretch, version}, pages}.attachTo(card);
    Column{stretch, Row{stretch, card, stretch}, stretch}.attachTo(this);
}
