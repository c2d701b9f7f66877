"""Carries semantic models from the table `semantic.views` of a database into its YAML files."""

from itertools import count
from pathlib import Path
from shutil import copyfile
from typing import Any

from ..call_context import CallContext
from ..tool_registry import ToolError
from .model_files import (
    NOT_A_MODEL, UNFIT, ModelFile, Synced, digest_of, keep_synced, name_beside, read_folder, read_synced, replace_file,
)
from .model_rows import Row, followed, is_older, read_stored, text_of

# Leaves room for what is put behind it.
LONGEST_NAME = 200


def _put_gone_aside(files: list[ModelFile], synced: dict[str, Synced], stored: dict[str, Row]) -> list[dict[str, Any]]:
    """Files of models that a colleague renamed or deleted. Agents would read them beside those that took their place."""
    answers = []
    for file in files:
        last = synced.get(file.path.name)
        if last and last.digest == file.digest and not {last.model, file.name} & set(stored):
            answers.append({"view": file.name, "action": "removed", "former_text": file.path.replace(name_beside(file.path, "replaced")).name})
            del synced[file.path.name]
    return answers


def pull_models(context: CallContext, folder: Path) -> list[dict[str, Any]]:
    stored = read_stored(context)
    synced = read_synced(folder)
    files, holding = read_folder(folder, synced)
    was_restored = any(is_older(stored.get(last.model), last) for last in synced.values())
    answers = _put_gone_aside(files, synced, stored) if stored and not was_restored else []
    # A damaged file is still that of the model which it held.
    models = {file.path: file.name for file in files if file.path.exists() and (not file.error or file.path.name in synced)}

    def find_place(name: str) -> Path:
        if name in holding:
            return next((path for path, model in models.items() if model == name and path.name in synced), holding[name].path)
        for path, model in models.items():
            # Damaged, or renamed here and not in the database.
            if path.name in synced and synced[path.name].model == name and (model == name or model not in stored):
                return path
        # Some systems take `Sales.yaml` and `sales.yaml` for one file.
        taken = {NOT_A_MODEL, *(path.name.casefold() for path in models)}
        plain = UNFIT.sub("-", name).encode()[:LONGEST_NAME].decode(errors="ignore")
        names = (f"{plain}{f'-{number}' if number > 1 else ''}.yaml" for number in count(1))
        return next(folder / file for file in names if file.casefold() not in taken)

    for name, row in stored.items():
        try:
            text = text_of(row)
            target = find_place(name)
            held = target.read_text(encoding="utf-8-sig", errors="replace") if target.exists() else ""
            is_same = held == text
            last = synced.get(target.name)
            # Also a damaged file may hold work that never reached the database, or that a restored one has lost.
            is_elsewhere = (
                last and last.digest == digest_of(held) and followed(row, last.digest)
                and last.table_file in (None, row["table_file"]) and not is_older(row, last)
            )
            is_work = not is_same and held.strip() and not is_elsewhere
            kept = {"former_text": copyfile(target, name_beside(target, "replaced")).name} if is_work else {}
            if not is_same:
                folder.mkdir(parents=True, exist_ok=True)
                replace_file(target, text, "\r\n" if target.exists() and b"\r\n" in target.read_bytes() else "\n")
            models[target] = name
            synced[target.name] = Synced(name, digest_of(text), row["changed_at"], row["table_file"])
            if not is_same:
                keep_synced(folder, synced)
            answers.append({"view": name, "action": "unchanged" if is_same else "written", **kept})
            # Such as the copy that a file service leaves of a conflict: agents would read its metrics beside these.
            for other in [path for path, model in models.items() if model == name and path != target]:
                del models[other]
                synced.pop(other.name, None)
                former = other.replace(name_beside(other, "replaced")).name
                answers.append({"view": name, "action": "removed", "former_text": former})
        except (ToolError, OSError, ValueError) as error:
            answers.append({"view": name, "action": "error", "error": str(error)})
    keep_synced(folder, synced)
    return answers
