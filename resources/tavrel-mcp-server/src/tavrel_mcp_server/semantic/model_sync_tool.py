"""Carries semantic models between the YAML files of a database and its table `semantic.views`."""

import hashlib
import json
import re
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
    return Path.home() / ".orvan" / "ontology" / _plain_name(source.host) / _plain_name(database or "default")


def _text_array(values: Any) -> bytes | None:
    if not isinstance(values, list):
        return None
    quoted = ('"' + str(value).replace("\\", "\\\\").replace('"', '\\"') + '"' for value in values)
    return f"{{{','.join(quoted)}}}".encode()


class _Loader(yaml.SafeLoader):
    """Dates stay the text that they are in the file."""


_Loader.yaml_implicit_resolvers = {
    first: [(tag, pattern) for tag, pattern in resolvers if tag != "tag:yaml.org,2002:timestamp"]
    for first, resolvers in yaml.SafeLoader.yaml_implicit_resolvers.items()
}


def _push(context: CallContext, folder: Path) -> list[dict[str, Any]]:
    known = {row["view_name"]: row["yaml_hash"] for row in read_rows(context, "SELECT view_name, yaml_hash FROM semantic.views")}
    synced = []
    files = [path for path in sorted(folder.iterdir()) if path.suffix in ENDINGS and path.name != NOT_A_MODEL] if folder.is_dir() else []
    for path in files:
        name = path.stem
        try:
            text = path.read_text(encoding="utf-8")
            model = yaml.load(text, _Loader)
            if not isinstance(model, dict):
                raise ToolError("The file holds no semantic model.")
            name = str(model.get("name") or name)
            digest = hashlib.md5(text.encode()).hexdigest()
            if known.get(name) == digest:
                synced.append({"view": name, "action": "unchanged"})
                continue
            with connect(context.data_source()) as connection:
                with session_settings(connection, context.config.read().query_timeout, "BEGIN", "COMMIT"):
                    check(
                        connection.exec_params(
                            b"INSERT INTO semantic.views (view_name, description, synonyms, definition, yaml_source, yaml_hash)"
                            b" VALUES ($1, $2, $3::text[], $4::jsonb, $5, $6) ON CONFLICT (view_name) DO UPDATE SET"
                            b" description = excluded.description, synonyms = excluded.synonyms, definition = excluded.definition,"
                            b" yaml_source = excluded.yaml_source, yaml_hash = excluded.yaml_hash, updated_at = now()",
                            [
                                name.encode(),
                                str(model["description"]).encode() if model.get("description") else None,
                                _text_array(model.get("synonyms")),
                                json.dumps({"name": name, **model}, ensure_ascii=False, default=str).encode(),
                                text.encode(),
                                digest.encode(),
                            ],
                        )
                    )
            synced.append({"view": name, "action": "updated" if name in known else "created"})
        except (ToolError, OSError, ValueError, yaml.YAMLError) as error:
            synced.append({"view": name, "action": "error", "error": str(error)})
    return synced


def _pull(context: CallContext, folder: Path) -> list[dict[str, Any]]:
    synced = []
    for row in read_rows(context, "SELECT view_name, yaml_source, definition::text AS definition FROM semantic.views ORDER BY 1"):
        try:
            text = row["yaml_source"] or yaml.safe_dump(json.loads(row["definition"]), allow_unicode=True, sort_keys=False)
            target = folder / f"{_plain_name(row['view_name'])}.yaml"
            if target.exists() and target.read_text(encoding="utf-8") == text:
                synced.append({"view": row["view_name"], "action": "unchanged"})
                continue
            folder.mkdir(parents=True, exist_ok=True)
            part = target.with_suffix(".part")
            part.write_text(text, encoding="utf-8")
            part.replace(target)
            synced.append({"view": row["view_name"], "action": "written"})
        except (ToolError, OSError, ValueError) as error:
            synced.append({"view": row["view_name"], "action": "error", "error": str(error)})
    return synced


@tool("在 YAML 语义模型文件与 semantic.views 之间同步", WRITES, direction={**TEXT, "enum": ["push", "pull"]})
def sync_semantic_models(context: CallContext, direction: str = "push") -> dict:
    if direction not in ("push", "pull"):
        raise ToolError("direction must be push or pull")
    folder = model_folder(context.data_source(), context.database_argument)
    return {"synced": _push(context, folder) if direction == "push" else _pull(context, folder)}
