"""All rows of a query as lines of CSV: nothing for a missing value, quotes for an empty text."""

import re
from contextlib import contextmanager
from typing import Iterator, Sequence

import psycopg
from psycopg import pq

from ..call_context import CallContext
from ..tool_registry import ToolError
from .connections import check, run_script
from .exact_values import column_names
from .reading import prepared_query, send_prepared

LINE_END = b"\r\n"
# A row of one missing value. Programs that read the file skip empty lines, and would count fewer rows.
EMPTY_ROW = b'""'
# The kinds of faults by which databases refuse to copy what they would read. Those of the query's own come again.
NOT_COPIED = (b"0A", b"42", b"XX")
_NEEDS_QUOTES = re.compile(rb'^$|[",\r\n]')


def csv_line(cells: Sequence[bytes | None]) -> bytes:
    quoted = (b"" if cell is None else b'"%b"' % cell.replace(b'"', b'""') if _NEEDS_QUOTES.search(cell) else cell for cell in cells)
    return (b",".join(quoted) or EMPTY_ROW) + LINE_END


def _next_row(connection: pq.abc.PGconn) -> memoryview:
    try:
        return connection.get_copy_data(0)[1]
    except psycopg.Error as error:
        raise ToolError(str(error).removeprefix("receiving copy data failed: ")) from None


def _copied(connection: pq.abc.PGconn, query: str) -> Iterator[bytes] | None:
    """The lines as the database itself writes them, many times as fast. None for what it can't copy."""
    run_script(connection, "SAVEPOINT copying")
    # The query was one whole statement by itself: nothing in it can end the brackets.
    prefix = "COPY (\n"
    statement = f"{prefix}{query.rstrip().rstrip(';')}\n) TO STDOUT (FORMAT csv)"
    start = connection.exec_params(statement.encode(), [])
    if (start.error_field(pq.DiagnosticField.SQLSTATE) or b"").startswith(NOT_COPIED):
        run_script(connection, "ROLLBACK TO copying")
        # The copy has taken its place.
        check(connection.prepare(b"", query.encode()), query)
        return None
    check(start, query, prefix)

    def lines() -> Iterator[bytes]:
        # Each row comes by itself.
        while line := _next_row(connection):
            yield (bytes(line[:-1]) or EMPTY_ROW) + LINE_END
        while (result := connection.get_result()) is not None:
            check(result, query, prefix)

    return lines()


@contextmanager
def read_csv(context: CallContext, query: str) -> Iterator[tuple[list[str], Iterator[bytes]]]:
    """The names of the columns, and a line for each row."""
    with prepared_query(context, query) as (connection, columns):
        yield column_names(columns), _copied(connection, query) or map(csv_line, send_prepared(connection, query))
