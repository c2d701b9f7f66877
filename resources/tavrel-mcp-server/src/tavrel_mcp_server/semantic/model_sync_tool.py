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
    NOT_A_MODEL, SYNCED, UNFIT, ModelFile, Synced, digest_of, keep_synced, model_folder, read_folder, read_model, read_synced,
    replace_file,
)

# Leaves room for what is put behind it.
LONGEST_NAME = 200
GONE = "renamed or deleted in the database since the last sync"
CHANGED_AT = "(extract(epoch FROM updated_at) * 1000000)::bigint AS changed_at"
READ = f"SELECT view_name, yaml_hash, yaml_source, definition::text AS definition, {CHANGED_AT} FROM semantic.views ORDER BY 1"
WRITE = f"""
INSERT INTO semantic.views (view_name, yaml_source, yaml_hash, description, synonyms, definition)
VALUES ($1, $2, $3, $4, $5::text[], $6::jsonb) ON CONFLICT (view_name) DO UPDATE SET
  description = excluded.description, synonyms = excluded.synonyms, definition = excluded.definition,
  yaml_source = excluded.yaml_source, yaml_hash = excluded.yaml_hash, updated_at = now()
WHERE views.yaml_source IS NOT DISTINCT FROM $7 OR views.yaml_source = excluded.yaml_source
RETURNING {CHANGED_AT}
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


def _text_of(row: Row) -> str:
    text = row["yaml_source"] or yaml.safe_dump(json.loads(row["definition"]), allow_unicode=True, sort_keys=False)
    return text.replace("\r\n", "\n")


def _is_older(row: Row | None, last: Synced | None) -> bool:
    """Only a database that was restored from a copy goes back in time; the file then holds what was lost there."""
    return bool(row and last and row["changed_at"] and last.changed_at and row["changed_at"] < last.changed_at)


def _push_model(
    context: CallContext, file: ModelFile, stored: dict[str, Row], former: str | None, counts: bool
) -> tuple[str, int | None]:
    """What was done, and when by the database's clock. A file that doesn't count leaves the text as it is there."""
    there = stored.get(file.name)
    row = there or (stored[former] if former else None)
    text = (not counts and row and row["yaml_source"]) or file.text
    values = described({"name": file.name, **read_model(text)})
    # An earlier version may have made something else of the same text.
    if row and not counts and not former and json.loads(values[-1]) == json.loads(row["definition"]):
        return "unchanged", row["changed_at"]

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
            return "renamed" if former else "updated" if row else "created", int(written.get_value(0, 0))


def _name_beside(file: Path, kind: str) -> Path:
    """A free one: an older copy may be the last that holds its text."""
    names = (f"{file.name}.{kind}{f'-{number}' if number > 1 else ''}" for number in count(1))
    return next(file.with_name(name) for name in names if not file.with_name(name).exists())


def _push(context: CallContext, folder: Path) -> list[dict[str, Any]]:
    stored = {row["view_name"]: row for row in read_rows(context, READ)}
    synced = read_synced(folder)
    files, holding = read_folder(folder, synced)
    if not stored:
        # A new database, or one that was emptied: what was synced with another tells nothing of it.
        (folder / SYNCED).unlink(missing_ok=True)
        synced = {}
    was_restored = any(_is_older(stored.get(last.model), last) for last in synced.values())
    last_synced = {last.model: last for last in synced.values()}
    # Models that were in this folder. Others may belong to whoever else works on the database.
    left = set(last_synced) & set(stored) - {file.name for file in files}
    answers: list[dict[str, Any]] = []
    for file in files:
        name = file.name
        if file.error:
            answers.append({"view": name, "action": "error", "error": file.error})
            continue
        if holding[name] is not file:
            answers.append({"view": name, "action": "skipped", "reason": f"{holding[name].path.name} is newer than {file.path.name}"})
            continue
        # The name stood in the text, or was that of the file. One that is taken there makes no rename.
        before = synced.get(file.path.name)
        names = [before and before.model, *(each for each in left if stored[each]["yaml_hash"] == file.digest)]
        former = next((each for each in names if each in left and name not in stored), None)
        row = stored.get(name) or stored.get(former)
        is_own = before and (before.model == (former or name) or before.model not in stored)
        last = before if is_own else last_synced.get(former or name)
        common = (last and last.digest) or (row and row["yaml_hash"])
        is_edited = file.digest != common
        is_older = _is_older(row, last)
        if last and not row and not was_restored and not is_edited:
            # Brought back, it would tell its old metrics beside those of the model that replaced it.
            reason = f"{GONE}. Pull to put {file.path.name} aside, or change it to bring it back"
            answers.append({"view": name, "action": "skipped", "reason": reason})
            continue
        try:
            if last and not row and not was_restored:
                synced.pop(file.path.name, None)
                raise ToolError(f"changed here, but {GONE}. Sync again to bring it back beside the others.")
            if row and is_edited and not is_older and digest_of(_text_of(row)) not in (file.digest, last and common):
                # Both texts stay, so that they can become one; then the file counts.
                beside = _name_beside(file.path, "database")
                replace_file(beside, _text_of(row))
                synced[file.path.name] = Synced(former or name, digest_of(_text_of(row)), row["changed_at"])
                raise ToolError(f"also changed in the database. Take over what you need from {beside.name}, then sync again.")
            action, changed_at = _push_model(context, file, stored, former, is_edited or is_older)
            is_behind = action == "unchanged" and digest_of(_text_of(row)) != file.digest
            note = {"action": "skipped", "reason": "newer in the database; pull it"} if is_behind else {"action": action}
            answers.append({"view": name, **note})
            synced[file.path.name] = Synced(name, file.digest, changed_at)
            left.discard(former)
        except (ToolError, yaml.YAMLError) as error:
            answers.append({"view": name, "action": "error", "error": str(error)})
    there = {file.path.name for file in files}
    keep_synced(folder, {file: last for file, last in synced.items() if file in there})
    return answers


def _put_gone_aside(files: list[ModelFile], synced: dict[str, Synced], stored: dict[str, Row]) -> list[dict[str, Any]]:
    """Files of models that a colleague renamed or deleted. Agents would read them beside those that took their place."""
    answers = []
    for file in files:
        last = synced.get(file.path.name)
        if last and last.digest == file.digest and not {last.model, file.name} & set(stored):
            answers.append({"view": file.name, "action": "removed", "former_text": file.path.replace(_name_beside(file.path, "replaced")).name})
            del synced[file.path.name]
    return answers


def _pull(context: CallContext, folder: Path) -> list[dict[str, Any]]:
    stored = {row["view_name"]: row for row in read_rows(context, READ)}
    synced = read_synced(folder)
    files, holding = read_folder(folder, synced)
    was_restored = any(_is_older(stored.get(last.model), last) for last in synced.values())
    answers = _put_gone_aside(files, synced, stored) if stored and not was_restored else []
    models = {file.path: file.name for file in files if not file.error and file.path.exists()}

    def find_place(name: str) -> Path:
        if name in holding:
            return holding[name].path
        for path, model in models.items():
            # Renamed here, and not in the database.
            if path.name in synced and synced[path.name].model == name and model not in stored:
                return path
        # Some systems take `Sales.yaml` and `sales.yaml` for one file.
        taken = {NOT_A_MODEL, *(path.name.casefold() for path in models)}
        plain = UNFIT.sub("-", name).encode()[:LONGEST_NAME].decode(errors="ignore")
        names = (f"{plain}{f'-{number}' if number > 1 else ''}.yaml" for number in count(1))
        return next(folder / file for file in names if file.casefold() not in taken)

    for name, row in stored.items():
        try:
            text = _text_of(row)
            target = find_place(name)
            held = target.read_text(encoding="utf-8", errors="replace") if target.exists() else ""
            is_same = held == text
            last = synced.get(target.name)
            # Also a damaged file may hold work that never reached the database, or that a restored one has lost.
            is_work = not is_same and held.strip() and not (last and last.digest == digest_of(held) and not _is_older(row, last))
            kept = {"former_text": copyfile(target, _name_beside(target, "replaced")).name} if is_work else {}
            if not is_same:
                folder.mkdir(parents=True, exist_ok=True)
                replace_file(target, text, "\r\n" if target.exists() and b"\r\n" in target.read_bytes() else "\n")
            models[target] = name
            synced[target.name] = Synced(name, digest_of(text), row["changed_at"])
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
