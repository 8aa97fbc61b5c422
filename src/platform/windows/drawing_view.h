#pragma once

#include <QWidget>
#include <memory>
#include <vector>

#include "platform/drawing/document.h"

class DrawingCanvas;
class DrawingMessage;
class QStackedWidget;
class QTabBar;
class ToolBar;
namespace drawing {
class Sheet;
}

/// Shows drawings, pictures and texts: several files as tabs, and of the current one a page that people zoom,
/// move and turn. Files are read and drawn in threads of their own, so that the window never waits, and
/// whoever opens a file goes on at once: the signals tell what has become of it, in this order for each file:
/// FileOpened, Progress, LoadFinished. A file that can't be read has LoadFinished alone.
class DrawingView : public QWidget {
    Q_OBJECT

public:
    /// The buttons of the view's tool bar.
    enum class Tool { ZoomIn, ZoomOut, Fit, Rotate, Pages, Monochrome, RasterScale, Markups, DrawMarkups };

    struct File {
        QString path;  ///< a system path
        QString extension;
        QString caption;  ///< of its tab
        QColor background = Qt::white;
    };

    explicit DrawingView(const QString& name, QWidget* parent = nullptr);
    ~DrawingView() override;

    /// Opens a file beside those that are open, and shows it. One that is open already is read anew.
    void OpenFile(const File& file);
    /// Shows a file in place of all that are open, without waiting for them: for whoever walks down a list.
    void ShowFile(const File& file);
    /// Closes a file, or all of them. When this returns the view holds nothing of it open.
    void CloseFile(const QString& path = {});
    [[nodiscard]] QStringList files() const;
    /// The file that is shown; empty when there is none.
    [[nodiscard]] QString currentFile() const;

    /// A page of text in place of a drawing: why there is none. The next file takes its place.
    void showMessage(const QString& title, const QString& text);

    void showTools(const QList<Tool>& tools);

    [[nodiscard]] int RasterScale() const { return m_look.rasterScale; }
    void setRasterScale(int scale);
    [[nodiscard]] bool Monochrome() const { return m_look.monochrome; }
    void setMonochrome(bool on);
    /// Clockwise, in degrees: 0, 90, 180 or 270.
    [[nodiscard]] int Rotation() const;
    void setRotation(int degrees);

    /// Where the page is shown: for what is drawn over it or measured on it.
    [[nodiscard]] DrawingCanvas& canvas() const { return *m_canvas; }

Q_SIGNALS:
    void FileOpened(const QString& path);
    void Progress(int percent);
    /// The first picture is there; or the file can't be shown, and why.
    void LoadFinished(const QString& path, const QString& failure);
    void FileClosing(const QString& path);
    void ActiveFileChanged(const QString& path);
    void DblClick();

private:
    struct OpenedFile;

    void begin(const File& file);
    void leave(size_t index);
    void setCurrent(int index);
    void finish(OpenedFile& file, const QString& failure);
    void setLook(const drawing::Look& look);
    void run(const QString& key);
    [[nodiscard]] int indexOf(const QString& path) const;

    std::vector<std::unique_ptr<OpenedFile>> m_files;
    std::vector<std::unique_ptr<drawing::Sheet>> m_leaving;
    int m_current = -1;
    drawing::Look m_look;
    ToolBar* m_tools;
    QTabBar* m_tabs;
    QStackedWidget* m_pages;
    DrawingCanvas* m_canvas;
    DrawingMessage* m_message;
};
