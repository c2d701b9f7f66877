"""The bases, their documents and passages, and the index that finds them."""

import json
import re
import uuid
from datetime import datetime
from pathlib import Path
from typing import Any

from ..local_store import open_store
from ..tool_registry import ToolError
from .secrets_check import find_secret
from .splitting import Passage, join_passages, split_document
from .terms import terms_to_find

SCHEMA = """
CREATE TABLE IF NOT EXISTS bases (
  id TEXT PRIMARY KEY, name TEXT NOT NULL, kind TEXT NOT NULL, description TEXT NOT NULL,
  created_at TEXT NOT NULL, datasource_keys TEXT NOT NULL DEFAULT '[]', content_stamp TEXT);
CREATE TABLE IF NOT EXISTS documents (
  id TEXT PRIMARY KEY, base_id TEXT NOT NULL REFERENCES bases ON DELETE CASCADE, title TEXT NOT NULL,
  source TEXT NOT NULL, doc_kind TEXT NOT NULL, tags TEXT NOT NULL, status TEXT NOT NULL,
  verified_at TEXT NOT NULL, position INTEGER NOT NULL);
CREATE INDEX IF NOT EXISTS documents_of_base ON documents (base_id);
CREATE TABLE IF NOT EXISTS chunks (
  number INTEGER PRIMARY KEY AUTOINCREMENT, id TEXT NOT NULL UNIQUE,
  document_id TEXT NOT NULL REFERENCES documents ON DELETE CASCADE,
  seq INTEGER NOT NULL, heading_path TEXT NOT NULL, content TEXT NOT NULL, status TEXT NOT NULL);
CREATE INDEX IF NOT EXISTS chunks_of_document ON chunks (document_id);
CREATE VIRTUAL TABLE IF NOT EXISTS passage_terms USING fts5 (content, tags, title)
"""
OFFICIAL = "official"
# A base that is bound to data sources exists for these only. Takes whether all are seen, and the data source.
VISIBLE = "(? OR b.datasource_keys = '[]' OR EXISTS (SELECT 1 FROM json_each(b.datasource_keys) WHERE value = ?))"
# Counts up when texts are cut into other terms than before.
TERMS_VERSION = 7


def open_knowledge(folder: Path):
    return open_store(folder / "tavrel_knowledge.sqlite", SCHEMA)


def new_id() -> str:
    return uuid.uuid4().hex[:16]


def today() -> str:
    return datetime.now().strftime("%Y-%m-%d")


def list_bases(store, sight: tuple[bool, str | None]) -> list[dict[str, Any]]:
    rows = store.execute(
        "SELECT b.id, b.name, b.kind, b.description, b.created_at, b.datasource_keys,"
        " count(DISTINCT d.id) AS docs, count(c.id) AS chunks FROM bases b"
        " LEFT JOIN documents d ON d.base_id = b.id LEFT JOIN chunks c ON c.document_id = d.id"
        f" WHERE {VISIBLE} GROUP BY b.id ORDER BY b.kind <> ?, b.created_at, b.rowid",
        (*sight, OFFICIAL),
    )
    return [dict(row) | {"datasource_keys": json.loads(row["datasource_keys"])} for row in rows]


def add_base(store, name: str, description: str, kind: str = "user") -> str:
    base_id = new_id()
    store.execute(
        "INSERT INTO bases (id, name, kind, description, created_at) VALUES (?, ?, ?, ?, ?)",
        (base_id, name, kind, description, datetime.now().isoformat(timespec="seconds")),
    )
    return base_id


def require_own_base(store, base_id: str) -> None:
    """Bases that the app brings along are read-only."""
    found = store.execute("SELECT kind FROM bases WHERE id = ?", (base_id,)).fetchone()
    if found is None:
        raise ToolError("知识库不存在")
    if found["kind"] == OFFICIAL:
        raise ToolError("内置知识库不可修改")


def require_document(store, document_id: str) -> dict[str, Any]:
    found = store.execute("SELECT * FROM documents WHERE id = ?", (document_id,)).fetchone()
    if found is None:
        raise ToolError("文档不存在")
    return dict(found)


