"""What the semantic models of a database say of a table's columns: often the unit, the codes, or how to sum them up."""

from typing import Any

from ..call_context import CallContext
from .reading import read_rows

# Not every database has models, and not everybody may read them.
ARE_THERE = """EXISTS (SELECT FROM pg_class m JOIN pg_namespace s ON s.oid = m.relnamespace
  WHERE s.nspname = 'semantic' AND m.relname = 'list_all_columns'
  AND has_schema_privilege(s.oid, 'USAGE') AND has_table_privilege(m.oid, 'SELECT'))"""
COLUMNS = r"""
SELECT regexp_replace(column_name, '^"([^"]+)"$', '\1') AS name, string_agg(DISTINCT concat_ws(': ', column_display_name, description), '; ') AS meaning,
  string_agg(DISTINCT nullif(agg_default, 'sum'), ', ') AS agg_default, min(sample_values::text) AS sample_values
FROM semantic.list_all_columns WHERE table_name = $1 AND coalesce(nullif(table_schema, ''), $2) = $2 GROUP BY 1
"""


def describe_columns(context: CallContext, table: str, schema: str) -> dict[str, dict[str, Any]]:
    """By the columns' names, and what is calculated of them by its expression."""
    return {row.pop("name"): row for row in read_rows(context, COLUMNS, (table, schema))}
