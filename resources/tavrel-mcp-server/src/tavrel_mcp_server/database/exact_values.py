"""Rows of a result as JSON text that loses nothing."""

import json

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
    """Each column's name; a repeated one gets a number, so that no column hides another."""
    names: list[str] = []
    for index in range(result.nfields):
        name = (result.fname(index) or b"").decode("utf-8", "replace")
        unique, number = name, 2
        while unique in names:
            unique, number = f"{name}_{number}", number + 1
        names.append(unique)
    return names


def rows_as_json(result: pq.abc.PGresult, limit: int | None = None) -> str:
    columns = [
        (index, _quote(name) + ": ", _writer(result.ftype(index))) for index, name in enumerate(column_names(result))
    ]
    get = result.get_value
    rows = []
    for row in range(min(result.ntuples, limit) if limit is not None else result.ntuples):
        cells = []
        for index, key, write in columns:
            value = get(row, index)
            cells.append(key + ("null" if value is None else write(value)))
        rows.append("{" + ", ".join(cells) + "}")
    return "[" + ",\n".join(rows) + "]"
