"""Fills the built-in base from the product knowledge that the app brings along."""

import hashlib
import os
import re
from pathlib import Path

from .documents import add_document
from .knowledge_store import OFFICIAL, add_base, delete_base

NAME = "Tavrel 产品知识"
_FRONT_MATTER = re.compile(r"\A---\n(.*?)\n---\n", re.DOTALL)


def _entries() -> list[tuple[str, str]]:
    folder = os.environ.get("TAVREL_KB_OFFICIAL_DIR")
    if not folder:
        return []
    files = sorted(path for path in Path(folder).rglob("*.md") if path.name != "SKILL.md")
    return [(str(path.relative_to(folder)), path.read_text(encoding="utf-8")) for path in files]


def _front_matter(text: str) -> tuple[dict[str, str], str]:
    found = _FRONT_MATTER.match(text)
    if not found:
        return {}, text
    pairs = (line.split(":", 1) for line in found[1].splitlines() if ":" in line)
    return {key.strip(): value.strip().strip("\"'") for key, value in pairs}, text[found.end() :]


def seed_official(store, force: bool = False) -> int | None:
    """Gives the number of documents when the base was filled anew."""
    entries = _entries()
    if not entries:
        return None
    stamp = hashlib.sha256(repr(entries).encode()).hexdigest()
    existing = store.execute("SELECT id, content_stamp FROM bases WHERE kind = ?", (OFFICIAL,)).fetchone()
    if existing and existing["content_stamp"] == stamp and not force:
        return None
    # Chats cite a document by its id, also after the app has brought a newer text.
    ids: dict[str, str] = {}
    if existing:
        documents = store.execute("SELECT title, id FROM documents WHERE base_id = ?", (existing["id"],))
        ids = {title: document_id for title, document_id in documents}
        delete_base(store, existing["id"])
    base_id = add_base(store, NAME, "内置产品知识，随应用更新", OFFICIAL)
    for name, text in entries:
        about, content = _front_matter(text)
        title = about.get("title") or Path(name).stem
        add_document(
            store, base_id, title, content, about.get("source", ""), [], "official", about.get("verified_at", ""),
            ids.pop(title, None),
        )
    store.execute("UPDATE bases SET content_stamp = ? WHERE id = ?", (stamp, base_id))
    return len(entries)
