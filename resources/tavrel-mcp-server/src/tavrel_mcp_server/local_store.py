"""The server's own SQLite files, beside the configuration; several servers may use one at a time."""

import os
import sqlite3
import threading
from contextlib import contextmanager
from pathlib import Path
from typing import Iterator

from . import store_copy
from .sqlite_file import connect
from .tool_registry import ToolError

LEAST_UNUSED_PAGES = 256

_making = threading.Lock()


def _make_file(path: Path) -> bool:
    """Made with its mode, so that it is never readable for others. False when it is there already.

    A file that is there is never opened here: to close it would drop the locks that SQLite holds on it for the
    other calls of this process, and two of them would write over each other.
    """
    with _making:
        path.parent.mkdir(mode=0o700, parents=True, exist_ok=True)
        try:
            os.close(os.open(path, os.O_CREAT | os.O_EXCL | os.O_RDWR, 0o600))
            return True
        except FileExistsError:
            return False


def _give_back_room(connection: sqlite3.Connection) -> None:
    """Of what was deleted, SQLite keeps the room in the file. To shrink that, all the rest is written anew."""
    if not connection.total_changes:
        return
    pages, unused = (connection.execute(f"PRAGMA {name}").fetchone()[0] for name in ("page_count", "freelist_count"))
    if unused < LEAST_UNUSED_PAGES or unused < pages / 2:
        return
    try:
        connection.execute("VACUUM")
    except sqlite3.OperationalError:
        # There is no room for that, or others work with the file. The next change tries again.
        pass


@contextmanager
def open_store(path: Path, schema: str, forgets: bool = False) -> Iterator[sqlite3.Connection]:
    """One transaction: kept when the block ends well, undone when it fails. What it `forgets` goes from the copy, too."""
    is_new = _make_file(path)
    file = path.stat().st_ino
    connection = connect(path, timeout=60, isolation_level=None)
    try:
        connection.row_factory = sqlite3.Row
        connection.execute("PRAGMA foreign_keys = ON")
        connection.execute("BEGIN IMMEDIATE")
        if not is_new and store_copy.exists(path) and not connection.execute("PRAGMA schema_version").fetchone()[0]:
            # SQLite takes a file that was cut to nothing for a new one.
            raise sqlite3.DatabaseError("file is empty")
        for statement in schema.split(";"):
            if statement.strip():
                connection.execute(statement)
        try:
            yield connection
        except BaseException:
            # A full disk has ended it already.
            if connection.in_transaction:
                connection.execute("ROLLBACK")
            raise
        connection.execute("COMMIT")
        _give_back_room(connection)
        store_copy.renew(path, connection, at_once=forgets)
    except sqlite3.DatabaseError as error:
        # The others, such as a lock that lasts too long, are of classes of their own.
        if type(error) is not sqlite3.DatabaseError:
            raise
        connection.close()
        raise ToolError(store_copy.put_in_place(path, file, str(error))) from None
    finally:
        connection.close()
