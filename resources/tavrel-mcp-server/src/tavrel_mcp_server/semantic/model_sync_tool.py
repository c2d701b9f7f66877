"""Carries semantic models between the YAML files of a database and its table `semantic.views`."""

import json
from itertools import count
from pathlib import Path
from shutil import copyfile
from typing import Any

import yaml

from ..call_context import CallContext
from ..database.connections import check, connect
from ..database.reading import read_rows, session_settings
from ..tool_registry import TEXT, WRITES, ToolError, tool
from .model_files import (
    SYNCED, UNFIT, ModelFile, Synced, digest_of, keep_synced, model_folder, read_folder, read_model, read_synced, replace_file,
)

WRITE = b"""
INSERT INTO semantic.views (view_name, yaml_source, yaml_hash, description, synonyms, definition)
VALUES ($1, $2, $3, $4, $5::text[], $6::jsonb) ON CONFLICT (view_name) DO UPDATE SET
  description = excluded.description, synonyms = excluded.synonyms, definition = excluded.definition,
  yaml_source = excluded.yaml_source, yaml_hash = excluded.yaml_hash, updated_at = now()
WHERE views.yaml_source IS NOT DISTINCT FROM $7 OR views.yaml_source = excluded.yaml_source
"""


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


def _text_of(row: Row) -> str:
    text = row["yaml_source"] or yaml.safe_dump(json.loads(row["definition"]), allow_unicode=True, sort_keys=False)
    return text.replace("\r\n", "\n")


def _push_model(context: CallContext, file: ModelFile, stored: dict[str, Row], former: str | None, is_edited: bool) -> str:
    there = stored.get(file.name)
    row = there or (stored[former] if former else None)
    # What was edited in the database alone stays.
    text = (not is_edited and row and row["yaml_source"]) or file.text
    values = described({"name": file.name, **read_model(text)})
    # An earlier version may have made something else of the same text.
    if row and not is_edited and not former and json.loads(values[-1]) == json.loads(row["definition"]):
        return "unchanged"
    replaced = there["yaml_source"].encode() if there and there["yaml_source"] is not None else None
    with connect(context.data_source()) as connection:
        with session_settings(connection, context.settings.query_timeout, "BEGIN", "COMMIT"):
            written = check(connection.exec_params(WRITE, [file.name.encode(), text.encode(), file.digest.encode(), *values, replaced]))
            if not written.command_tuples:
                raise ToolError("Somebody else changed it at the same time; sync again.")
            if former:
                check(connection.exec_params(b"DELETE FROM semantic.views WHERE view_name = $1", [former.encode()]))
    return "renamed" if former else "updated" if row else "created"


