"""The client side of the command protocol, for the scripts of the tests."""

import socket


class Application:
    def __init__(self, port):
        self.connection = socket.create_connection(("127.0.0.1", int(port)))
        self.replies = self.connection.makefile("rb")

    def run(self, line):
        payload = line.encode() + b"\0"
        self.connection.sendall(str(len(payload)).encode().ljust(20, b"\0") + payload)
        length = int(self.replies.read(20).split(b"\0")[0])
        return self.replies.read(length)[:-1].decode()
