"""Beside each SQLite file lies a copy of it, for the day on which the file turns out to be damaged."""

import os
import shutil
import sqlite3
import threading
import time
from contextlib import closing
from pathlib import Path

from .sqlite_file import connect

RENEW_AFTER_SECONDS = 60
# All of it is written each time, so a large file waits longer.
BYTES_PER_SECOND = 100_000

_copying = threading.Lock()


def _path_of(store: Path) -> Path:
    return store.with_name(f"{store.name}.last-good")


def exists(store: Path) -> bool:
    return _path_of(store).exists()


def renew(store: Path, connection: sqlite3.Connection, at_once: bool = False) -> None:
    """Unless it was made just now. A copy that can't be made fails nothing."""
    # Two calls would write into the same file. The one that comes too early leaves it to the next, if it may.
    if _copying.acquire(blocking=at_once):
        try:
            _renew(store, connection, at_once)
        finally:
            _copying.release()


def _renew(store: Path, connection: sqlite3.Connection, at_once: bool) -> None:
    copy = _path_of(store)
    temporary = copy.with_name(f"{copy.name}.{os.getpid()}.tmp")
    try:
        if copy.exists() and not at_once:
            made_at = copy.stat().st_mtime
            changed = store.stat()
            patience = max(RENEW_AFTER_SECONDS, changed.st_size / BYTES_PER_SECOND)
            if changed.st_mtime <= made_at or abs(time.time() - made_at) < patience:
                return
        if connection.execute("PRAGMA quick_check(1)").fetchone()[0] != "ok":
            return
        os.close(os.open(temporary, os.O_CREAT | os.O_TRUNC | os.O_RDWR, 0o600))
        with closing(connect(temporary)) as target:
            connection.backup(target)
        os.replace(temporary, copy)
    except (OSError, sqlite3.Error):
        temporary.unlink(missing_ok=True)


def put_in_place(store: Path, damaged_file: int, damage: str) -> str:
    """Says what became of the damaged file, which is known by its inode: another call may have been faster."""
    with _copying:
        return _put_in_place(store, damaged_file, damage)


def _put_in_place(store: Path, damaged_file: int, damage: str) -> str:
    copy = _path_of(store)
    if store.stat().st_ino != damaged_file:
        return f"{store} was damaged ({damage}) and is restored. Try again."
    if not _is_whole(copy):
        return f"{store} is damaged ({damage}). Put a backup in its place, or move it away to begin anew."
    made_at = time.strftime("%Y-%m-%d %H:%M", time.localtime(copy.stat().st_mtime))
    temporary = store.with_name(f"{store.name}.{os.getpid()}.tmp")
    shutil.copy2(copy, temporary)
    aside = _free_name(store)
    journal = store.with_name(f"{store.name}-journal")
    if journal.exists():
        # It would be taken for changes to undo in the copy.
        journal.rename(aside.with_name(f"{aside.name}-journal"))
    # The store has its name at every moment: whoever found none would begin an empty one.
    try:
        os.link(store, aside)
    except OSError:
        shutil.copy2(store, aside)
    os.replace(temporary, store)
    return (
        f"{store} was damaged ({damage}), so its copy of {made_at} took its place: what was changed since then is "
        f"missing. The damaged file is kept as {aside}. Try again."
    )


def _is_whole(copy: Path) -> bool:
    try:
        with closing(sqlite3.connect(f"{copy.absolute().as_uri()}?mode=ro", uri=True)) as connection:
            return connection.execute("PRAGMA quick_check(1)").fetchone()[0] == "ok"
    except sqlite3.Error:
        return False


def _free_name(store: Path) -> Path:
    aside = store.with_name(f"{store.name}.damaged")
    number = 2
    while aside.exists():
        aside = store.with_name(f"{store.name}.damaged-{number}")
        number += 1
    return aside
