#!/usr/bin/env python3
"""Drives Trelion through its command server: makes a project of two variables, saves it and opens it again.

Start the program with `./run.sh -pt 5101`, then run: examples/two_variables.py [FILE [PORT]]
"""
import os
import socket
import sys


class Trelion:
    """A connection to the command server. A frame is its length in 20 bytes, then a text that ends in a zero."""

    HEADER_SIZE = 20

    def __init__(self, port):
        self.stream = socket.create_connection(("127.0.0.1", port)).makefile("rwb")

    def run(self, statement):
        """Runs a statement and returns its result as a text. A failure becomes an exception."""
        payload = statement.encode() + b"\0"
        self.stream.write(str(len(payload)).encode().ljust(self.HEADER_SIZE, b"\0") + payload)
        self.stream.flush()
        length = int(self.stream.read(self.HEADER_SIZE).split(b"\0")[0])
        reply = self.stream.read(length).rstrip(b"\0").decode()
        if reply.startswith("ERROR:"):
            raise RuntimeError(f"{statement}: {reply}")
        return reply.removeprefix("RETVAL:").strip()

    def newest_project(self):
        return f"app.subnodes[{self.run('app.numsubnodes()')}]"


def quoted(text):
    return '"' + text.replace("\\", "\\\\").replace('"', '\\"') + '"'


def main(file="ring.prj", port=5101):
    trelion = Trelion(int(port))
    path = quoted(os.path.abspath(file))

    trelion.run("app.addsubnode(vqEditorProject,Ring)")
    project = trelion.newest_project()
    trelion.run(f"{project}.addsubnode(ktVariablesNode,Geometry)")
    variables = f"{project}.subnodes[1]"
    for name, value in [("radius", "25"), ("diameter", "2*radius")]:
        trelion.run(f"{variables}.addvariable({name})")
        trelion.run(f"{variables}.setvariable({name},{value})")
    trelion.run(f"{project}.savetofile({path})")
    trelion.run(f"{project}.close()")

    trelion.run(f"app.openproject({path})")
    variables = f"{trelion.newest_project()}.subnodes[1]"
    print("diameter =", trelion.run(f"{variables}.getvariable(diameter)"))
    trelion.run(f"{variables}.setvariable(radius,40)")
    print("with a radius of 40:", trelion.run(f"{variables}.getvariable(diameter)"))


if __name__ == "__main__":
    main(*sys.argv[1:])
