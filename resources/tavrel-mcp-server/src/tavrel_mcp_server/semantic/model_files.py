"""The YAML files of a database's semantic models."""

import hashlib
import json
import re
from dataclasses import dataclass, field
from itertools import count
from pathlib import Path
from typing import Any

import yaml

from ..config_file import DataSource
from ..tool_registry import ToolError

ENDINGS = (".yaml", ".yml")
NOT_A_MODEL = "spec.yaml"
SYNCED = ".synced.json"


UNFIT = re.compile(r'[/\\:*?"<>|\x00-\x1f]')


def plain_name(name: str) -> str:
    if not name or name in (".", "..") or UNFIT.search(name):
        raise ToolError(f"{name!r} can't be the name of a file.")
    return name


def model_folder(source: DataSource, database: str | None) -> Path:
    """Where the app's pages look, too. Who named no database once got a folder `default`, which stays in use."""
    server = Path.home() / ".orvan" / "ontology" / plain_name(source.model_folder)
    folder = server / plain_name(database or source.database or "default")
    unnamed = server / "default"
    return unnamed if not database and unnamed.is_dir() and not folder.is_dir() else folder


class _Loader(yaml.SafeLoader):
    """Nothing in a file can stand for another part of it: a few lines of such references would become gigabytes as
    soon as the model is written out."""

    def compose_node(self, parent: Any, index: Any) -> Any:
        if self.check_event(yaml.AliasEvent):
            raise ToolError("A semantic model can't refer to parts of itself (&name, *name). Write them out.")
        return super().compose_node(parent, index)

    def construct_mapping(self, node: yaml.MappingNode, deep: bool = False) -> dict[Any, Any]:
        """Only an `is_…` can be `yes` or `no`; elsewhere these are names: many a column is called `no`."""
        names: set[str] = set()
        for key, value in node.value:
            name = str(key.value)
            if name in names:
                # Where a dash is missing, the next table would take over the metrics of the one above.
                line = key.start_mark.line + 1
                raise ToolError(f"Line {line}: {name} stands there a second time. Is a dash missing in front of a new entry?")
            names.add(name)
            between = key.end_mark.buffer[key.end_mark.pointer : value.start_mark.pointer]
            if node.flow_style and not value.value and ":" not in between:
                # {expr: coalesce(a, 0)} gives the expression `coalesce(a` and something named `0)`.
                line = key.start_mark.line + 1
                raise ToolError(f"Line {line}: a text within {{ }} ends at its comma, before {name!r}. Put the text into quotes.")
            if name.startswith("is_") and str(value.value).lower() in ("yes", "no", "on", "off"):
                value.tag = "tag:yaml.org,2002:bool"
        return super().construct_mapping(node, deep)


# What is more than its text. Codes, times and dates are not: 010 would become 8, and NO, a country, false.
_Loader.yaml_implicit_resolvers = {}
for _kind, _pattern, _first in (
    ("bool", r"(?:[Tt]rue|TRUE|[Ff]alse|FALSE)$", "tTfF"),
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


def digest_of(text: str) -> str:
    return hashlib.md5(text.encode()).hexdigest()


@dataclass(frozen=True)
class Synced:
    """What a file held when it last was as in the database: by that, a renamed model is known, and who changed one since."""

    model: str
    digest: str | None = None
    # By the database's clock.
    changed_at: int | None = None
    # The file of the database's table: a restored one has another, and may have gone on from an older text.
    table_file: int | None = None


@dataclass(frozen=True)
class ModelFile:
    path: Path
    name: str
    text: str = ""
    model: dict[str, Any] = field(default_factory=dict)
    error: str | None = None

    @property
    def digest(self) -> str:
        return digest_of(self.text)


def _read_file(path: Path, last: Synced | None) -> ModelFile:
    # A pulled file may have another name than its model.
    name = last.model if last else path.stem
    try:
        # Pages show a text without the mark with which some editors begin it.
        text = path.read_text(encoding="utf-8-sig")
        model = read_model(text)
        return ModelFile(path, str(model.get("name") or name), text, model)
    except (ToolError, OSError, ValueError, yaml.YAMLError) as error:
        return ModelFile(path, name, error=str(error))


def read_folder(folder: Path, synced: dict[str, Synced]) -> tuple[list[ModelFile], dict[str, ModelFile]]:
    """All files, and by each model's name the one that holds it: of several the one that was changed last."""
    paths = sorted(folder.iterdir()) if folder.is_dir() else []
    files = [_read_file(path, synced.get(path.name)) for path in paths if path.suffix in ENDINGS and path.name != NOT_A_MODEL]
    readable = [file for file in files if not file.error]
    return files, {file.name: file for file in sorted(readable, key=lambda file: file.path.stat().st_mtime_ns)}


def replace_file(target: Path, text: str, line_end: str = "\n") -> None:
    part = target.with_suffix(".part")
    part.write_text(text, encoding="utf-8", newline=line_end)
    part.replace(target)


def name_beside(file: Path, kind: str) -> Path:
    """A free one: an older copy may be the last that holds its text."""
    names = (f"{file.name}.{kind}{f'-{number}' if number > 1 else ''}" for number in count(1))
    return next(file.with_name(name) for name in names if not file.with_name(name).exists())


def read_synced(folder: Path) -> dict[str, Synced]:
    try:
        synced = json.loads((folder / SYNCED).read_text(encoding="utf-8"))
        # Earlier versions kept the name alone.
        return {file: Synced(*([kept] if isinstance(kept, str) else kept)) for file, kept in synced.items()}
    except (OSError, ValueError, TypeError, AttributeError):
        return {}


def keep_synced(folder: Path, synced: dict[str, Synced]) -> None:
    """Of the files that are still there."""
    if synced or (folder / SYNCED).exists():
        there = {file: each for file, each in synced.items() if (folder / file).exists()}
        kept = {file: [each.model, each.digest, each.changed_at, each.table_file] for file, each in there.items()}
        replace_file(folder / SYNCED, json.dumps(kept, ensure_ascii=False))
