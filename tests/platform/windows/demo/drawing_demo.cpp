#include "drawing_demo.h"

#include <QFileInfo>

#include "platform/files/files.h"
#include "platform/windows/drawing_view.h"
#include "platform/windows/form.h"

namespace {

class Drawings : public Form {
public:
    Drawings() : Form("Drawings"), view(new DrawingView("VmView")) {
        setWindowTitle("Vellumark - Drawings");
        setCentralWidget(view);
        setSizeInTwips(16000, 11000);
    }
    DrawingView* view;
};

}  // namespace

void showDrawings(const QStringList& files) {
    auto& window = Form::of<Drawings>();
    for (const QString& file : files) {
        const QFileInfo info(file);
        window.view->OpenFile({.path = files::system(info.absoluteFilePath()),
                               .extension = '.' + info.suffix(),
                               .caption = info.fileName()});
    }
    window.showAndWait(nullptr);
}
