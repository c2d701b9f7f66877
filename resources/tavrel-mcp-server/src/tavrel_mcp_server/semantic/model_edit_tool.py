"""Stores the edited text of a semantic model, in the database and in the file that it was read from."""

from pathlib import Path

import yaml

from ..call_context import CallContext
from ..database.connections import check, connect
from ..database.reading import session_settings
from ..tool_registry import TEXT, WRITES, ToolError, tool
from .model_files import Synced, digest_of, keep_synced, model_folder, read_model, read_synced, replace_file
from .model_rows import CHANGED_AT, PAST, TABLE_FILE, described

TEXT_THERE = "replace(yaml_source, chr(13) || chr(10), chr(10))"
# Saved again after a lost answer, it holds the edited text already; a copy of the model must not get it then.
IS_MEANT = f"view_name = $6 AND {TEXT_THERE} IN ($1, $2)"
UPDATE = f"""
UPDATE semantic.views SET yaml_source = $1, description = $3, synonyms = $4::text[],
  definition = jsonb_build_object('name', view_name) || $5::jsonb || {PAST}, updated_at = now()
WHERE {IS_MEANT} OR {TEXT_THERE} = $2 AND NOT EXISTS (SELECT FROM semantic.views WHERE {IS_MEANT})
RETURNING view_name, {CHANGED_AT}, {TABLE_FILE}
""".encode()


@tool(
    "保存编辑后的语义模型 YAML 到 semantic.views 及其文件，返回匹配的行数", WRITES,
    loaded_text={**TEXT, "description": "编辑前的 YAML 全文，用于查找要更新的行"},
    text={**TEXT, "description": "编辑后的 YAML 全文"},
    file_name={**TEXT, "description": "模型的文件名；多个模型全文相同时只更新它的那一个"},
)
def save_semantic_model(context: CallContext, loaded_text: str, text: str, file_name: str = "") -> dict:
    try:
        model = read_model(text)
    except yaml.YAMLError as error:
        raise ToolError(f"The text is no YAML: {error}") from None
    # Files may have other line ends than the rows that were made from them.
    text, loaded_text = (each.replace("\r\n", "\n") for each in (text, loaded_text))
    folder = model_folder(context.data_source(), context.database_argument)
    last = read_synced(folder).get(file_name)
    name = last.model if last else Path(file_name).stem
    with connect(context.data_source()) as connection:
        with session_settings(connection, context.settings.query_timeout, "BEGIN", "COMMIT"):
            # The hash stays: with it, files on other machines would pass for newer than the edit.
            given = [text.encode(), loaded_text.encode(), *described(model), name.encode()]
            changed = check(connection.exec_params(UPDATE, given))
    now = None
    if changed.ntuples:
        saved_as, *state = (changed.get_value(0, place) for place in range(3))
        now = Synced(saved_as.decode(), digest_of(text), *map(int, state))
    # Without a row, as of a file that could not be synced until now, the next sync brings the edit there.
    in_file = _follow(folder / Path(file_name).name, loaded_text, text, now)
    return {"success": True, "matched": changed.ntuples, "in_file": in_file}


def _follow(file: Path, loaded_text: str, text: str, now: Synced | None) -> bool:
    """Or the page would show the former text the next time. A file that was changed meanwhile stays."""
    if not file.is_file() or file.read_text(encoding="utf-8-sig", errors="replace") != loaded_text:
        return False
    replace_file(file, text, "\r\n" if b"\r\n" in file.read_bytes() else "\n")
    if now:
        keep_synced(file.parent, {**read_synced(file.parent), file.name: now})
    return True
