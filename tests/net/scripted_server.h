/*
 * Runs a real HTTP server on a local port, in threads of its own, for tests of the network code. A
 * post is first recorded, then takes the next reaction of the script, and gets a regular reply if
 * there is none left. One mutex guards the script, the record and the stop flag, because the test
 * and the server's threads use them at the same time. Tests should set payloads and push before
 * the posts that need them.
 */
#pragma once

#include <httplib.h>

#include <condition_variable>
#include <map>
#include <mutex>
#include <thread>
#include <vector>

#include "common/wire/codec.h"

// A server that reacts to the first posts as the test has set by script(), and answers all others.
class ScriptedServer {
  public:
    enum class Reaction { Answer, Empty, Garble, HttpError, Close, Hold };
    struct Post {
        int command;
        JsonData request;
        std::string token, query;
    };

    ScriptedServer() {
        // A post that is held occupies its thread until the server ends, so there must be others
        // left for the posts after it.
        m_http.new_task_queue = [] { return new httplib::ThreadPool(16); };
        m_http.set_keep_alive_max_count(1);  // an idle connection would delay the end of the test
        m_http.Post("/game", [this](const httplib::Request& request, httplib::Response& response) {
            handlePost(request, response);
        });
        m_port = m_http.bind_to_any_port("127.0.0.1");
        m_thread = std::thread([this] { m_http.listen_after_bind(); });
        while (!m_http.is_running()) std::this_thread::yield();
    }
    // The order matters: posts that are held must be released first, since their threads could
    // otherwise not finish and the server could not end.
    ~ScriptedServer() {
        {
            const std::lock_guard lock(m_mutex);
            m_stopping = true;
        }
        m_released.notify_all();
        m_http.stop();
        m_thread.join();
    }

    std::string url() const { return "http://127.0.0.1:" + std::to_string(m_port) + "/game?v=1"; }
    void script(const std::vector<Reaction>& next) {
        const std::lock_guard lock(m_mutex);
        // Replaces what is left of an earlier script. The reversed order lets pop_back() take the
        // next reaction: {Close, Hold} is stored as Hold, Close.
        m_reactions.assign(next.rbegin(), next.rend());
    }
    size_t count() const {
        const std::lock_guard lock(m_mutex);
        return m_posts.size();
    }
    // Returns a copy, which stays valid while the server's threads add more posts.
    std::vector<Post> posts() const {
        const std::lock_guard lock(m_mutex);
        return m_posts;
    }
    // Payloads of replies, by the command of the request. "{}" for all others.
    std::map<int, std::string> payloads;
    std::string push;  // an encoded message that is sent with each reply, or empty

  private:
    void handlePost(const httplib::Request& request, httplib::Response& response) {
        std::unique_lock lock(m_mutex);
        const int command = std::stoi(request.get_param_value("c"));
        std::string fault;
        // The post is recorded before any reaction, so count() also includes posts that fail or
        // hang.
        m_posts.push_back({command, JsonData::parse(MsgHelper::DecodeBase64String(request.get_param_value("r")), fault),
                           request.get_header_value("x-user-token"), request.target});
        Reaction reaction = Reaction::Answer;
        if (!m_reactions.empty()) {
            reaction = m_reactions.back();
            m_reactions.pop_back();
        }
        if (reaction == Reaction::HttpError) response.status = 503;
        if (reaction == Reaction::Garble) response.set_content("<html>log in to this network</html>", "text/plain");
        // Waiting releases the mutex, so other posts and count() go on meanwhile.
        if (reaction == Reaction::Hold) m_released.wait(lock, [this] { return m_stopping; });
        if (reaction == Reaction::Close)
            response.set_content_provider(9, "text/plain", [](size_t, size_t, httplib::DataSink&) { return false; });
        // Empty, and Hold after its release, end here without a body.
        if (reaction != Reaction::Answer) return;
        const auto payload = payloads.find(command);
        const std::string reply = MsgHelper::EncodeMsg(command + 1, payload == payloads.end() ? "{}" : payload->second);
        // A single message is sent as an object. With a push, the body becomes an array in which
        // the reply comes first.
        const std::string body = push.empty() ? reply : "[" + reply + "," + push + "]";
        response.set_content(MsgHelper::EncodeBase64String(body), "text/plain");
    }

    httplib::Server m_http;
    std::thread m_thread;
    int m_port = 0;
    mutable std::mutex m_mutex;
    std::condition_variable m_released;
    bool m_stopping = false;
    std::vector<Reaction> m_reactions;  // in reverse order
    std::vector<Post> m_posts;
};
