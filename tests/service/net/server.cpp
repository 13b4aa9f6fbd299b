/*
 * Accepts connections at its entrances and disturbs them on request, with the work done on the
 * loop's thread through `run`. `connections_` owns each connection until it reports that it has
 * closed. Silence and hanging are applied to the connections that exist and kept as flags for
 * those that come later.
 */
#include "tests/service/net/server.h"

namespace wyltest {

void Server::staySilent(bool silent) {
  loop_.run([&] {
    silent_ = silent;
    // Over a copy, since a connection that closes meanwhile erases itself from `connections_`.
    for (const auto& connection : std::set(connections_)) connection->hold(silent);
  });
}

void Server::hang(bool hanging) {
  loop_.run([&] {
    hanging_ = hanging;
    for (const auto& connection : std::set(connections_)) connection->ignore(hanging);
  });
}

void Server::loseConnections() {
  loop_.run([this] {
    for (const auto& connection : connections_) connection->lose();
  });
}

void Server::cutConnections() {
  loop_.run([this] {
    for (const auto& connection : std::set(connections_)) {
      connection->readRest();
      connection->close();
    }
    onCut();
  });
}

void Server::disappear() {
  loop_.run([this] {
    for (Entrance& entrance : entrances_) {
      // Before the port closes, as the loop finds the watch by the descriptor's number.
      loop_.unwatch(entrance.port.socket());
      entrance.port.close();
    }
    cutConnections();
  });
}

void Server::comeBack() {
  loop_.run([this] {
    for (Entrance& entrance : entrances_) {
      if (!entrance.port.socket().isOpen()) open(entrance);
    }
  });
}

void Server::restart() {
  disappear();
  comeBack();
}

int Server::serve(int port, SSL_CTX* tls, MakeConnection makeConnection) {
  entrances_.push_back({Port(port), tls, std::move(makeConnection)});
  open(entrances_.back());
  return entrances_.back().port.number();
}

void Server::open(Entrance& entrance) {
  entrance.port.open();
  // Keeps a reference to the entrance, which stays valid because a list does not move its
  // elements.
  loop_.watch(entrance.port.socket(), [&] { accept(entrance); });
}

void Server::accept(Entrance& entrance) {
  // Takes all that wait, as the loop reports only new arrivals.
  while (true) {
    Descriptor socket = entrance.port.accept();
    if (!socket.isOpen()) return;
    const std::shared_ptr<Connection> connection = entrance.makeConnection();
    connections_.insert(connection);
    connection->hold(silent_);
    connection->ignore(hanging_);
    // Comes after the insertion and both flags, so that they hold from the first byte. The
    // callback has a plain pointer, as a shared one would make the connection own itself.
    connection->start(loop_, std::move(socket), entrance.tls, latency_,
                      [this, connection = connection.get()] { connections_.erase(connection->shared_from_this()); });
  }
}

}  // namespace wyltest
