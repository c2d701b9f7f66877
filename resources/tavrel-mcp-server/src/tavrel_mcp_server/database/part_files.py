"""The hidden beginnings of files that are still being written. What a killed server leaves of them, the next one removes."""

import re
import uuid
from contextlib import contextmanager
from pathlib import Path
from typing import IO, Iterator

try:
    import fcntl
except ImportError:
    # Windows lets nobody remove a file that another program holds open.
    fcntl = None

_NAME = re.compile(r"\.[0-9a-f]{32}\.part")


def _notes(folder: Path) -> Path:
    return folder / "unfinished-exports"


def _lock(note: IO[str]) -> None:
    if fcntl:
        fcntl.flock(note, fcntl.LOCK_EX | fcntl.LOCK_NB)


@contextmanager
def written_in_part(target: Path, folder: Path) -> Iterator[Path]:
    """Gives the path to write to first. A note in the server's folder names it as long as it may be there."""
    part = target.with_name(f".{uuid.uuid4().hex}.part")
    _notes(folder).mkdir(mode=0o700, parents=True, exist_ok=True)
    note_path = _notes(folder) / part.name
    try:
        with open(note_path, "w", encoding="utf-8") as note:
            _lock(note)
            note.write(str(part))
            note.flush()
            try:
                yield part
                part.replace(target)
            finally:
                part.unlink(missing_ok=True)
    finally:
        note_path.unlink(missing_ok=True)


def remove_left_parts(folder: Path) -> None:
    for note_path in _notes(folder).glob("*.part"):
        try:
            with open(note_path, encoding="utf-8") as note:
                _lock(note)
                part = Path(note.read())
                if fcntl is None:
                    note.close()
                    note_path.unlink()
                if _NAME.fullmatch(part.name):
                    part.unlink(missing_ok=True)
            note_path.unlink(missing_ok=True)
        except OSError:
            # Another server is still writing it, or its disk is away.
            continue
