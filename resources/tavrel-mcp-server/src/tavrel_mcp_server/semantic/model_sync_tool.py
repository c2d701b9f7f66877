"""Carries semantic models between the YAML files of a database and its table `semantic.views`."""

import hashlib
import json
import re
from dataclasses import dataclass, field
from pathlib import Path
from typing import Any

import yaml

from ..call_context import CallContext
from ..config_file import DataSource
from ..database.connections import check, connect
from ..database.reading import read_rows, session_settings
from ..tool_registry import TEXT, WRITES, ToolError, tool

ENDINGS = (".yaml", ".yml")
NOT_A_MODEL = "spec.yaml"


def _plain_name(name: str) -> str:
    if not name or name in (".", "..") or re.search(r'[/\\:*?"<>|\x00-\x1f]', name):
        raise ToolError(f"{name!r} can't be the name of a file.")
    return name


def model_folder(source: DataSource, database: str | None) -> Path:
    return Path.home() / ".orvan" / "ontology" / _plain_name(source.model_folder) / _plain_name(database or "default")


def _text_array(values: Any) -> bytes | None:
    if not isinstance(values, list):
        return None
    quoted = ('"' + str(value).replace("\\", "\\\\").replace('"', '\\"') + '"' for value in values)
    return f"{{{','.join(quoted)}}}".encode()


class _Loader(yaml.SafeLoader):
    """Nothing in a file can stand for another part of it: a few lines of such references would become gigabytes as
    soon as the model is written out."""

    def compose_node(self, parent: Any, index: Any) -> Any:
        if self.check_event(yaml.AliasEvent):
            raise ToolError("A semantic model can't refer to parts of itself (&name, *name). Write them out.")
        return super().compose_node(parent, index)


# What is more than its text. Codes, times and dates are not: 010 would become 8, and NO, a country, false.
_Loader.yaml_implicit_resolvers = {}
for _kind, _pattern, _first in (
    ("bool", r"(?:[Tt]rue|TRUE|[Ff]alse|FALSE|[Yy]es|[Nn]o|[Oo]n|[Oo]ff)$", "tTfFyYnNoO"),
    ("null", r"(?:~|[Nn]ull|NULL|)$", ["~", "n", "N", ""]),
    ("int", r"-?(?:0|[1-9][0-9]*)$", "-0123456789"),
    ("float", r"-?(?:0|[1-9][0-9]{0,8})\.[0-9]{0,5}[1-9]$", "-0123456789"),
):
    _Loader.add_implicit_resolver(f"tag:yaml.org,2002:{_kind}", re.compile(_pattern), list(_first))


def read_model(text: str) -> dict[str, Any]:
    try:
        model = yaml.load(text, _Loader)
    except RecursionError:
        raise ToolError("The semantic model is nested too deeply.") from None
    if not isinstance(model, dict):
        raise ToolError("The text holds no semantic model.")
    return model


@dataclass(frozen=True)
class ModelFile:
    path: Path
    text: str = ""
    model: dict[str, Any] = field(default_factory=dict)
    error: str | None = None

    @property
    def name(self) -> str:
        return str(self.model.get("name") or self.path.stem)


def _read_file(path: Path) -> ModelFile:
    try:
        text = path.read_text(encoding="utf-8")
        return ModelFile(path, text, read_model(text))
    except (ToolError, OSError, ValueError, yaml.YAMLError) as error:
        return ModelFile(path, error=str(error))


def _read_folder(folder: Path) -> tuple[list[ModelFile], dict[str, ModelFile]]:
    """All files, and by each model's name the one that holds it: of several the one that was changed last."""
    paths = sorted(folder.iterdir()) if folder.is_dir() else []
    files = [_read_file(path) for path in paths if path.suffix in ENDINGS and path.name != NOT_A_MODEL]
    readable = [file for file in files if not file.error]
    return files, {file.name: file for file in sorted(readable, key=lambda file: file.path.stat().st_mtime_ns)}


def described(model: dict[str, Any]) -> list[bytes | None]:
    """What a row tells of its model beside the text: description, synonyms and definition."""
    return [
        str(model["description"]).encode() if model.get("description") else None,
        _text_array(model.get("synonyms")),
        json.dumps(model, ensure_ascii=False, default=str).encode(),
    ]


def _push(context: CallContext, folder: Path) -> list[dict[str, Any]]:
    known = {row["view_name"]: row["yaml_hash"] for row in read_rows(context, "SELECT view_name, yaml_hash FROM semantic.views")}
    synced = []
    files, holding = _read_folder(folder)
    for file in files:
        name = file.name
        if file.error:
            synced.append({"view": name, "action": "error", "error": file.error})
            continue
        if holding[name] is not file:
            synced.append({"view": name, "action": "skipped", "reason": f"{holding[name].path.name} is newer than {file.path.name}"})
            continue
        digest = hashlib.md5(file.text.encode()).hexdigest()
        if known.get(name) == digest:
            synced.append({"view": name, "action": "unchanged"})
            continue
        try:
            with connect(context.data_source()) as connection:
                with session_settings(connection, context.config.read().query_timeout, "BEGIN", "COMMIT"):
                    check(
                        connection.exec_params(
                            b"INSERT INTO semantic.views (view_name, yaml_source, yaml_hash, description, synonyms, definition)"
                            b" VALUES ($1, $2, $3, $4, $5::text[], $6::jsonb) ON CONFLICT (view_name) DO UPDATE SET"
                            b" description = excluded.description, synonyms = excluded.synonyms, definition = excluded.definition,"
                            b" yaml_source = excluded.yaml_source, yaml_hash = excluded.yaml_hash, updated_at = now()",
                            [name.encode(), file.text.encode(), digest.encode(), *described({"name": name, **file.model})],
                        )
                    )
            synced.append({"view": name, "action": "updated" if name in known else "created"})
        except ToolError as error:
            synced.append({"view": name, "action": "error", "error": str(error)})
    return synced


def _pull(context: CallContext, folder: Path) -> list[dict[str, Any]]:
    synced = []
    _, holding = _read_folder(folder)
    for row in read_rows(context, "SELECT view_name, yaml_source, definition::text AS definition FROM semantic.views ORDER BY 1"):
        name = row["view_name"]
        try:
            text = row["yaml_source"] or yaml.safe_dump(json.loads(row["definition"]), allow_unicode=True, sort_keys=False)
            text = text.replace("\r\n", "\n")
            held = holding.get(name)
            if held and held.text == text:
                synced.append({"view": name, "action": "unchanged"})
                continue
            target = held.path if held else folder / f"{_plain_name(name)}.yaml"
            folder.mkdir(parents=True, exist_ok=True)
            line_end = "\r\n" if held and b"\r\n" in target.read_bytes() else "\n"
            part = target.with_suffix(".part")
            part.write_text(text, encoding="utf-8", newline=line_end)
            part.replace(target)
            synced.append({"view": name, "action": "written"})
        except (ToolError, OSError, ValueError) as error:
            synced.append({"view": name, "action": "error", "error": str(error)})
    return synced


@tool("在 YAML 语义模型文件与 semantic.views 之间同步", WRITES, direction={**TEXT, "enum": ["push", "pull"]})
def sync_semantic_models(context: CallContext, direction: str = "push") -> dict:
    if direction not in ("push", "pull"):
        raise ToolError("direction must be push or pull")
    folder = model_folder(context.data_source(), context.database_argument)
    return {"folder": str(folder), "synced": _push(context, folder) if direction == "push" else _pull(context, folder)}
