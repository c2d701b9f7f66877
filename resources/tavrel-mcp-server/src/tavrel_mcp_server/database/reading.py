"""Reads from a data source, in a transaction that can't write and is never kept."""

import json
from contextlib import contextmanager
from typing import Any, Iterator, Sequence

from psycopg import pq

from ..call_context import CallContext
from ..tool_registry import ToolError
from .connections import check, connect, run_script
from .exact_values import rows_as_json
from .sql_tokens import tokens

# More than that no page and no agent can take; `query_to_csv` writes results of any length.
MOST_ROWS = 100_000
NO_COLUMNS = "Only statements that return rows can run here; this connection is read-only."


@contextmanager
def session_settings(connection: pq.abc.PGconn, seconds: float, begin: str, end: str) -> Iterator[None]:
    """A transaction with the limits of a call; nothing outlives it, also where connections share a session."""
    run_script(
        connection,
        f"{begin}; SET LOCAL statement_timeout = {int(seconds * 1000)};"
        "SELECT set_config('search_path', concat_ws(', ', nullif(current_setting('search_path'), ''), 'ag_catalog'), true)",
    )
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
            if finished:
                check(result)


def load_graph_support(connection: pq.abc.PGconn, query: str) -> None:
    """The graph extension parses its queries only once its library is loaded, which reading one value does."""
    if "cypher" not in query.lower():
        return
    run_script(connection, "SAVEPOINT graph")
    if connection.exec_(b"SELECT '1'::ag_catalog.agtype").status == pq.ExecStatus.FATAL_ERROR:
        run_script(connection, "ROLLBACK TO graph")


def _own_limit(query: str) -> int | None:
    """The number of rows that the query itself asks for."""
    found, depth, limit = tokens(query), 0, None
    for token, following in zip(found, found[1:]):
        if token.kind == "sign":
            depth += {"(": 1, ")": -1}.get(token.text, 0)
        elif depth == 0 and token.kind == "word" and token.text == "limit" and following.text.isdecimal():
            limit = int(following.text)
    return limit


def _open_rows(connection: pq.abc.PGconn, query: str, values: Sequence[Any]) -> pq.abc.PGresult | None:
    """Starts exactly one statement (the extended protocol refuses a second one): gives its rows, or None where
    a cursor named `reading` holds them."""
    statement = query.strip().rstrip(";").encode()
    parameters = [None if value is None else str(value).encode() for value in values]
    # A cursor takes no more rows than wanted, however large the table is.
    run_script(connection, "SAVEPOINT reading; SET LOCAL cursor_tuple_fraction = 1")
    opened = connection.exec_params(b"DECLARE reading NO SCROLL CURSOR FOR " + statement, parameters)
    if opened.status == pq.ExecStatus.COMMAND_OK:
        return None
    # EXPLAIN, SHOW and the like have rows but no cursor.
    run_script(connection, "ROLLBACK TO reading")
    check(connection.prepare(b"", statement))
    if check(connection.describe_prepared(b"")).nfields == 0:
        raise ToolError(NO_COLUMNS)
    return check(connection.exec_prepared(b"", parameters))


def _fetch(connection: pq.abc.PGconn, count: int) -> pq.abc.PGresult:
    return check(connection.exec_(f"FETCH FORWARD {int(count)} FROM reading".encode()))


@contextmanager
def _reading(context: CallContext, query: str) -> Iterator[pq.abc.PGconn]:
    with connect(context.data_source()) as connection:
        with session_settings(connection, context.config.read().query_timeout, "BEGIN READ ONLY", "ROLLBACK"):
            load_graph_support(connection, query)
            yield connection


def read_json(context: CallContext, query: str, values: Sequence[Any] = (), limit: int | None = None) -> str:
    """The rows of one query as the text of a JSON array."""
    most = limit or min(_own_limit(query) or context.config.read().default_limit, MOST_ROWS)
    with _reading(context, query) as connection:
        return rows_as_json(_open_rows(connection, query, values) or _fetch(connection, most), most)


def read_rows(context: CallContext, query: str, values: Sequence[Any] = (), limit: int | None = None) -> list[dict[str, Any]]:
    return json.loads(read_json(context, query, values, limit))


def read_batches(context: CallContext, query: str, size: int) -> Iterator[pq.abc.PGresult]:
    """All rows of a query, as many as `size` at a time; the first batch may be empty and names the columns."""
    with _reading(context, query) as connection:
        rows = _open_rows(connection, query, ())
        if rows is not None:
            yield rows
            return
        while True:
            batch = _fetch(connection, size)
            yield batch
            if batch.ntuples < size:
                return
