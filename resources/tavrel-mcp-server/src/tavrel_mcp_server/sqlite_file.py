"""Opens SQLite files, also on drives that take no order to write at once."""

import errno
import os
import sqlite3
import tempfile
from functools import cache
from pathlib import Path
from typing import Any

REFUSALS = (errno.EPERM, errno.EINVAL, errno.ENOSYS, errno.ENOTSUP)


@cache
def _writes_at_once(folder: Path) -> bool:
    # Not tried on the store itself: to close it here would give up the locks that others in this process hold on it.
    try:
        with tempfile.TemporaryFile(dir=folder) as file:
            os.fsync(file.fileno())
    except OSError as error:
        return error.errno not in REFUSALS
    return True


def connect(path: Path, **options: Any) -> sqlite3.Connection:
    connection = sqlite3.connect(path, **options)
    # Most builds of SQLite leave deleted texts in the file.
    connection.execute("PRAGMA secure_delete = ON")
    if not _writes_at_once(path.parent):
        # Else no change would ever succeed there.
        connection.execute("PRAGMA synchronous = OFF")
    return connection
