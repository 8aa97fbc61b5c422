#include <QApplication>

int main(int argc, char** argv) {
    const QApplication program(argc, argv);
    return 0;
}
