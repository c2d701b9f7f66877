"""Reads from a data source, in a transaction that can't write and is never kept."""

import json
import threading
from contextlib import contextmanager, suppress
from typing import Any, Iterator, Sequence

import psycopg
from psycopg import pq

from ..call_context import CallContext
from ..tool_registry import ToolError
from .connections import check, connect, run_script
from .exact_values import join_rows, row_values, row_writer
from .outside_writes import refuse_outside_writes
from .sql_tokens import tokens

# More than that no page and no agent can take; `query_to_csv` writes results of any length.
MOST_ROWS = 100_000
LARGEST_RESULT = 16 * 1024 * 1024
# Users and databases may have others, in which values lose digits, or a day reads as a month.
VALUE_FORMATS = "SET LOCAL datestyle = ISO; SET LOCAL intervalstyle = postgres; SET LOCAL bytea_output = hex"
# Behind a pooler, the session may come from another program that left its role, path and temporary tables there.
OWN_NAMES = "SET LOCAL role TO DEFAULT; SET LOCAL search_path TO DEFAULT"
NO_COLUMNS = "Only statements that return rows can run here; this connection is read-only."


def _limit(setting: str, seconds: float) -> str:
    """A shorter limit of the user's own stays."""
    limit = int(seconds * 1000)
    return (
        f"SELECT set_config('{setting}', '{limit}', true)"
        f" WHERE current_setting('{setting}')::interval NOT BETWEEN '1 ms' AND '{limit} ms';"
    )


@contextmanager
def session_settings(connection: pq.abc.PGconn, seconds: float, begin: str, end: str) -> Iterator[None]:
    """A transaction with the limits of a call; nothing outlives it, also where connections share a session."""
    # Older servers write floats either rounded or with digits that mean nothing.
    floats = "SET LOCAL extra_float_digits = 1;" if connection.server_version >= 120000 else ""
    # With one limit for both, a query that only waits for others would pass for a slow one, as it would where a page gives
    # up first, which it does after a minute. Servers before 9.3 have one only.
    patience = seconds / 2 if end == "COMMIT" else min(seconds / 2, 45)
    locks = _limit("lock_timeout", patience) if connection.server_version >= 90300 else ""
    run_script(
        connection,
        f"{begin}; {OWN_NAMES}; {VALUE_FORMATS}; {floats}"
        f"{_limit('statement_timeout', seconds)} {locks}"
        "SELECT set_config('search_path', concat_ws(', ', nullif(current_setting('search_path'), ''), 'ag_catalog', 'pg_temp'), true)",
        # Warehouses that wake up and poolers in the morning take minutes, and the query runs then.
        seconds,
    )
    if connection.parameter_status(b"standard_conforming_strings") == b"off":
        # `'\''` would end elsewhere than where it was checked.
        run_script(connection, "SET LOCAL standard_conforming_strings = on")
    if connection.server_version >= 140000:
        # A query whose asker was killed ends too, where the server can tell.
        run_script(connection, "SAVEPOINT asker")
        if connection.exec_(b"SET LOCAL client_connection_check_interval = '2s'").status == pq.ExecStatus.FATAL_ERROR:
            run_script(connection, "ROLLBACK TO asker")
    finished = False
    try:
        yield
        finished = True
    finally:
        if connection.status == pq.ConnStatus.OK:
            result = connection.exec_((end if finished else "ROLLBACK").encode())
            # Of what was only read, all is here by now.
            if finished and end == "COMMIT":
                if connection.status != pq.ConnStatus.OK:
                    raise ToolError("The line was cut before the database confirmed this change. It may be done: look there before you repeat it.")
                check(result)


def load_graph_support(connection: pq.abc.PGconn, query: str) -> None:
    """The graph extension parses its queries only once its library is loaded, which reading one value does."""
    if "cypher" not in query.lower():
        return
    run_script(connection, "SAVEPOINT graph")
    if connection.exec_(b"SELECT '1'::ag_catalog.agtype").status == pq.ExecStatus.FATAL_ERROR:
        run_script(connection, "ROLLBACK TO graph")


def _names_limit(query: str) -> bool:
    """Whether the query itself says how many rows it wants."""
    depth = 0
    for token in tokens(query):
        if token.kind == "sign":
            depth += {"(": 1, ")": -1}.get(token.text, 0)
        elif depth == 0 and token.kind == "word" and token.text in ("limit", "fetch"):
            return True
    return False


