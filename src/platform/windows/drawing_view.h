#pragma once

#include <QElapsedTimer>
#include <QTimer>
#include <QWidget>
#include <memory>
#include <vector>

#include "platform/drawing/document.h"
#include "platform/windows/entry.h"

class DrawingCanvas;
class DrawingMessage;
class DrawingTools;
class QLabel;
class QTabBar;
namespace drawing {
class Sheet;
}

/// Shows drawings, pictures and texts: several files as tabs, and of the current one a page that people zoom,
/// move and turn. Files are read and drawn in threads of their own, so that the window never waits, and
/// whoever opens a file goes on at once: the signals tell what has become of it, in this order for each file:
/// FileOpened, ActiveFileChanged (when it is the one that is shown), Progress, LoadFinished. A file that
/// can't be read has no FileOpened and no Progress.
class DrawingView : public QWidget {
    Q_OBJECT

public:
    /// The buttons of the view's tool bar. Those of markups do nothing by themselves: see tool().
    enum class Tool {
        ZoomIn,
        ZoomOut,
        Fit,
        PageWidth,
        Rotate,
        Pages,
        Monochrome,
        RasterScale,
        Markups,
        DrawMarkups
    };

    struct File {
        QString path;  ///< a system path
        QString extension;
        QString caption;  ///< of its tab
        QColor background = Qt::white;
        QString note{};  ///< shown under its pages
    };

    explicit DrawingView(const QString& name, QWidget* parent = nullptr);
    ~DrawingView() override;

    /// Opens a file beside those that are open, and shows it. One that is open already is read anew, and
    /// people go on where they were in it.
    void OpenFile(const File& file);
    /// Shows a file in place of all that are open, without waiting for them: for whoever walks down a list. A
    /// file that is passed over before its turn has come is never read, and nothing is told of it.
    void ShowFile(const File& file);
    /// Closes all files in the same way.
    void ShowNothing();
    /// Closes a file, or all of them. When this returns the view holds nothing of it open, unless its reader
    /// can't be stopped within a second or two.
    void CloseFile(const QString& path = {});
    /// Lays the open files over each other in a tab of its own, each turned as it is. The tab closes with any
    /// of them. Where the view tells of a file, this tab has the path `comparison`.
    void Compare();
    static inline const QString comparison = QStringLiteral("<comparison>");
    /// In the order of their tabs, which is that of their colours in a comparison.
    [[nodiscard]] QStringList files() const;
    /// The file that is shown; empty when there is none.
    [[nodiscard]] QString currentFile() const;

    /// Whether an open file has been written to, moved or removed since it was read here.
    [[nodiscard]] bool isOutdated(const QString& path) const;
    /// Reads the file that is shown anew if it has been written to.
    void lookAgain();

    /// True while a file is closed because another command is about to move, replace or remove it.
    [[nodiscard]] bool isReleasing() const { return m_releasing; }

    /// A page of text in place of a drawing: why there is none. The next file takes its place.
    void showMessage(const QString& title, const QString& text);

    void showTools(const QList<Tool>& tools);
    /// To know of its clicks, to tick it or to disable it.
    [[nodiscard]] Entry& tool(Tool tool) const;

    [[nodiscard]] int RasterScale() const { return m_look.rasterScale; }
    void setRasterScale(int scale);
    [[nodiscard]] bool Monochrome() const { return m_look.monochrome; }
    void setMonochrome(bool on);
    /// Clockwise, in degrees: 0, 90, 180 or 270; of the file that is shown, or of another.
    [[nodiscard]] int Rotation(const QString& path = {}) const;
    void setRotation(int degrees, const QString& path = {});

    /// Puts a panel of the window's own between the tools and the page.
    void addPanel(QWidget* panel);
    /// Where the page is shown: for what is drawn over it or measured on it.
    [[nodiscard]] DrawingCanvas& canvas() const { return *m_canvas; }

Q_SIGNALS:
    void FileOpened(const QString& path);
    void Progress(int percent);
    /// The first picture is there; or the file can't be shown, and why.
    void LoadFinished(const QString& path, const QString& failure);
    void FileClosing(const QString& path);
    /// Empty when the last file was closed.
    void ActiveFileChanged(const QString& path);
    void DblClick();

protected:
    bool event(QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;

private:
    struct Opened {
        File file;
        drawing::Sheet* sheet;
        int number;  ///< of all files ever opened here, from 1
        bool finished = false;
        QString failure{};
    };

    [[nodiscard]] drawing::Sheet* read(const File& file, const drawing::Sheet* before);
    void follow(drawing::Sheet* sheet);
    void add(const File& file, drawing::Sheet* sheet, int tab);
    void addTab(const File& file, int tab, const drawing::Sheet* sheet);
    void readNext();
    void finish(const drawing::Sheet* sheet, const QString& failure);
    void leave(const drawing::Sheet* sheet);
    void release(const QString& nativePath);
    void showTab(int tab);
    void readAnew();
    void showState();
    void tellActive();
    void setLook(const drawing::Look& look);
    void run(const QString& key);
    [[nodiscard]] Opened* find(const drawing::Sheet* sheet);
    [[nodiscard]] drawing::Sheet* sheetOf(const QString& path) const;
    [[nodiscard]] const Opened* current() const;

    std::vector<Opened> m_files;
    int m_current = -1;
    QList<drawing::Sheet*> m_leaving;  ///< closed by people, not yet by their readers
    int m_opened = 0;
    int m_active = 0;  ///< the number of the file that ActiveFileChanged told last; 0 for none
    drawing::Look m_look;
    std::shared_ptr<void> m_taking;
    bool m_releasing = false;
    bool m_told = false;  ///< somebody else's message is shown
    QElapsedTimer m_since;
    QTimer m_later;
    DrawingTools* m_tools;
    QTabBar* m_tabs;
    DrawingCanvas* m_canvas;
    DrawingMessage* m_message;
    QLabel* m_leftOut;
};
