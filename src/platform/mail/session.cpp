#include "platform/mail/session.h"

#include <curl/curl.h>

#include <QUrl>
#include <QUuid>
#include <atomic>
#include <cstring>
#include <thread>

#include "platform/clock/clock.h"
#include "platform/files/files.h"
#include "platform/values/failure.h"
#include "platform/wait/background.h"
#include "platform/wait/wait.h"

/// One libcurl handle, which keeps its connection between messages.
class mail::Session::Smtp {
public:
    Smtp(const Profile& profile, const QString& password) {
        static const CURLcode started = curl_global_init(CURL_GLOBAL_DEFAULT);
        if (started == CURLE_OK) m_curl = curl_easy_init();
        if (!m_curl) throw Failure("The mail library could not be started", serverUnavailable);

        QUrl url;
        url.setScheme(profile.security == Profile::Security::Tls ? "smtps" : "smtp");
        url.setHost(profile.server);
        url.setPort(profile.port);
        set(CURLOPT_URL, url.toEncoded().constData());
        set(CURLOPT_PROXY, "");
        set(CURLOPT_USE_SSL,
            long(profile.security == Profile::Security::None ? CURLUSESSL_NONE : CURLUSESSL_ALL));
        if (!profile.certificates.isEmpty())
            set(CURLOPT_CAINFO, files::native(profile.certificates).toUtf8().constData());
        if (!profile.login.isEmpty()) {
            set(CURLOPT_USERNAME, profile.login.toUtf8().constData());
            set(CURLOPT_PASSWORD, password.toUtf8().constData());
        }
        for (const CURLoption limit :
             {CURLOPT_CONNECTTIMEOUT, CURLOPT_SERVER_RESPONSE_TIMEOUT, CURLOPT_LOW_SPEED_TIME})
            set(limit, long(profile.timeout.count()));
        set(CURLOPT_LOW_SPEED_LIMIT, 1L);
        set(CURLOPT_NOSIGNAL, 1L);
        set(CURLOPT_UPLOAD, 1L);
        set(CURLOPT_NOPROGRESS, 0L);
        set(CURLOPT_ERRORBUFFER, m_error);
        set(CURLOPT_READFUNCTION, &readMessage);
        set(CURLOPT_HEADERFUNCTION, &noteReply);
        set(CURLOPT_XFERINFOFUNCTION, &isStopped);
        for (const CURLoption data : {CURLOPT_READDATA, CURLOPT_HEADERDATA, CURLOPT_XFERINFODATA})
            set(data, this);
    }
    ~Smtp() {
        inBackground([this] { curl_easy_cleanup(m_curl); });
    }
    Smtp(const Smtp&) = delete;
    Smtp& operator=(const Smtp&) = delete;

    void send(const Message& message, const QByteArray& mime) {
        std::unique_ptr<curl_slist, decltype(&curl_slist_free_all)> recipients(nullptr, curl_slist_free_all);
        for (const Mailbox& box : QList{message.to} + message.copies) {
            const QByteArray address = '<' + bareAddress(box.address) + '>';
            recipients.reset(curl_slist_append(recipients.release(), address.constData()));
        }
        const QByteArray sender = '<' + bareAddress(message.from.address) + '>';
        set(CURLOPT_MAIL_FROM, sender.constData());
        set(CURLOPT_MAIL_RCPT, recipients.get());
        set(CURLOPT_INFILESIZE_LARGE, curl_off_t(mime.size()));
        m_unsent = mime;
        m_refusal.clear();

        CURLcode result = CURLE_OK;
        inBackground([&] { result = curl_easy_perform(m_curl); });
        if (result != CURLE_OK)
            throw Failure(reason(result), concernsOneMessage(result) ? 0 : serverUnavailable);
    }

private:
    template <typename Value>
    void set(CURLoption option, Value value) {
        curl_easy_setopt(m_curl, option, value);
    }

    /// libcurl blocks while it waits for a reply.
    void inBackground(const std::function<void()>& work) {
        std::atomic<bool> done = false;
        std::thread worker([&] {
            work();
            done = true;
            waits::wakeUp();
        });
        if (waits::until([&] { return done.load(); }) == waits::End::Quit) m_stopped = true;
        worker.join();
    }

    /// A refusal or a lost connection: the next message starts afresh.
    static bool concernsOneMessage(CURLcode result) {
        return result == CURLE_SEND_ERROR || result == CURLE_RECV_ERROR || result == CURLE_WEIRD_SERVER_REPLY;
    }

    [[nodiscard]] QString reason(CURLcode result) const {
        if (!m_refusal.isEmpty()) return "The mail server answered: " + QString::fromUtf8(m_refusal);
        // The server has it, and may have passed it on.
        const bool mayHaveArrived = m_unsent.isEmpty() && result != CURLE_SEND_ERROR;
        return "Mail server: " + QString::fromUtf8(m_error[0] ? m_error : curl_easy_strerror(result)) +
               (mayHaveArrived
                    ? "\r\nThe message may have arrived all the same. Ask before you send it again."
                    : "");
    }

    static size_t readMessage(char* buffer, size_t size, size_t count, void* self) {
        QByteArrayView& unsent = static_cast<Smtp*>(self)->m_unsent;
        const size_t length = std::min(size * count, size_t(unsent.size()));
        std::memcpy(buffer, unsent.data(), length);
        unsent = unsent.sliced(qsizetype(length));
        return length;
    }

    static size_t noteReply(char* line, size_t size, size_t count, void* self) {
        const QByteArray reply = QByteArray(line, qsizetype(size * count)).trimmed();
        if (reply.startsWith('4') || reply.startsWith('5'))
            static_cast<Smtp*>(self)->m_refusal = reply.left(300);
        return size * count;
    }

    static int isStopped(void* self, curl_off_t, curl_off_t, curl_off_t, curl_off_t) {
        return static_cast<Smtp*>(self)->m_stopped ? 1 : 0;
    }

    CURL* m_curl = nullptr;
    char m_error[CURL_ERROR_SIZE] = {};
    QByteArrayView m_unsent;
    QByteArray m_refusal;
    std::atomic<bool> m_stopped = false;
};

mail::Session::Session(Profile profile, const QString& password) : m_profile(std::move(profile)) {
    if (m_profile.folder.isEmpty()) m_smtp = std::make_unique<Smtp>(m_profile, password);
}

mail::Session::~Session() = default;

void mail::Session::send(const Message& message) {
    QByteArray mime;
    waits::inBackground([&] { mime = compose(message); });
    if (m_smtp) {
        m_smtp->send(message, mime);
    } else {
        const QString name = clocks::now().toString("yyyyMMdd-hhmmss ") +
                             QString::fromLatin1(bareAddress(message.to.address).left(60)) + ' ' +
                             QUuid::createUuid().toString(QUuid::Id128).left(8);
        files::createFolder(m_profile.folder);
        waits::inBackground(
            [&] { files::write(m_profile.folder + '\\' + files::cleanName(name) + ".eml", mime); });
    }
    ++m_sent;
}
