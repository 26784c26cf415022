#pragma once

#include <QBoxLayout>
#include <QLabel>
#include <QWidget>

// A page of the gallery is a function that makes a widget; the list in main.cpp names it.
QWidget *buttons();
QWidget *fields();
QWidget *grids();
QWidget *frames();
QWidget *icons();

// Sample words in the language that is shown.
QString word(const char *english);

// A card with a title around what a page shows.
QWidget *card(const char *title, QLayout *content);
QBoxLayout *row(const QList<QWidget *> &widgets);
QBoxLayout *column(const QList<QWidget *> &widgets);

template <class T>
T *disabled(T *widget)
{
    widget->setEnabled(false);
    return widget;
}

// As if it had the keyboard focus, for pictures.
template <class T>
T *focused(T *widget)
{
    widget->setProperty("showFocus", true);
    return widget;
}
