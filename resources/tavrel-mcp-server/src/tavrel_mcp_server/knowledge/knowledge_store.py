"""The bases, and the index that finds the passages of their documents."""

import json
import uuid
from datetime import datetime
from pathlib import Path
from typing import Any

from ..local_store import open_store
from ..tool_registry import ToolError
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
TERMS_VERSION = 9


def open_knowledge(folder: Path, forgets: bool = False):
    return open_store(folder / "tavrel_knowledge.sqlite", SCHEMA, forgets)


def new_id() -> str:
    return uuid.uuid4().hex[:16]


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


def drop_terms(store, condition: str, value: str) -> None:
    store.execute(
        "DELETE FROM passage_terms WHERE rowid IN (SELECT c.number FROM chunks c JOIN documents d ON d.id = c.document_id"
        f" WHERE {condition} = ?)",
        (value,),
    )


def delete_base(store, base_id: str) -> None:
    drop_terms(store, "d.base_id", base_id)
    store.execute("DELETE FROM bases WHERE id = ?", (base_id,))


def index_passage(store, number: int, content: str, tags: str, title: str, heading_path: str) -> None:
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
        index_passage(store, *passage)
    store.execute(f"PRAGMA user_version = {TERMS_VERSION}")
