#pragma once

#include <QByteArray>
#include <QIODevice>
#include <QSizeF>
#include <QStringList>

/// What is drawn of an SVG file: its own content, nothing from outside, and no more than can be drawn.
struct SvgSource {
    QByteArray content;
    QSizeF size;            ///< in the format's pixels; empty where the file says none
    bool paper = false;     ///< whether it says how large it is on paper
    bool composed = false;  ///< whether there are commands in it: see SvgComposer
    QStringList leftOut;

    /// A Failure when the file is damaged, or nested so that drawing it would never end.
    /// It may stand in so many others.
    explicit SvgSource(QIODevice& file, int depth = 0);
};
