"""Tools that keep what was found out about the data in tables and columns."""

import json
from typing import Any

from ..call_context import CallContext
from ..database.connections import check, connect
from ..database.reading import read_rows, session_settings
from ..tool_registry import RECORDS, WRITES, ToolError, tool

# The schema's views find profiles by bare names, and would show that of one table with all others of its name.
SHARED = """
SELECT relname AS name FROM pg_class JOIN pg_namespace n ON n.oid = relnamespace WHERE relname IN (SELECT json_array_elements_text($1::json))
  AND relkind IN ('r', 'p', 'v', 'm', 'f') AND NOT relispartition AND nspname !~ '^(pg_|(information_schema|ag_catalog|semantic|ontology_graph)$)'
GROUP BY 1 HAVING count(*) > 1 ORDER BY 1
"""


def _keep(context: CallContext, statement: str, keys: tuple[str, ...], items: list[dict[str, Any]]) -> dict:
    for place, item in enumerate(items):
        missing = [key for key in (*keys, "profile") if not item.get(key)]
        if missing:
            raise ToolError(f"Item {place}: {', '.join(missing)} is missing. Nothing was written.")
    if shared := read_rows(context, SHARED, (json.dumps([str(item["table_name"]) for item in items]),)):
        names = ", ".join(each["name"] for each in shared)
        raise ToolError(f"Several schemas have a table {names}: write it as schema.table. Nothing was written.")
    with connect(context.data_source()) as connection:
        with session_settings(connection, context.settings.query_timeout, "BEGIN", "COMMIT"):
            for item in items:
                values = [str(item[key]).encode() for key in keys] + [json.dumps(item["profile"], ensure_ascii=False).encode()]
                check(connection.exec_params(statement.encode(), values))
    return {"success": True, "written": len(items)}


@tool("批量写入表画像", WRITES, items={**RECORDS, "description": "每项 {table_name, profile}"})
def batch_write_table_profiles(context: CallContext, items: list[dict[str, Any]]) -> dict:
    statement = (
        "INSERT INTO semantic.table_profiles (table_name, profile) VALUES ($1, $2::jsonb)"
        " ON CONFLICT (table_name) DO UPDATE SET profile = excluded.profile, profiled_at = now()"
    )
    return _keep(context, statement, ("table_name",), items)


@tool("批量写入列画像", WRITES, items={**RECORDS, "description": "每项 {table_name, column_name, profile}"})
def batch_write_column_profiles(context: CallContext, items: list[dict[str, Any]]) -> dict:
    statement = (
        "INSERT INTO semantic.column_profiles (table_name, column_name, profile) VALUES ($1, $2, $3::jsonb)"
        " ON CONFLICT (table_name, column_name) DO UPDATE SET profile = excluded.profile, profiled_at = now()"
    )
    return _keep(context, statement, ("table_name", "column_name"), items)
