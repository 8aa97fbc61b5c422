#include <curl/curl.h>

#include <QRandomGenerator>

#include "bench.h"
#include "register/read.h"
#include "register/save.h"
#include "support/data_set.h"
#include "support/mail_server.h"
#include "transmittals/send/run.h"

namespace {

constexpr int documents = 50, recipients = 20;

struct Counter : RunObserver {
    void subSetHelpText(const QString&) override {}
    void subSetProgress(int, int) override {}
    void delivered(const SentMessage&) override { ++rows; }
    int rows = 0;
};

Outgoing largeTransmittal() {
    Outgoing transmittal{.id = "TR1", .subject = "Tender"};
    const DocRecord model = findDocument("BR-100-B", "01", "MAIN").value();
    QByteArray content(100'000, Qt::Uninitialized);
    for (char& byte : content) byte = char(QRandomGenerator::global()->generate());
    for (int number = 0; number < documents; ++number) {
        DocRecord document = model;
        document.DWGNO = QString("T-%1-B").arg(number);
        document.FILEDESC = "C:\\" + document.DWGNO;
        files::write(document.FILEDESC + document.EXT, content);
        if (const SaveResult saved = fnSaveDoc(document, SaveMode::New); !saved) throw Failure(saved.error);
        transmittal.entries += {GetDocKey(document), "Auto", ""};
    }
    for (int number = 0; number < recipients; ++number) transmittal.to += QString("r%1@site;").arg(number);
    return transmittal;
}

void sendBare(const MailServer& server) {
    const std::unique_ptr<CURL, decltype(&curl_easy_cleanup)> curl(curl_easy_init(), curl_easy_cleanup);
    const std::unique_ptr<curl_slist, decltype(&curl_slist_free_all)> to(
        curl_slist_append(nullptr, "<a@site>"), curl_slist_free_all);
    const std::unique_ptr<FILE, int (*)(FILE*)> mail(
        std::fopen(qPrintable(files::native(server.file("last.eml"))), "rb"), std::fclose);
    curl_easy_setopt(curl.get(), CURLOPT_URL, qPrintable(QString("smtp://127.0.0.1:%1").arg(server.port())));
    curl_easy_setopt(curl.get(), CURLOPT_PROXY, "");
    curl_easy_setopt(curl.get(), CURLOPT_MAIL_FROM, "<b@site>");
    curl_easy_setopt(curl.get(), CURLOPT_MAIL_RCPT, to.get());
    curl_easy_setopt(curl.get(), CURLOPT_UPLOAD, 1L);
    curl_easy_setopt(curl.get(), CURLOPT_READDATA, mail.get());
    for (int number = 0; number < recipients; ++number) {
        std::rewind(mail.get());
        if (curl_easy_perform(curl.get()) != CURLE_OK) throw Failure("The bare send failed");
    }
}

}  // namespace

BENCH("Sending 50 documents to 20 recipients", 1.5) {
    const TestDataSet data;
    LoadUserProfile("MANAGER");
    glb_ServerSettings.TransMittalDoc = "TRANSMITTAL.HTML";
    files::write(data.set.centralPath + "\\BORDERS\\TRANSMITTAL.HTML",
                 "[D^:MAINFAO]<TR>[D^:DWGNO] [D^:TITLE]</TR>");
    const MailServer server("sink");
    server.useAsDefault();
    const Outgoing transmittal = largeTransmittal();
    const auto send = [&] {
        SheetWriter sheets(transmittal);
        Counter counter;
        subProcessMailEntries(
            distributionRows(transmittal, recipientsOf(transmittal.to), documentsOf(transmittal)),
            {.documentsPerRecipient = documents, .transId = transmittal.id, .singleMails = true}, sheets,
            counter);
        if (counter.rows != documents * recipients) throw Failure("Not everything was sent");
    };
    send();  // the bare send repeats its last message
    return bench::ratio(
        send, [&] { sendBare(server); }, 3);
}
