"""The rows of `semantic.views`, in which a database keeps its semantic models."""

import json
from typing import Any

import yaml

from ..call_context import CallContext
from ..database.connections import check, connect
from ..database.reading import read_rows, session_settings
from ..tool_registry import ToolError
from .model_files import ModelFile, Synced, read_model

CHANGED_AT = "(extract(epoch FROM updated_at) * 1000000)::bigint AS changed_at"
TABLE_FILE = "(SELECT relfilenode::bigint FROM pg_class WHERE oid = 'semantic.views'::regclass) AS table_file"
# What the text of a row was before, each time by its digest. A restored database doesn't know what it has lost.
PAST = """jsonb_build_object('_past', coalesce(views.definition->'_past', '[]')
  || to_jsonb(md5(replace(coalesce(views.yaml_source, ''), chr(13) || chr(10), chr(10)))))"""
READ = f"""
SELECT view_name, yaml_hash, yaml_source, (definition - '_past')::text AS definition, (definition->'_past')::text AS past,
  {CHANGED_AT}, {TABLE_FILE} FROM semantic.views ORDER BY 1
"""
WRITE = f"""
INSERT INTO semantic.views (view_name, yaml_source, yaml_hash, description, synonyms, definition)
VALUES ($1, $2, $3, $4, $5::text[], $6::jsonb) ON CONFLICT (view_name) DO UPDATE SET
  description = excluded.description, synonyms = excluded.synonyms, definition = excluded.definition || {PAST},
  yaml_source = excluded.yaml_source, yaml_hash = excluded.yaml_hash, updated_at = now()
WHERE views.yaml_source IS NOT DISTINCT FROM $7 OR views.yaml_source = excluded.yaml_source
RETURNING {CHANGED_AT}, {TABLE_FILE}
""".encode()
DELETE = b"DELETE FROM semantic.views WHERE view_name = $1 AND yaml_source IS NOT DISTINCT FROM $2"


def _text_array(values: Any) -> bytes | None:
    if not isinstance(values, list):
        return None
    quoted = ('"' + str(value).replace("\\", "\\\\").replace('"', '\\"') + '"' for value in values)
    return f"{{{','.join(quoted)}}}".encode()


def described(model: dict[str, Any]) -> list[bytes | None]:
    """What a row tells of its model beside the text: description, synonyms and definition."""
    return [
        str(model["description"]).encode() if model.get("description") else None,
        _text_array(model.get("synonyms")),
        json.dumps(model, ensure_ascii=False, default=str).encode(),
    ]


Row = dict[str, Any]


def text_of(row: Row) -> str:
    text = row["yaml_source"] or yaml.safe_dump(json.loads(row["definition"]), allow_unicode=True, sort_keys=False)
    # Some editors begin a file with a mark, and earlier versions stored it.
    return text.removeprefix("\ufeff").replace("\r\n", "\n")


def is_older(row: Row | None, last: Synced | None) -> bool:
    """Only a database that was restored from a copy goes back in time; the file then holds what was lost there."""
    return bool(row and last and row["changed_at"] and last.changed_at and row["changed_at"] < last.changed_at)


def followed(row: Row, digest: str) -> bool:
    """Whether the row's text took the place of that one. Earlier versions noted nothing."""
    return row["past"] is None or digest in row["past"]


def read_stored(context: CallContext) -> dict[str, Row]:
    """By the models' names."""
    return {row["view_name"]: row for row in read_rows(context, READ)}


def write_model(
    context: CallContext, file: ModelFile, stored: dict[str, Row], former: str | None, counts: bool
) -> tuple[str, Synced]:
    """What was done, and what the file is synced with then. A file that doesn't count leaves the text as it is there."""
    there = stored.get(file.name)
    row = there or (stored[former] if former else None)
    text = (not counts and row and row["yaml_source"]) or file.text
    values = described({"name": file.name, **read_model(text)})
    # An earlier version may have made something else of the same text.
    if row and not counts and not former and json.loads(values[-1]) == json.loads(row["definition"]):
        return "unchanged", Synced(file.name, file.digest, row["changed_at"], row["table_file"])

    def text_there(replaced: Row | None) -> bytes | None:
        return replaced["yaml_source"].encode() if replaced and replaced["yaml_source"] is not None else None

    with connect(context.data_source()) as connection:
        with session_settings(connection, context.settings.query_timeout, "BEGIN", "COMMIT"):
            given = [file.name.encode(), text.encode(), file.digest.encode(), *values, text_there(there)]
            written = check(connection.exec_params(WRITE, given))
            changed = written.ntuples
            if changed and former:
                changed = check(connection.exec_params(DELETE, [former.encode(), text_there(stored[former])])).command_tuples
            if not changed:
                raise ToolError("Somebody else changed it at the same time; sync again.")
            now = Synced(file.name, file.digest, *(int(written.get_value(0, place)) for place in (0, 1)))
            return "renamed" if former else "updated" if row else "created", now
