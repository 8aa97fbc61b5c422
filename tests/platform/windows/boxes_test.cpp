#include "platform/windows/boxes.h"

#include <gtest/gtest.h>

#include <QAbstractItemView>
#include <QApplication>
#include <QDialogButtonBox>
#include <QFileSystemModel>
#include <QLabel>
#include <QLineEdit>
#include <QMessageBox>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QScreen>
#include <QTest>
#include <QTimer>

#include "platform/files/files.h"
#include "platform/windows/file_chooser.h"
#include "support/test_drives.h"

using namespace std::chrono_literals;
using ask::Answer;
using ask::Buttons;

namespace {

/// Does something to the box that comes up next.
template <class Act>
void whenAsked(Act act) {
    QTimer::singleShot(20ms, [act] {
        QWidget* box = QApplication::activeModalWidget();
        ASSERT_NE(box, nullptr);
        // Nobody types into a window before it is the active one, which takes longer on a busy machine.
        ASSERT_TRUE(QTest::qWaitForWindowActive(box));
        act(*box);
    });
}

}  // namespace

TEST(Boxes, AMessageIsShownAsItWasGiven) {
    const struct {
        Buttons buttons;
        int defaultButton;
        QStringList captions;
        Answer entered, escaped;
    } cases[] = {
        {Buttons::Ok, 1, {"OK"}, Answer::Ok, Answer::Ok},
        {Buttons::OkCancel, 2, {"OK", "Cancel"}, Answer::Cancel, Answer::Cancel},
        {Buttons::YesNo, 2, {"Yes", "No"}, Answer::No, Answer::Cancel},
        {Buttons::YesNoCancel, 1, {"Yes", "No", "Cancel"}, Answer::Yes, Answer::Cancel},
        {Buttons::RetryCancel, 1, {"Retry", "Cancel"}, Answer::Retry, Answer::Cancel},
        {Buttons::AbortRetryIgnore, 3, {"Abort", "Retry", "Ignore"}, Answer::Ignore, Answer::Abort},
    };
    Boxes boxes;
    for (const auto& one : cases) {
        const ask::Message message{"Sheet <b>01</b>\r\nis open", ask::Icon::Exclamation, one.buttons,
                                   "Warning !!", one.defaultButton};
        whenAsked([&](QWidget& widget) {
            auto& box = dynamic_cast<QMessageBox&>(widget);
            EXPECT_EQ(box.windowTitle(), "Warning !!");
            EXPECT_EQ(box.text(), message.text);
            EXPECT_EQ(box.textFormat(), Qt::PlainText);
            EXPECT_EQ(box.icon(), QMessageBox::Warning);
            QList<QPushButton*> buttons = box.findChildren<QPushButton*>();
            std::sort(buttons.begin(), buttons.end(), [](auto* a, auto* b) { return a->x() < b->x(); });
            QStringList captions;
            for (const auto* button : buttons) captions.append(button->text().remove('&'));
            EXPECT_EQ(captions, one.captions);
            QTest::keyClick(&box, Qt::Key_Return);
        });
        EXPECT_EQ(boxes.message(message), one.entered);
        whenAsked([](QWidget& box) { QTest::keyClick(&box, Qt::Key_Escape); });
        EXPECT_EQ(boxes.message(message), one.escaped);
    }
}

TEST(Boxes, WhoTypesOnAnswersNothing) {
    const auto typeOn = [](QWidget& box) {
        ASSERT_TRUE(QTest::qWaitForWindowActive(&box));
        QTest::keyClicks(box.focusWidget(), "Quay-7 no ");
        QTest::qWait(250);  // a button that a key presses is let go a little later
        EXPECT_TRUE(box.isVisible());
        QTest::keyClick(box.focusWidget(), Qt::Key_Y, Qt::AltModifier);
    };
    Boxes boxes;
    whenAsked(typeOn);
    EXPECT_EQ(boxes.message({"Make it a folder ?", ask::Icon::Question, Buttons::YesNo}), Answer::Yes);
    whenAsked(typeOn);  // the toolkit asks such questions itself, as before a file is replaced
    EXPECT_EQ(QMessageBox::question(nullptr, "Save", "Replace it ?"), QMessageBox::Yes);
}

TEST(Boxes, ALongLineIsNotCutOff) {
    whenAsked([](QWidget& box) {
        const auto* text = box.findChild<QLabel*>("qt_msgbox_label");
        EXPECT_TRUE(text->wordWrap() || text->width() >= text->sizeHint().width());
        QTest::keyClick(&box, Qt::Key_Return);
    });
    Boxes().message({"The document selected is the application holder"});
}