def _drop_terms(store, condition: str, value: str) -> None:
    store.execute(
        "DELETE FROM passage_terms WHERE rowid IN (SELECT c.number FROM chunks c JOIN documents d ON d.id = c.document_id"
        f" WHERE {condition} = ?)",
        (value,),
    )


def delete_document(store, document_id: str) -> None:
    _drop_terms(store, "d.id", document_id)
    store.execute("DELETE FROM documents WHERE id = ?", (document_id,))


def delete_base(store, base_id: str) -> None:
    _drop_terms(store, "d.base_id", base_id)
    store.execute("DELETE FROM bases WHERE id = ?", (base_id,))


def _index(store, number: int, content: str, tags: str, title: str, heading_path: str) -> None:
    store.execute(
        "INSERT INTO passage_terms (rowid, content, tags, title) VALUES (?, ?, ?, ?)",
        (number, *(" ".join(terms_to_find(text)) for text in (content, tags, f"{title}\n{heading_path}"))),
    )


def renew_index(store) -> None:
    """Passages that an earlier version kept are found as newer ones are."""
    if store.execute("PRAGMA user_version").fetchone()[0] == TERMS_VERSION:
        return
    store.execute("DELETE FROM passage_terms")
    passages = store.execute(
        "SELECT c.number, c.content, d.tags, d.title, c.heading_path FROM chunks c JOIN documents d ON d.id = c.document_id"
    )
    for passage in passages.fetchall():
        _index(store, *passage)
    store.execute(f"PRAGMA user_version = {TERMS_VERSION}")


def _add_passages(store, document_id: str, title: str, tags: str, content: str) -> int:
    passages = split_document(content)
    if not passages:
        raise ToolError("文档没有可用的内容")
    for seq, passage in enumerate(passages):
        number = store.execute(
            "INSERT INTO chunks (id, document_id, seq, heading_path, content, status) VALUES (?, ?, ?, ?, ?, 'active')",
            (new_id(), document_id, seq, passage.heading_path, passage.content),
        ).lastrowid
        _index(store, number, passage.content, tags, title, passage.heading_path)
    return len(passages)


def refuse_secrets(content: str, about: str = "") -> None:
    for text, place, place_name in ((about, "its title or source", "标题或来源"), (content, "line {}", "第 {} 行")):
        if found := find_secret(text):
            kind, line = found
            raise ToolError(
                f"The document holds {kind} in {place.format(line)}; remove it first. Nothing was stored."
                f" 文档包含凭据（{place_name.format(line)}），已拒绝。"
            )


def _as_text(tags: list[str] | None) -> str:
    return json.dumps([str(tag) for tag in tags or []], ensure_ascii=False)


def add_document(
    store, base_id: str, title: str, content: str, source: str = "", tags: list[str] | None = None,
    doc_kind: str = "text", verified_at: str | None = None, document_id: str | None = None,
) -> dict[str, Any]:
    refuse_secrets(content, f"{title}\n{source}")
    document_id = document_id or new_id()
    tags_text = _as_text(tags)
    store.execute(
        "INSERT INTO documents VALUES (?, ?, ?, ?, ?, ?, 'active', ?,"
        " (SELECT coalesce(max(position), 0) + 1 FROM documents WHERE base_id = ?))",
        (
            document_id, base_id, title, source, doc_kind, tags_text,
            today() if verified_at is None else verified_at, base_id,
        ),
    )
    return {"document_id": document_id, "chunks": _add_passages(store, document_id, title, tags_text, content)}


def _kept_passages(store, document_id: str) -> list[Passage]:
    rows = store.execute("SELECT heading_path, content FROM chunks WHERE document_id = ? ORDER BY seq", (document_id,))
    return [Passage(*row) for row in rows]


def _signs(passages: list[Passage]) -> tuple[str, str]:
    headings = dict.fromkeys(passage.heading_path for passage in passages)
    return join_passages(headings), join_passages(passage.content for passage in passages)


