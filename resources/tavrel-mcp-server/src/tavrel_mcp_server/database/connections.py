"""One connection for one call, closed with it."""

import os
import re
import threading
import time
from contextlib import contextmanager, suppress
from select import select
from typing import Iterator
from weakref import WeakSet

import psycopg
from psycopg import pq

from ..config_file import DataSource
from ..tool_registry import ToolError

# Users set them for other programs. Here they would lead to another server, or change what a query gives.
for _name in ("PGHOSTADDR", "PGSERVICE", "PGOPTIONS", "PGTARGETSESSIONATTRS", "PGDATESTYLE", "PGTZ", "PGGEQO"):
    os.environ.pop(_name, None)

CONNECT_SECONDS = 10
SYNTAX_ERROR = "42601"
# By these words the app knows what is missing; servers may speak another language.
KNOWN_WORDS = {"42P01": "relation does not exist", "3F000": "schema does not exist", "42501": "permission denied"}

# By the thread that works with it.
_in_use: dict[int, psycopg.Connection] = {}
_stopped: WeakSet[threading.Thread] = WeakSet()


def cancel_query(call: threading.Thread) -> None:
    """Ends what the database does for a call that nobody waits for any more. Of many changes, the next ones don't begin."""
    _stopped.add(call)
    connection = _in_use.get(call.ident or 0)
    if connection is not None:
        with suppress(psycopg.Error):
            connection.cancel()


def is_stopped() -> bool:
    return threading.current_thread() in _stopped


@contextmanager
def connect(source: DataSource) -> Iterator[pq.abc.PGconn]:
    if is_stopped():
        raise ToolError("This was stopped before it began.")
    try:
        connection = psycopg.connect(
            host=source.host,
            port=source.port,
            user=source.user,
            password=source.password,
            dbname=source.database or "postgres",
            application_name="tavrel-mcp-server",
            client_encoding="utf8",
            connect_timeout=CONNECT_SECONDS,
            keepalives_idle=15,
            keepalives_interval=5,
            keepalives_count=3,
            autocommit=True,
        )
    except psycopg.Error as error:
        lines = str(error).removeprefix("connection failed: ").splitlines()
        reason = ". ".join(filter(None, map(str.strip, lines))) or type(error).__name__
        raise ToolError(f"Database connection error at {source.host}:{source.port}: {reason}") from None
    thread = threading.get_ident()
    _in_use[thread] = connection
    try:
        yield connection.pgconn
    finally:
        del _in_use[thread]
        connection.close()


def _place(query: str, position: int) -> str:
    """Where in the query the database found the fault; it counts characters from 1."""
    before = query[: position - 1]
    return f"line {before.count(chr(10)) + 1}, position {len(before) - before.rfind(chr(10))}"


def error_text(result: pq.abc.PGresult, query: str = "", prefix: str = "") -> str:
    """The database's message with its detail and hint, and the place in the query, which stood behind the prefix."""

    def field(name: pq.DiagnosticField) -> str:
        return (result.error_field(name) or b"").decode("utf-8", "replace")

    message = field(pq.DiagnosticField.MESSAGE_PRIMARY)
    words = KNOWN_WORDS.get(field(pq.DiagnosticField.SQLSTATE))
    if words and not re.sub('"[^"]*"', "", message).isascii():
        message += f" ({words})"
    position = result.error_field(pq.DiagnosticField.STATEMENT_POSITION)
    if query and position:
        message += f" ({_place(query, int(position) - len(prefix))})"
    elif query and field(pq.DiagnosticField.SQLSTATE) == SYNTAX_ERROR and field(pq.DiagnosticField.SOURCE_FUNCTION) == "exec_parse_message":
        # The text holds several. What a function can't read, such as the words of a search, is a syntax error at no place, too.
        message = "Only one statement runs at a time; send them one by one."
    elif query and field(pq.DiagnosticField.SOURCE_FUNCTION) == "exec_bind_message":
        # So the database keeps slow statements, and they are tried as they stand there.
        message = "$1 and the like stand for values here; write values in their place."
    texts = [message, field(pq.DiagnosticField.MESSAGE_DETAIL), field(pq.DiagnosticField.MESSAGE_HINT)]
    return "\n".join(text for text in texts if text) or result.error_message.decode("utf-8", "replace").strip() or "Execution failed"


def check(result: pq.abc.PGresult, query: str = "", prefix: str = "") -> pq.abc.PGresult:
    if result.status in (pq.ExecStatus.FATAL_ERROR, pq.ExecStatus.BAD_RESPONSE):
        raise ToolError(error_text(result, query, prefix))
    return result


def _await_answer(connection: pq.abc.PGconn, seconds: float) -> None:
    """A pooler takes every connection, and lets those wait for which it has none to the database."""
    deadline = time.monotonic() + seconds
    with suppress(psycopg.OperationalError):
        while connection.is_busy():
            if not select([connection.socket], [], [], max(0, deadline - time.monotonic()))[0]:
                raise ToolError(f"The database took the connection, but did not answer within {seconds:g} s. Its connection pool may be full, or it is still starting.")
            connection.consume_input()


def run_script(connection: pq.abc.PGconn, script: str, patience: float | None = None) -> None:
    """Runs statements of this server's own; never text from outside. The patience is for the first answer."""
    if patience is None:
        result = connection.exec_(script.encode())
    else:
        connection.send_query(script.encode())
        _await_answer(connection, patience)
        while (next_result := connection.get_result()) is not None:
            result = next_result
    if connection.status != pq.ConnStatus.OK:
        # The result tells only that the line was cut, which passes for a crash; why stands before it.
        raise ToolError(connection.error_message.decode("utf-8", "replace").strip().splitlines()[0])
    check(result)
