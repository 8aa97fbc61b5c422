#include <QCoreApplication>

int main(int argc, char** argv) {
    const QCoreApplication program(argc, argv);
    return 0;
}