def _holds(store, document_id: str, passages: list[Passage]) -> bool:
    """But for blanks and line breaks."""
    return _signs(_kept_passages(store, document_id)) == _signs(passages)


def add_text(store, base_id: str, title: str, content: str, source: str, tags: list[str] | None) -> dict[str, Any]:
    """An import that was broken off and begins anew makes no second document of what it has added."""
    alike = store.execute(
        "SELECT id FROM documents WHERE base_id = ? AND title = ? AND source = ? AND tags = ? AND doc_kind = 'text'"
        # What was switched off no search finds: who adds it again means that it counts again.
        " AND NOT EXISTS (SELECT 1 FROM chunks WHERE document_id = documents.id AND status <> 'active')",
        (base_id, title, source, _as_text(tags)),
    )
    passages = split_document(content)
    known = next((document_id for (document_id,) in alike.fetchall() if _holds(store, document_id, passages)), None)
    if known is None:
        return add_document(store, base_id, title, content, source, tags)
    if _kept_passages(store, known) != passages:
        replace_content(store, {"id": known, "title": title, "tags": _as_text(tags)}, content)
    return {"document_id": known, "chunks": len(passages)}


def add_source(
    store, base_id: str, source: str, doc_kind: str, content: str, title: str, own_title: str, tags: list[str] | None
) -> dict[str, Any]:
    """A file or page that is added again takes the place of what it held before, which a search would find beside it."""
    title = safe_title(title, "")
    known = store.execute(
        "SELECT * FROM documents WHERE base_id = ? AND source = ? AND doc_kind = ? ORDER BY title = ? DESC, position DESC",
        (base_id, source, doc_kind, title or own_title),
    ).fetchall()
    # Exports and agents write one file again and again: another text under another title is another document.
    wanted = title or (own_title if len(known) > 1 else "")
    passages = split_document(content)
    before = next((each for each in known if wanted in ("", each["title"]) or _holds(store, each["id"], passages)), None)
    if before is None:
        return add_document(store, base_id, title or own_title, content, source, tags, doc_kind)
    # Who names neither anew means those that it has.
    document = dict(before) | ({"title": title} if title else {}) | ({"tags": _as_text(tags)} if tags else {})
    refuse_secrets("", document["title"])
    store.execute(
        "UPDATE documents SET title = ?, tags = ? WHERE id = ?", (document["title"], document["tags"], document["id"])
    )
    return {"document_id": document["id"], "chunks": replace_content(store, document, content)}


def replace_content(store, document: dict[str, Any], content: str) -> int:
    refuse_secrets(content)
    disabled = [marks for _, status, marks in _marked_passages(store, document["id"]) if status != "active"]
    _drop_terms(store, "d.id", document["id"])
    store.execute("DELETE FROM chunks WHERE document_id = ?", (document["id"],))
    store.execute("UPDATE documents SET verified_at = ? WHERE id = ?", (today(), document["id"]))
    count = _add_passages(store, document["id"], document["title"], document["tags"], content)
    for number, _, marks in _marked_passages(store, document["id"]):
        if any(marks & others for others in disabled):
            store.execute("UPDATE chunks SET status = 'disabled' WHERE number = ?", (number,))
    return count


def _marked_passages(store, document_id: str) -> list[tuple[int, str, set[Any]]]:
    """With what one knows a passage by in the next text of its document: the same words, or the same place below a heading."""
    below: dict[str, int] = {}
    passages = []
    rows = store.execute(
        "SELECT number, status, heading_path, content FROM chunks WHERE document_id = ? ORDER BY seq", (document_id,)
    )
    for number, status, heading, content in rows.fetchall():
        below[heading] = below.get(heading, 0) + 1
        marks: set[Any] = {content}
        if heading:
            marks.add((heading, below[heading]))
        passages.append((number, status, marks))
    return passages


def safe_title(text: str, fallback: str) -> str:
    return re.sub(r"\s+", " ", text).strip() or fallback
