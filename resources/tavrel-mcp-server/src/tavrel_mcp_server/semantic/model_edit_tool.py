"""Stores the edited text of a semantic model; the files on disk stay as they are."""

from pathlib import Path

import yaml

from ..call_context import CallContext
from ..database.connections import check, connect
from ..database.reading import session_settings
from ..tool_registry import TEXT, WRITES, ToolError, tool
from .model_files import model_folder, read_model, read_synced
from .model_rows import PAST, described

TEXT_THERE = "replace(yaml_source, chr(13) || chr(10), chr(10))"
# Saved again after a lost answer, it holds the edited text already; a copy of the model must not get it then.
IS_MEANT = f"view_name = $6 AND {TEXT_THERE} IN ($1, $2)"
UPDATE = f"""
UPDATE semantic.views SET yaml_source = $1, description = $3, synonyms = $4::text[],
  definition = jsonb_build_object('name', view_name) || $5::jsonb || {PAST}, updated_at = now()
WHERE {IS_MEANT} OR {TEXT_THERE} = $2 AND NOT EXISTS (SELECT FROM semantic.views WHERE {IS_MEANT})
""".encode()


@tool(
    "保存编辑后的语义模型 YAML 到 semantic.views，返回匹配的行数", WRITES,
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
    texts = [each.replace("\r\n", "\n").encode() for each in (text, loaded_text)]
    last = read_synced(model_folder(context.data_source(), context.database_argument)).get(file_name)
    name = last.model if last else Path(file_name).stem
    with connect(context.data_source()) as connection:
        with session_settings(connection, context.settings.query_timeout, "BEGIN", "COMMIT"):
            # The hash stays that of the file: with it the next push would take the edit for an older state.
            changed = check(connection.exec_params(UPDATE, [*texts, *described(model), name.encode()]))
            return {"success": True, "matched": changed.command_tuples}