@contextmanager
def prepared_query(context: CallContext, query: str, prefix: str = "") -> Iterator[tuple[pq.abc.PGconn, pq.abc.PGresult]]:
    """A connection on which the query is ready to run, and its columns. What is left of its rows is not waited for."""
    refuse_outside_writes(query)
    with connect(context.data_source()) as connection:
        with session_settings(connection, context.query_seconds, "BEGIN READ ONLY", "ROLLBACK"):
            load_graph_support(connection, query)
            # The extended protocol refuses a second statement.
            check(connection.prepare(b"", (prefix + query).encode()), query, prefix)
            columns = check(connection.describe_prepared(b""))
            if columns.nfields == 0:
                raise ToolError(NO_COLUMNS)
            try:
                yield connection, columns
            finally:
                if connection.transaction_status == pq.TransactionStatus.ACTIVE:
                    _stop(connection)


def _stop(connection: pq.abc.PGconn) -> None:
    """Ends what the connection still does."""

    def cancel() -> None:
        with suppress(psycopg.Error):
            connection.get_cancel().cancel()

    # The request goes over a connection of its own, and some servers never answer there.
    asking = threading.Thread(target=cancel, daemon=True)
    asking.start()
    with suppress(psycopg.Error):
        while (result := connection.get_result()) is not None:
            while result.status == pq.ExecStatus.COPY_OUT and connection.get_copy_data(0)[0] >= 0:
                pass
    # It must not meet the next statement.
    asking.join(0.5)


def send_prepared(
    connection: pq.abc.PGconn, query: str, values: Sequence[Any] = (), prefix: str = ""
) -> Iterator[list[bytes | None]]:
    """The rows of the prepared query as the database sends them. No cursor: under one it would use a single process."""
    connection.send_query_prepared(b"", [None if value is None else str(value).encode() for value in values])
    connection.set_single_row_mode()
    while (result := connection.get_result()) is not None:
        check(result, query, prefix)
        if result.status == pq.ExecStatus.SINGLE_TUPLE:
            yield row_values(result)


# A replica goes on answering when it has lost its primary server, or can't follow it. Started anew, it knows its last
# checkpoint only. One that follows a long load is always a few bytes behind, and has them a moment later.
BEHIND_SINCE = b"""
SELECT at::timestamptz(0) FROM pg_control_checkpoint(), coalesce(pg_last_xact_replay_timestamp(), checkpoint_time) at, pg_last_wal_receive_lsn() received
WHERE pg_is_in_recovery() AND now() - at > interval '1 minute' AND NOT EXISTS (SELECT FROM pg_stat_wal_receiver WHERE coalesce(status, 'streaming') = 'streaming'
  AND (received <= pg_last_wal_replay_lsn() OR (SELECT received <= pg_last_wal_replay_lsn() FROM pg_sleep(0.3))))
"""


def _tell_lag(connection: pq.abc.PGconn) -> str:
    """Servers before version 14 don't say by themselves that they are replicas."""
    found = connection.exec_(BEHIND_SINCE) if connection.parameter_status(b"in_hot_standby") == b"on" else None
    if not found or not found.ntuples:
        # Also where it may not be asked: the rows are there.
        return ""
    return f"\nThis read replica may be behind: its data is that of about {found.get_value(0, 0).decode()}.\nSay so with each figure."


def read_json(context: CallContext, query: str, values: Sequence[Any] = (), tells_lag: bool = False) -> str:
    """The rows of one query as the text of a JSON array. Where there are more, a line behind it says so."""
    wished = MOST_ROWS if _names_limit(query) else min(context.settings.default_limit, MOST_ROWS)
    rows: list[str] = []
    size = 0
    with prepared_query(context, query) as (connection, columns):
        write = row_writer(columns)
        for row in send_prepared(connection, query, values):
            length = sum(len(value) for value in row if value is not None)
            if len(rows) == wished or size + length > LARGEST_RESULT:
                return _cut_result(rows, wished)
            rows.append(write(row))
            size += max(length, len(rows[-1]))
        return join_rows(rows) + (_tell_lag(connection) if tells_lag else "")


def _cut_result(rows: list[str], wished: int) -> str:
    if not rows:
        raise ToolError(f"One row alone holds more than {LARGEST_RESULT >> 20} MB; select less of it.")
    if len(rows) < wished:
        reason = f"an answer holds at most {LARGEST_RESULT >> 20} MB"
    else:
        reason = f"a LIMIT gives up to {MOST_ROWS}" if wished < MOST_ROWS else "an answer holds no more"
    # Pages show their user the first line only.
    return (
        f"{join_rows(rows)}\nOnly the first {len(rows)} rows are here, there are more: {reason}.\n"
        "Let the query sum them up, or write them all into a file with query_to_csv."
    )


def read_rows(context: CallContext, query: str, values: Sequence[Any] = (), prefix: str = "") -> list[dict[str, Any]]:
    """All rows, for queries of this server's own, and for what it puts before the caller's."""
    with prepared_query(context, query, prefix) as (connection, columns):
        write = row_writer(columns)
        return json.loads(join_rows([write(row) for row in send_prepared(connection, query, values, prefix)]))
