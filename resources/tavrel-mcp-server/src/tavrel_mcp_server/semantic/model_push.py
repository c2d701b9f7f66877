"""Carries semantic models from the YAML files of a database into its table `semantic.views`."""

from pathlib import Path
from typing import Any

import yaml

from ..call_context import CallContext
from ..database.connections import is_stopped
from ..tool_registry import ToolError
from .model_files import SYNCED, ModelFile, Synced, digest_of, keep_synced, name_beside, read_folder, read_synced, replace_file
from .model_rows import is_older, read_stored, text_of, write_model

GONE = "renamed or deleted in the database since the last sync"


def push_models(context: CallContext, folder: Path) -> list[dict[str, Any]]:
    stored = read_stored(context)
    synced = read_synced(folder)
    files, holding = read_folder(folder, synced)
    if not stored:
        # A new database, or one that was emptied: what was synced with another tells nothing of it.
        (folder / SYNCED).unlink(missing_ok=True)
        synced = {}
    was_restored = any(is_older(stored.get(last.model), last) for last in synced.values())
    there = {file.path.name for file in files}
    moved = {last.model: last for file, last in synced.items() if file not in there}
    # Models that were in this folder. Others may belong to whoever else works on the database.
    left = {last.model for last in synced.values()} & set(stored) - {file.name for file in files}
    # The next sync takes these for settled, so they are kept only once the answer can tell the user of them.
    told: dict[str, Synced | None] = {}

    def push(file: ModelFile) -> dict[str, str]:
        name, file_name = file.name, file.path.name
        if file.error:
            raise ToolError(file.error)
        if holding[name] is not file:
            return {"action": "skipped", "reason": f"{holding[name].path.name} is newer than {file_name}"}
        # The name stood in the text, or was that of the file. One that is taken there makes no rename.
        before = synced.get(file_name)
        names = [before and before.model, *(each for each in left if stored[each]["yaml_hash"] == file.digest)]
        former = next((each for each in names if each in left and name not in stored), None)
        row = stored.get(name) or stored.get(former)
        is_own = before and (before.model == (former or name) or before.model not in stored)
        # One that takes the name of another file's model is no newer text of that.
        last = before if is_own else None if before else moved.get(former or name)
        common = (last and last.digest) or (row and row["yaml_hash"])
        is_edited = file.digest != common
        if last and not row and not was_restored:
            if not is_edited:
                # Brought back, it would tell its old metrics beside those of the model that replaced it.
                return {"action": "skipped", "reason": f"{GONE}. Pull to put {file_name} aside, or change it to bring it back"}
            told[file_name] = None
            raise ToolError(f"changed here, but {GONE}. Sync again to bring it back beside the others.")
        # Restored from a copy, or another one at the same address: nobody but the user knows which text counts.
        was_reset = is_older(row, last)
        if row and (is_edited or was_reset) and digest_of(text_of(row)) not in (file.digest, last and common):
            # Both texts stay, so that they can become one; then the file counts.
            beside = name_beside(file.path, "database")
            replace_file(beside, text_of(row))
            told[file_name] = Synced(former or name, digest_of(text_of(row)), row["changed_at"], row["table_file"])
            raise ToolError(f"{'older' if was_reset else 'also changed'} in the database. Take over what you need from {beside.name}, then sync again.")
        action, now = write_model(context, file, stored, former, is_edited)
        is_behind = row and not (former or is_edited) and digest_of(text_of(row)) != file.digest
        # A file that is behind never held what is there now; it would pass for newer in a restored database.
        synced[file_name] = last if is_behind and last else now
        # At once: after a kill, what was just synced would pass for an edit.
        keep_synced(folder, synced)
        left.discard(former)
        if is_behind:
            return {"action": "skipped", "reason": "newer in the database; pull it"}
        return {"action": action}

    answers: list[dict[str, Any]] = []
    for file in files:
        try:
            answers.append({"view": file.name, **push(file)})
        except (ToolError, yaml.YAMLError) as error:
            answers.append({"view": file.name, "action": "error", "error": str(error)})
    if not is_stopped():
        synced = {file_name: last for file_name, last in (synced | told).items() if last}
    keep_synced(folder, synced)
    return answers