def _push(context: CallContext, folder: Path) -> list[dict[str, Any]]:
    rows = read_rows(context, "SELECT view_name, yaml_hash, yaml_source, definition::text AS definition FROM semantic.views")
    stored = {row["view_name"]: row for row in rows}
    files, holding = read_folder(folder)
    if not stored:
        # A new database, or one that was emptied: what was synced with another tells nothing of it.
        (folder / SYNCED).unlink(missing_ok=True)
    synced = read_synced(folder)
    last_synced = {last.model: last for last in synced.values()}
    # Models that were in this folder. Others may belong to whoever else works on the database.
    left = set(last_synced) & set(stored) - set(holding)
    answers: list[dict[str, Any]] = []
    for file in files:
        name = file.name
        if file.error:
            answers.append({"view": name, "action": "error", "error": file.error})
            continue
        if holding[name] is not file:
            answers.append({"view": name, "action": "skipped", "reason": f"{holding[name].path.name} is newer than {file.path.name}"})
            continue
        # The name stood in the text, or was that of the file.
        before = synced.get(file.path.name)
        names = [before and before.model, *(each for each in left if name not in stored and stored[each]["yaml_hash"] == file.digest)]
        former = next((each for each in names if each in left), None)
        row = stored.get(name) or stored.get(former)
        last = last_synced.get(former or name)
        common = (last and last.digest) or (row and row["yaml_hash"])
        is_edited = file.digest != common
        if last and not row and not is_edited:
            # Brought back, it would tell its old metrics beside those of the model that replaced it.
            reason = f"renamed or deleted in the database since the last sync. Delete {file.path.name}, or change it to bring it back"
            answers.append({"view": name, "action": "skipped", "reason": reason})
            continue
        try:
            if row and is_edited and digest_of(_text_of(row)) not in (file.digest, last and common):
                # Both texts stay, so that they can become one; then the file counts.
                beside = file.path.with_name(f"{file.path.name}.database")
                replace_file(beside, _text_of(row))
                synced[file.path.name] = Synced(former or name, digest_of(_text_of(row)))
                raise ToolError(f"also changed in the database. Take over what you need from {beside.name}, then sync again.")
            answers.append({"view": name, "action": _push_model(context, file, stored, former, is_edited)})
            synced[file.path.name] = Synced(name, file.digest)
            left.discard(former)
        except (ToolError, yaml.YAMLError) as error:
            answers.append({"view": name, "action": "error", "error": str(error)})
    there = {file.path.name for file in files}
    keep_synced(folder, {file: last for file, last in synced.items() if file in there})
    return answers


def _set_aside(file: Path) -> str:
    names = (f"{file.name}.replaced{f'-{number}' if number > 1 else ''}" for number in count(1))
    copy = next(file.with_name(name) for name in names if not file.with_name(name).exists())
    copyfile(file, copy)
    return copy.name


def _pull(context: CallContext, folder: Path) -> list[dict[str, Any]]:
    rows = read_rows(context, "SELECT view_name, yaml_source, definition::text AS definition FROM semantic.views ORDER BY 1")
    stored = {row["view_name"] for row in rows}
    files, holding = read_folder(folder)
    synced = read_synced(folder)
    models = {file.path: file.name for file in files if not file.error}

    def find_place(name: str) -> Path:
        if name in holding:
            return holding[name].path
        for path, model in models.items():
            # Renamed here, and not in the database.
            if path.name in synced and synced[path.name].model == name and model not in stored:
                return path
        names = (f"{UNFIT.sub('-', name)}{f'-{number}' if number > 1 else ''}.yaml" for number in count(1))
        return next(folder / file for file in names if folder / file not in models)

    answers: list[dict[str, Any]] = []
    for row in rows:
        name = row["view_name"]
        try:
            text = _text_of(row)
            target = find_place(name)
            held = target.read_text(encoding="utf-8", errors="replace") if target.exists() else ""
            is_same = held == text
            # Also a damaged file may hold work that never reached the database.
            last = synced.get(target.name)
            is_work = not is_same and held.strip() and not (last and last.digest == digest_of(held))
            kept = {"former_text": _set_aside(target)} if is_work else {}
            if not is_same:
                folder.mkdir(parents=True, exist_ok=True)
                replace_file(target, text, "\r\n" if target.exists() and b"\r\n" in target.read_bytes() else "\n")
            models[target] = name
            synced[target.name] = Synced(name, digest_of(text))
            answers.append({"view": name, "action": "unchanged" if is_same else "written", **kept})
        except (ToolError, OSError, ValueError) as error:
            answers.append({"view": name, "action": "error", "error": str(error)})
    keep_synced(folder, synced)
    return answers


@tool("在 YAML 语义模型文件与 semantic.views 之间同步", WRITES, direction={**TEXT, "enum": ["push", "pull"]})
def sync_semantic_models(context: CallContext, direction: str = "push") -> dict:
    if direction not in ("push", "pull"):
        raise ToolError("direction must be push or pull")
    folder = model_folder(context.data_source(), context.database_argument)
    return {"folder": str(folder), "synced": _push(context, folder) if direction == "push" else _pull(context, folder)}
