"""Ranks the passages that answer a question."""

import json
from typing import Any

from .knowledge_store import VISIBLE
from .terms import is_single_sign, joined_terms, terms

# Of the passage, its document's tags, and the title with the headings.
WEIGHTS = (10.0, 2.0, 12.0)
SMALLEST_COVERAGE = 0.15


def _query(wanted: set[str], joined: list[str]) -> str:
    """What stands there joined counts once more."""
    single = (f'"{term}"' + ("*" if is_single_sign(term) else "") for term in sorted(wanted))
    return " OR ".join([*single, *(f'"{words}"' for words in joined)])


def _coverage(wanted: set[str], found: set[str]) -> float:
    signs = {term[0] for term in found}
    return sum(term in found or (is_single_sign(term) and term in signs) for term in wanted) / len(wanted)


def search(
    store, query: str, limit: int, base_id: str | None, sight: tuple[bool, str | None]
) -> dict[str, Any]:
    wanted = set(terms(query))
    answer: dict[str, Any] = {"query": query, "mode": "bm25", "hits": []}
    if not wanted:
        return answer
    rows = store.execute(
        "SELECT c.id AS chunk_id, b.id AS base_id, b.name AS base_name, b.kind AS base_kind, d.id AS document_id, d.title,"
        " d.source, d.verified_at, c.heading_path, d.tags, -bm25(passage_terms, ?, ?, ?) AS score, c.content,"
        " passage_terms.content || ' ' || passage_terms.tags || ' ' || passage_terms.title AS found_terms"
        " FROM passage_terms JOIN chunks c ON c.number = passage_terms.rowid JOIN documents d ON d.id = c.document_id"
        " JOIN bases b ON b.id = d.base_id WHERE passage_terms MATCH ? AND c.status = 'active' AND (? IS NULL OR b.id = ?)"
        f" AND {VISIBLE} ORDER BY bm25(passage_terms, ?, ?, ?), c.number",
        (*WEIGHTS, _query(wanted, joined_terms(query)), base_id, base_id, *sight, *WEIGHTS),
    )
    for row in rows:
        coverage = _coverage(wanted, set(row["found_terms"].split()))
        if coverage < SMALLEST_COVERAGE:
            continue
        if len(answer["hits"]) == limit:
            answer["note"] = f"Only the {limit} best passages are here, there are more: name more words, or a larger limit."
            break
        hit = {key: row[key] for key in row.keys() if key not in ("content", "found_terms")}
        answer["hits"].append(
            hit
            | {
                "tags": json.loads(row["tags"]),
                "score": round(row["score"], 4),
                "coverage": round(coverage, 3),
                # Whole: what a definition leaves out often stands at its end.
                "snippet": row["content"],
            }
        )
    return answer
