#pragma once

#include <QXmlStreamWriter>
#include <optional>
#include <vector>

#include "reader/svg_commands.h"
#include "reader/svg_definitions.h"
#include "reader/svg_look.h"

/// Copies the elements of an SVG file as the library that draws them understands them, without what would
/// load something from outside the file.
class SvgWriter {
public:
    /// For a drawing that stands in so many others.
    SvgWriter(const SvgDefinitions& definitions, QByteArray& to, int depth)
        : m_definitions(definitions), m_look(definitions), m_to(&to), m_depth(depth) {
        for (const QString& one : definitions.styles().leftOut()) leaveOut(one);
    }

    void open(const QXmlStreamReader& element);
    void write(const QString& text);
    void close();

    /// What people don't see of the drawing.
    [[nodiscard]] QStringList leftOut() const;
    /// Whether there are commands among the elements.
    [[nodiscard]] bool composed() const { return m_composed || m_look.hasWideLines(); }

private:
    using Attributes = QXmlStreamAttributes;
    using Value = QPair<QString, QString>;
    using Values = QList<Value>;  ///< of attributes; an empty one is left out
    /// What closes an element: the end of one that was written for it, or a command.
    using Close = std::optional<svg::Command>;
    struct Open {
        QString name;
        std::vector<Close> closes;
        SvgLook::State state;
        SvgStyles::Element last = {};  ///< that was opened in it
    };

    [[nodiscard]] const QSizeF& viewport() const { return m_open.back().state.viewport; }
    void start(const QString& name, const Attributes& attributes, const Values& changed = {});
    void command(svg::Command command, const QRectF& payload = {0, 0, 1, 1});
    void use(const QString& name);
    void record(svg::Command part, const QString& name);
    void openRoot(const QString& name, const Attributes& attributes, Values changed, Open& opened);
    void noteLeftOut(const QXmlStreamReader& element, const QString& link);
    /// The frame beyond which a picture isn't seen, if it is larger.
    [[nodiscard]] QRectF openPicture(const QString& link, const Attributes& attributes, Values& changed);
    void clipTo(const QRectF& frame);
    [[nodiscard]] QString withSigns(QString text);
    static void lengthenDots(const QString& name, const Attributes& attributes, Values& changed);
    void openCase(const Attributes& attributes, bool formatted, std::vector<Close>& closes);
    void wrap(const QString& name, const Attributes& attributes, Values& changed, std::vector<Close>& closes,
              const QRectF& frame);
    void define(const QString& name, const Attributes& attributes, std::vector<Close>& closes);
    void defineMarker(const Attributes& attributes, std::vector<Close>& closes);
    void definePattern(const Attributes& attributes, std::vector<Close>& closes);
    void openSymbol(const Attributes& attributes, Values changed, std::vector<Close>& closes);
    void openDrawing(const Attributes& attributes, const Values& changed, std::vector<Close>& closes);
    [[nodiscard]] QList<double> lengths(const Attributes& attributes, const char* name) const;
    void openText(const QString& name, const Attributes& attributes, Values changed);
    void closeText();
    void startSpan();
    void startLine();
    void endLine();
    /// What an element takes over that stands here. The library would have it take that from where it is
    /// used.
    [[nodiscard]] QString styleHere() const;
    void leaveOut(const QString& what);

    const SvgDefinitions& m_definitions;
    SvgLook m_look;
    QXmlStreamWriter m_to;
    const int m_depth;
    std::vector<Open> m_open;
    std::vector<SvgStyles::Element> m_path;  ///< the elements that are open, as the file has them
    bool m_composed = false;
    bool m_outline = false;  ///< within what others are clipped with
    QStringList m_leftOut;

    /// The text that is open: each line of it becomes one of its own.
    struct Span {
        Attributes attributes;
        Values changed;
    };
    std::vector<Span> m_spans;
    QPointF m_place;
    QList<double> m_across, m_down;  ///< places of single letters to come
    bool m_written = false;          ///< something of the line
};
