#pragma once

#include "foundation/form_settings.h"
#include "platform/drawing/markup/markup.h"
#include "platform/windows/drawing_view.h"
#include "viewer/view_plan.h"

class MarkupTools;

/// The drawing view as the windows of this system have it: it shows what was planned for a document, has the
/// tools of its window, and finds its display settings again.
class DocumentView : public DrawingView {
    Q_OBJECT

public:
    /// The kinds of windows that hold one.
    enum class ViewType { FullWindow = 2, Desktop = 10, FileView = 12 };

    /// The settings are kept under the name of the window; without one they aren't.
    DocumentView(const QString& name, ViewType type, const QString& settings, QWidget* parent = nullptr);
    ~DocumentView() override;

    /// Shows a file in place of those that are open or, without clearFirst, beside them. It returns at once;
    /// glb_intViewStatus is 0 until the file is there, then 1, or -1 when it can't be shown.
    void ViewDocControl(const ViewPlan& plan, bool clearFirst = true);

    /// Those that are shown over the current file, on all its pages.
    [[nodiscard]] QList<drawing::Markup> markups() const;
    void setMarkupLayer(int layer);
    /// Writes the display settings now; else that is done when the view goes.
    void errfnSaveRxSettings() const;

Q_SIGNALS:
    /// The document that is shown has markups now, or has none any more.
    void marked();

private:
    [[nodiscard]] QList<FormSetting> settings() const;
    void fnLoadRxSettings();
    void replaceUnreadable(const QString& path, const QString& failure);

    QString m_settings;
    MarkupTools* m_markups = nullptr;  ///< for those who may see them
};
