#pragma once

#include <QFile>
#include <QTemporaryDir>

#include "platform/drawing/formats.h"
#include "platform/values/failure.h"

/// What people are told when an action fails; empty when it doesn't.
template <typename Action>
QString said(Action&& action) {
    try {
        action();
    } catch (const Failure& failure) {
        return failure.description();
    }
    return {};
}

/// A file made by a test, opened by the reader that is found for it.
class Shown {
public:
    Shown(const QByteArray& content, const QString& extension, const drawing::Stop& stop = {}) {
        QFile file(m_folder.filePath("file") + extension);
        if (!file.open(QFile::WriteOnly) || file.write(content) != content.size()) std::abort();
        file.close();
        if (const drawing::Format* format = drawing::formatOf(file.fileName(), extension)) {
            name = format->name;
            document = format->open(file.fileName(), stop);
        }
    }

    [[nodiscard]] QString path(const QString& other) const { return m_folder.filePath(other); }
    /// A part of a page, by default the whole.
    [[nodiscard]] QImage draw(const QSize& size = {200, 200}, QRectF part = {}, int page = 0,
                              const drawing::Look& look = {}, const drawing::Stop& stop = {}) const {
        if (part.isNull()) part = {{0, 0}, document->page(page).size};
        QImage picture(size, QImage::Format_RGB32);
        picture.fill(look.background);
        document->draw(page, part, look, picture, stop);
        return picture;
    }

    QString name;
    std::unique_ptr<drawing::Document> document;

private:
    QTemporaryDir m_folder;
};
