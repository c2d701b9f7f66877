"""What the semantic models of a database say of a table: often the unit, the codes, or how to sum them up."""

from typing import Any

from ..call_context import CallContext
from .reading import read_rows


def _is_readable(name: str) -> str:
    """Not every database has models, and not everybody may read them."""
    return f"""EXISTS (SELECT FROM pg_class m JOIN pg_namespace s ON s.oid = m.relnamespace
  WHERE s.nspname = 'semantic' AND m.relname = '{name}'
  AND has_schema_privilege(s.oid, 'USAGE') AND has_table_privilege(m.oid, 'SELECT'))"""


def synonyms_of(text: str) -> str:
    """In SQL, as people write a list: by these names, the user asks for what the models call otherwise."""
    return f"""nullif(translate({text}, '[]"', ''), '')"""


ARE_THERE = _is_readable("list_all_columns")
HAS_RULES = f"({ARE_THERE} AND {_is_readable('views')})"
# A model that names no schema means the table that a query finds by the bare name, and no archive beside it.
USUAL_SCHEMA = "(SELECT nspname::text FROM pg_class c JOIN pg_namespace n ON n.oid = relnamespace WHERE relname = $1 AND pg_table_is_visible(c.oid))"
COLUMNS = rf"""
SELECT regexp_replace(column_name, '^"([^"]+)"$', '\1') AS name,
  string_agg(DISTINCT concat_ws(': ', concat_ws(', ', column_display_name, {synonyms_of("synonyms::text")}), description), '; ') AS meaning,
  string_agg(DISTINCT nullif(agg_default, 'sum'), ', ') AS agg_default, min(sample_values::text) AS sample_values,
  bool_or(coalesce(nullif(table_schema, ''), {USUAL_SCHEMA}) IS NULL) AS may_mean_another
FROM semantic.list_all_columns WHERE table_name = $1 AND coalesce(nullif(table_schema, ''), {USUAL_SCHEMA}, $2) = $2 GROUP BY 1
"""
MAY_MEAN_ANOTHER = "Its model names no schema: it may mean another table of this name, which is gone or renamed."
RULES = f"""
SELECT kind, r->>'name' AS name, {synonyms_of("r->>'synonyms'")} AS synonyms, r->>'expr' AS expr, r->>'description' AS description, r->>'ai_hints' AS ai_hints,
  -- The table that a query finds by the bare name may be gone, and left such as its archive.
  CASE WHEN coalesce(nullif(t->'base_table'->>'schema', ''), {USUAL_SCHEMA}) IS NULL THEN '{MAY_MEAN_ANOTHER}' END AS note FROM semantic.views,
  jsonb_array_elements(CASE jsonb_typeof(definition->'tables') WHEN 'array' THEN definition->'tables' END) t,
  LATERAL (VALUES ('metrics', t->'metrics'), ('filters', t->'filters')) AS rules (kind, list),
  jsonb_array_elements(CASE jsonb_typeof(list) WHEN 'array' THEN list END) r
WHERE t->'base_table'->>'table' = $1 AND coalesce(nullif(t->'base_table'->>'schema', ''), {USUAL_SCHEMA}, $2) = $2 ORDER BY 1 DESC, 2, 3
"""

# How many transactions ago the models of the table `$1::oid` were written, the oldest of them.
MODELS_AGE = """(SELECT max(age(xmin)) FROM semantic.views WHERE definition @> jsonb_build_object('tables', jsonb_build_array(
  jsonb_build_object('base_table', jsonb_build_object('table', (SELECT relname::text FROM pg_class WHERE oid = $1::oid))))))"""
# A table that was made anew as a whole, as by an upgrade of the server or every night, tells nothing, nor does a column
# with rights of its own, which looks altered since these were granted.
IS_NEWER = f"""(a.attacl IS NULL AND age(a.xmin) < {MODELS_AGE} AND {MODELS_AGE} <
  (SELECT max(age(xmin)) FROM pg_attribute WHERE attrelid = $1::oid AND attnum > 0))"""
# Models of other tables may calculate from it, too, such as a margin from what the products cost.
IS_NEWER_THAN_ITS_USE = """(a.attacl IS NULL AND EXISTS (SELECT FROM semantic.views WHERE age(xmin) > age(a.xmin)
  AND age(xmin) < (SELECT max(age(xmin)) FROM pg_attribute WHERE attrelid = $1::oid AND attnum > 0)
  AND strpos(definition::text, (SELECT relname FROM pg_class WHERE oid = $1::oid) || '.' || a.attname) > 0))"""
NEWER = "Added, renamed or altered after its meaning was written, which may hold no longer: check some values."


def describe_columns(context: CallContext, table: str, schema: str) -> dict[str, dict[str, Any]]:
    """By the columns' names, and what is calculated of them by its expression."""
    return {row.pop("name"): row for row in read_rows(context, COLUMNS, (table, schema))}


def describe_rules(context: CallContext, table: str, schema: str) -> dict[str, list[dict[str, Any]]]:
    """The metrics and filters that stand with the table; of a large domain, its overview can't show them all."""
    rules: dict[str, list[dict[str, Any]]] = {}
    for row in read_rows(context, RULES, (table, schema)):
        rules.setdefault(row.pop("kind"), []).append({key: value for key, value in row.items() if value})
    return rules
