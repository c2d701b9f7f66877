"""The documents of the bases, each kept as passages. What is added again takes the place of what it held before."""

import json
import re
from datetime import datetime
from typing import Any

from ..tool_registry import ToolError
from .knowledge_store import drop_terms, index_passage, new_id
from .secrets_check import find_secret
from .splitting import Passage, join_passages, split_document
from .web_pages import ASKS_PASSWORD


def today() -> str:
    return datetime.now().strftime("%Y-%m-%d")


def require_document(store, document_id: str) -> dict[str, Any]:
    found = store.execute("SELECT * FROM documents WHERE id = ?", (document_id,)).fetchone()
    if found is None:
        raise ToolError("文档不存在")
    return dict(found)


def delete_document(store, document_id: str) -> None:
    drop_terms(store, "d.id", document_id)
    store.execute("DELETE FROM documents WHERE id = ?", (document_id,))


def _add_passages(store, document_id: str, title: str, tags: str, content: str) -> int:
    passages = split_document(content)
    if not passages:
        raise ToolError("文档没有可用的内容")
    for seq, passage in enumerate(passages):
        number = store.execute(
            "INSERT INTO chunks (id, document_id, seq, heading_path, content, status) VALUES (?, ?, ?, ?, ?, 'active')",
            (new_id(), document_id, seq, passage.heading_path, passage.content),
        ).lastrowid
        index_passage(store, number, passage.content, tags, title, passage.heading_path)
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
    store, base_id: str, source: str, doc_kind: str, content: str, title: str, own_title: str, tags: list[str] | None, led_to: str = ""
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
    return {"document_id": document["id"], **replace_content(store, document, content, led_to)}


def replace_content(store, document: dict[str, Any], content: str, led_to: str = "") -> dict[str, Any]:
    refuse_secrets(content)
    kept, now = _kept_passages(store, document["id"]), split_document(content)
    share = len(_signs(now)[1]) / max(1, len(_signs(kept)[1]))
    if led_to == ASKS_PASSWORD and share > 0.5:
        # Only a page with a sign-in somewhere on it, as many have.
        led_to = ""
    if not led_to and document.get("doc_kind") == "url" and share < 0.1:
        led_to = "with hardly any text"
    if led_to and _is_another_text(kept, now):
        # Mostly a sign-in, a notice of repairs, or the start page in place of one that was removed.
        raise ToolError(
            f"The address leads to another page by now, {led_to}, so the document stays as it was."
            " If that page is meant, delete the document and add the address again."
        )
    before = _marked_passages(store, document["id"])
    disabled = set().union(*(marks for _, status, marks in before if status != "active"))
    # One that stays as it was may have moved to the place of a disabled one.
    active = {mark for _, _, marks in before for mark in marks if not isinstance(mark[-1], int)} - disabled
    drop_terms(store, "d.id", document["id"])
    store.execute("DELETE FROM chunks WHERE document_id = ?", (document["id"],))
    store.execute("UPDATE documents SET verified_at = ? WHERE id = ?", (today(), document["id"]))
    count = _add_passages(store, document["id"], document["title"], document["tags"], content)
    reworded: list[str] = []
    for number, _, marks in _marked_passages(store, document["id"]):
        if marks & disabled and not marks & active:
            store.execute("UPDATE chunks SET status = 'disabled' WHERE number = ?", (number,))
            reworded += [mark for mark in marks - disabled if isinstance(mark, str)]
    # No search finds these, though they may be just what holds now.
    return {"chunks": count, **({"disabled_though_new": reworded} if reworded else {})}


def _is_another_text(*texts: list[Passage]) -> bool:
    """A line or two may stand on all pages of a site."""
    before, now = ({line for each in text for line in (each.heading_path, *each.content.split("\n")) if line} for text in texts)
    return len(before & now) < min(3, len(before) / 2)


def _marked_passages(store, document_id: str) -> list[tuple[int, str, set[Any]]]:
    """With what one knows a passage by in the next text of its document: the same words, or the same place below a heading."""
    below: dict[str, int] = {}
    passages = []
    rows = store.execute(
        "SELECT number, status, heading_path, content FROM chunks WHERE document_id = ? ORDER BY seq", (document_id,)
    )
    for number, status, heading, content in rows.fetchall():
        below[heading] = below.get(heading, 0) + 1
        # Each version of the app may break its lines in its own way.
        words = " ".join(content.split())
        # The same words may stand below two headings, and one of these be disabled for that.
        marks: set[Any] = {words, (heading, words)}
        if heading:
            marks.add((heading, below[heading]))
        passages.append((number, status, marks))
    return passages


def safe_title(text: str, fallback: str) -> str:
    return re.sub(r"\s+", " ", text).strip() or fallback
