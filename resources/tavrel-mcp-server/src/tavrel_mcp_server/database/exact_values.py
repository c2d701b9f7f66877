"""Rows of a result as JSON text that loses nothing."""

import json
from typing import Callable, Sequence

from psycopg import pq

SMALL_INTEGERS = {21, 23, 26}
BIG_INTEGER = 20
FLOATS = {700, 701}
BOOLEAN = 16
LARGEST_EXACT = 2**53 - 1

_quote = json.encoder.encode_basestring


def _plain(value: bytes) -> str:
    return value.decode("ascii")


def _big_integer(value: bytes) -> str:
    # Callers read numbers as doubles; beyond this they would round.
    text = value.decode("ascii")
    return text if abs(int(text)) <= LARGEST_EXACT else f'"{text}"'


def _float(value: bytes) -> str:
    text = value.decode("ascii")
    return f'"{text}"' if text in ("NaN", "Infinity", "-Infinity") else text


def _boolean(value: bytes) -> str:
    return "true" if value == b"t" else "false"


def _text(value: bytes) -> str:
    return _quote(value.decode("utf-8", "replace"))


def _writer(type_id: int):
    if type_id in SMALL_INTEGERS:
        return _plain
    if type_id == BIG_INTEGER:
        return _big_integer
    if type_id in FLOATS:
        return _float
    return _boolean if type_id == BOOLEAN else _text


def column_names(result: pq.abc.PGresult) -> list[str]:
    """Each column's name; a repeated one gets a number that no other has, so that none hides or is taken for another."""
    given = [(result.fname(index) or b"").decode("utf-8", "replace") for index in range(result.nfields)]
    taken = set(given)
    names: dict[str, None] = {}
    for name in given:
        unique, number = name, 2
        while unique in names or (unique != name and unique in taken):
            unique, number = f"{name}_{number}", number + 1
        names[unique] = None
    return list(names)


def row_writer(columns: pq.abc.PGresult) -> Callable[[Sequence[bytes | None]], str]:
    """Turns the values of one row into a JSON object; the given result names the columns."""
    cells = [(_quote(name) + ": ", _writer(columns.ftype(index))) for index, name in enumerate(column_names(columns))]

    def write(values: Sequence[bytes | None]) -> str:
        texts = [key + ("null" if value is None else cell(value)) for (key, cell), value in zip(cells, values)]
        return "{" + ", ".join(texts) + "}"

    return write


def row_values(result: pq.abc.PGresult, row: int = 0) -> list[bytes | None]:
    get = result.get_value
    return [get(row, column) for column in range(result.nfields)]


def rows_as_json(result: pq.abc.PGresult) -> str:
    write = row_writer(result)
    return join_rows([write(row_values(result, row)) for row in range(result.ntuples)])


def join_rows(rows: Sequence[str]) -> str:
    return "[" + ",\n".join(rows) + "]"