TEST(Boxes, ALongTextScrollsWithinTheScreen) {
    const QString texts[] = {QString("Part P-100 is missing\r\n").repeated(400), QString(1 << 20, 'W'),
                             QString("Part ").repeated(3000), QString("Part\n").repeated(1 << 20)};
    for (const QString& text : texts) {
        whenAsked([&](QWidget& box) {
            const QSize screen = box.screen()->availableSize();
            EXPECT_LE(box.frameGeometry().height(), screen.height());
            EXPECT_LE(box.frameGeometry().width(), screen.width());
            const auto* field = box.findChild<QPlainTextEdit*>();
            EXPECT_EQ(field->blockCount(), std::min<qsizetype>(text.count('\n') + 1, 10'001));
            EXPECT_TRUE(field->isVisible() && field->toPlainText().startsWith(text.left(20)));
            QTest::keyClick(&box, Qt::Key_Return);
        });
        EXPECT_EQ(Boxes().message({text, ask::Icon::Question, Buttons::YesNo}), Answer::Yes);
    }
}

TEST(Boxes, AnEmptyAnswerIsNotACancelledOne) {
    Boxes boxes;
    whenAsked([](QWidget& box) {
        EXPECT_EQ(box.findChild<QLineEdit*>()->text(), "A");
        box.findChild<QLineEdit*>()->clear();
        QTest::keyClick(&box, Qt::Key_Return);
    });
    EXPECT_EQ(boxes.input({"Revision", "Vellumark", "A"}), QString(""));
    whenAsked([](QWidget& box) { QTest::keyClick(&box, Qt::Key_Escape); });
    EXPECT_EQ(boxes.input({"Revision"}), std::nullopt);
}

TEST(FileChooser, WorksOnSystemPathsAndGivesFieldsBack) {
    const TestDrives drives;
    files::createFolder("C:\\Work");
    files::write("C:\\Work\\Plan.DWG", "x");

    QWidget owner;
    auto* fields = new QLineEdit(&owner);
    {
        FileChooser chooser(
            {.title = "Select File", .folder = "c:\\work", .filter = "Drawings|*.dwg|All Files|*.*"});
        chooser.addFields(fields);
        QString browsed;
        QObject::connect(&chooser, &FileChooser::browsed, [&](const QString& path) { browsed = path; });
        whenAsked([&](QWidget& box) {
            EXPECT_TRUE(fields->isVisible());
            QTest::keyClicks(fields, "AB-1");
            Q_EMIT chooser.currentChanged(files::native("C:\\Work\\Plan.DWG"));
            auto* name = box.findChild<QLineEdit*>("fileNameEdit");
            name->setText("Plan.DWG");
            chooser.selectFile("Plan.DWG");
            QMetaObject::invokeMethod(&chooser, "accept");
        });
        EXPECT_EQ(chooser.run(), QStringList("C:\\Work\\Plan.DWG"));
        EXPECT_EQ(browsed, "C:\\Work\\Plan.DWG");
    }
    FileChooser elsewhere(
        {.kind = ask::FileChoice::Kind::Save, .folder = "C:\\", .file = "C:\\Work\\New.PDF"});
    whenAsked([](QWidget& box) { QMetaObject::invokeMethod(&box, "accept"); });
    EXPECT_EQ(elsewhere.run(), QStringList("C:\\Work\\New.PDF"));
    using Kind = ask::FileChoice::Kind;
    const std::tuple<Kind, const char*, const char*> typedPaths[] = {
        {Kind::Open, "C:\\Work\\plan.dwg", "C:\\Work\\Plan.DWG"}, {Kind::Folder, "C:\\Work", "C:\\Work"}};
    for (const auto& [kind, path, chosen] : typedPaths) {
        FileChooser typed({.kind = kind, .folder = "C:\\"});
        whenAsked([text = path](QWidget& box) {
            QTest::keyClicks(box.findChild<QLineEdit*>("fileNameEdit"), text);
            box.findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Open)->click();
            if (box.isVisible()) box.close();
        });
        EXPECT_EQ(typed.run(), QStringList(chosen));
    }
    EXPECT_EQ(fields->parentWidget(), &owner);
    EXPECT_EQ(fields->text(), "AB-1");

    // A name that is a path elsewhere doesn't lead there.
    for (const QString name : {"C:\\Work\\Plan.DWG", "x\\..\\..\\Work\\Plan.DWG"}) {
        files::createFolder("C:\\In");
        ASSERT_TRUE(QFile::copy(files::native("C:\\Work\\Plan.DWG"), files::native("C:\\In") + '/' + name));
        FileChooser sent({.folder = "C:\\In"});
        whenAsked([&](QWidget& box) {
            box.findChild<QLineEdit*>("fileNameEdit")->setText(name);
            QMetaObject::invokeMethod(&box, "accept");
            if (box.isVisible()) box.close();
        });
        EXPECT_EQ(sent.run(), QStringList("C:\\In\\" + QString(name).replace('\\', '?')));
    }

    // Nor does one that holds the name of another file in quotes.
    files::write("C:\\In\\own.txt", "private");
    const QString quoting = "Pipe \"own.txt\" 2.txt";
    ASSERT_TRUE(QFile::copy(files::native("C:\\In\\own.txt"), files::native("C:\\In") + '/' + quoting));
    FileChooser dropped({.file = "C:\\In\\" + quoting});
    whenAsked([](QWidget& box) {
        QMetaObject::invokeMethod(&box, "accept");
        if (box.isVisible()) box.close();
    });
    EXPECT_EQ(dropped.run(), QStringList("C:\\In\\" + quoting));

    const QString severalNames = "x\" \"own.txt\" \"y";
    ASSERT_TRUE(QFile::copy(files::native("C:\\In\\own.txt"), files::native("C:\\In") + '/' + severalNames));
    // All files of an earlier year.
    QStringList names{quoting, severalNames}, chosen;
    for (int number = 100; number < 240; ++number) {
        names += QString(230, 'n') + QString::number(number) + ".txt";
        files::write("C:\\In\\" + names.last(), "x");
    }
    // Without the system's list of file types, which no test has, the toolkit's own list sometimes stays
    // empty.
    for (int attempt = 0; chosen.size() < names.size() && attempt < 9; ++attempt) {
        FileChooser several({.kind = Kind::OpenSeveral, .folder = "C:\\In"});
        whenAsked([&](QWidget& box) {
            auto* list = box.findChild<QAbstractItemView*>("listView");
            box.findChild<QAbstractItemView*>("treeView")->setFocus();
            auto* model = box.findChild<QFileSystemModel*>();
            const QModelIndex folder = model->index(files::native("C:\\In"));
            (void)QTest::qWaitFor([&] { return model->rowCount(folder) >= names.size(); });
            for (const QString& name : std::as_const(names))
                list->selectionModel()->select(model->index(files::native("C:\\In") + '/' + name),
                                               QItemSelectionModel::Select | QItemSelectionModel::Rows);
            QMetaObject::invokeMethod(&box, "accept");
            if (box.isVisible()) box.close();
        });
        chosen = several.run();
    }
    EXPECT_EQ(chosen.size(), names.size());
    for (const QString& name : {severalNames, quoting}) EXPECT_TRUE(chosen.contains("C:\\In\\" + name));
}

TEST(FileChooser, TakesThePathThatIsTypedAndNoFolderOnItsWay) {
    const TestDrives drives;
    files::createFolder("C:\\Work\\Out\\Consult");
    files::write("C:\\Work\\Out\\Plan.DWG", "x");
    using Kind = ask::FileChoice::Kind;
    const std::tuple<Kind, QString, const char*> paths[] = {
        {Kind::Folder, files::native("C:\\Work\\Out\\Consult"), "C:\\Work\\Out\\Consult"},
        {Kind::Folder, "Out/Consult", "C:\\Work\\Out\\Consult"},
        {Kind::Open, files::native("C:\\Work\\Out\\Plan.DWG"), "C:\\Work\\Out\\Plan.DWG"},
        {Kind::Save, files::native("C:\\Work\\Out\\New.PDF"), "C:\\Work\\Out\\New.PDF"}};
    for (const auto& [kind, path, chosen] : paths) {
        FileChooser typed({.kind = kind, .folder = "C:\\Work"});
        whenAsked([text = path](QWidget& box) {
            auto* name = box.findChild<QLineEdit*>("fileNameEdit");
            name->clear();
            QTest::keyClicks(name, text);
            QTest::keyClick(name, Qt::Key_Return);
            if (box.isVisible()) box.close();
        });
        EXPECT_EQ(typed.run(), QStringList(chosen));
    }

    // Of several names, one may not exist. Then nothing is taken yet.
    files::write("C:\\Work\\Out\\Roof.DWG", "x");
    for (const auto& [second, count] : {std::pair("Roof.DWG", 2), {"Rof.DWG", 0}}) {
        FileChooser several({.kind = Kind::OpenSeveral, .folder = "C:\\Work\\Out"});
        whenAsked([text = QString("\"Plan.DWG\" \"%1\"").arg(second), missing = count == 0](QWidget& box) {
            if (missing)
                whenAsked([](QWidget& warning) {
                    EXPECT_TRUE(qobject_cast<QMessageBox*>(&warning));
                    warning.close();
                });
            auto* name = box.findChild<QLineEdit*>("fileNameEdit");
            QTest::keyClicks(name, text);
            QTest::keyClick(name, Qt::Key_Return);
            if (box.isVisible()) box.close();
        });
        EXPECT_EQ(several.run().size(), count) << second;
    }
}
