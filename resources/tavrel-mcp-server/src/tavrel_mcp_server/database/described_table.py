"""What a table or view is: its columns and keys, how far its rows can be trusted, and what the semantic models say of it."""

import re
from typing import Any

from ..call_context import CallContext
from ..tool_registry import ToolError
from .busy_tables import BUSY
from .described_columns import ARE_THERE, HAS_RULES, IS_NEWER, IS_NEWER_THAN_ITS_USE, MAY_MEAN_ANOTHER, NEWER, describe_columns, describe_rules
from .named_tables import spellings
from .own_schemas import OWN_SCHEMAS
from .reading import read_rows

# In letters. Of a longer one, the model would get to see less of the columns.
LONGEST_QUERY = 10_000
# Its filters stand at the end.
CUT_QUERY = "\n-- Only the beginning. SELECT pg_get_viewdef('{}'::regclass) gives the rest, with the filters."
LAST_REFRESH = "A materialized view has the rows of its last REFRESH, which may be old; the tables that its query reads have those of now."
HIDDEN_ROWS = "Row-level security may hide rows from this user. Say so with each count and sum: it is of the visible rows only."
LOCKED = "Another session has locked it: defaults and the definitions of its indexes can't be read now."

# The one that is meant comes first.
TABLES = f"""
WITH {BUSY} SELECT c.oid::int8 AS id, n.nspname AS schema, c.relname AS table, obj_description(c.oid, 'pg_class') AS comment,
  c.relkind = 'm' AS is_materialized, to_json(c) ->> 'relrowsecurity' = CASE c.relkind WHEN 'v' THEN 'false' ELSE 'true' END AS needs_look_behind,
  c.oid IN (SELECT id FROM busy) AS is_busy, {ARE_THERE} AS is_described, {HAS_RULES} AS has_rules,
  -- Reading it waits for the tables that the view reads.
  CASE WHEN c.relkind IN ('v', 'm') AND NOT EXISTS (SELECT FROM busy) THEN pg_get_viewdef(c.oid, true) END AS query
FROM pg_class c JOIN pg_namespace n ON n.oid = c.relnamespace
WHERE c.relkind IN ('r', 'p', 'v', 'm', 'f') AND (n.nspname || '.' || c.relname IN ($1, $2) OR c.relname IN ($1, $2))
ORDER BY n.nspname || '.' || c.relname = $1 DESC, pg_table_is_visible(c.oid) DESC, n.nspname IN {OWN_SCHEMAS}, 2
"""

# What stands behind a table's rows. A view reads its tables as its owner does, who may see all rows; some do so as the
# one who asks. Older servers, whose tables have no such policies, can't run this.
BEHIND = """
WITH RECURSIVE read AS (SELECT $1::oid AS id, true AS as_user
  UNION SELECT d.refobjid, concat(v.reloptions) ~* 'security_invoker=(t|on|y|1)' FROM read JOIN pg_class v ON v.oid = id AND v.relkind = 'v'
    JOIN pg_rewrite r ON r.ev_class = id JOIN pg_depend d ON d.objid = r.oid AND d.classid = 'pg_rewrite'::regclass AND d.refclassid = 'pg_class'::regclass)
SELECT bool_or(as_user AND row_security_active(id)) AS is_filtered, bool_or(relkind = 'm') AS is_materialized
FROM read JOIN pg_class ON oid = id
"""

COLUMNS = """
SELECT a.attname AS name, format_type(a.atttypid, a.atttypmod) AS type, NOT a.attnotnull AS nullable,
  -- An INSERT may not name these; older servers have none.
  concat(to_json(a) ->> 'attidentity', to_json(a) ->> 'attgenerated') IN ('a', 's', 'v') AS always_generated,
  {default} AS default, {is_newer} AS is_newer, {is_used} AS is_newer_than_its_use, col_description(a.attrelid, a.attnum) AS comment,
  coalesce((SELECT bool_or(a.attnum = ANY (i.indkey)) FROM pg_index i WHERE i.indrelid = a.attrelid AND i.indisprimary), false) AS primary_key,
  NOT (has_column_privilege(a.attrelid, a.attnum, 'SELECT')
    AND has_schema_privilege((SELECT relnamespace FROM pg_class WHERE oid = a.attrelid), 'USAGE')) AS not_readable
FROM pg_attribute a LEFT JOIN pg_attrdef d ON d.adrelid = a.attrelid AND d.adnum = a.attnum
WHERE a.attrelid = $1::oid AND a.attnum > 0 AND NOT a.attisdropped ORDER BY a.attnum
"""

# One whose making was broken off or goes on keeps nothing unique, and helps no query.
INDEXES = """
SELECT {index} || CASE WHEN indisvalid THEN '' ELSE ' INVALID' END AS definition FROM pg_index WHERE indrelid = $1::oid ORDER BY 1
"""

FOREIGN_KEYS = """
SELECT conrelid = $1::oid AS own, conrelid::regclass::text AS table, pg_get_constraintdef(oid) AS definition
FROM pg_constraint WHERE contype = 'f' AND conislocal AND $1::oid IN (conrelid, confrelid) ORDER BY 2, 3
"""


def _without_gaps(values: dict[str, Any]) -> dict[str, Any]:
    """Of a wide table, the model would not get to see all columns if each also said what it doesn't have."""
    return {key: value for key, value in values.items() if value not in (None, False)}


def _read_columns(context: CallContext, table: dict[str, Any], rules: dict[str, list[dict[str, Any]]]) -> dict[str, Any]:
    """With what the models say of them, and of what they calculate from them."""
    calculating = " ".join(str(rule.get("expr")) for kind in rules.values() for rule in kind)
    default = "NULL" if table["is_busy"] else "pg_get_expr(d.adbin, d.adrelid)"
    is_newer, is_used = (IS_NEWER, IS_NEWER_THAN_ITS_USE) if table["has_rules"] else ("false", "false")
    columns = read_rows(context, COLUMNS.format(default=default, is_newer=is_newer, is_used=is_used), (table["id"],))
    described = describe_columns(context, table["table"], table["schema"]) if table["is_described"] else {}
    is_doubtful = any([what.pop("may_mean_another") for what in described.values()])
    for column in columns:
        is_meant = column["name"] in described or re.search(rf"(?<!\w){re.escape(column['name'])}(?!\w)", calculating)
        is_newer, is_newer_than_its_use = column.pop("is_newer"), column.pop("is_newer_than_its_use")
        if is_newer and is_meant or is_newer_than_its_use:
            column["note"] = NEWER
        if column["not_readable"]:
            # Whoever wrote the models may read more.
            described.get(column["name"], {}).pop("sample_values", None)
    names = {column["name"] for column in columns}
    # A single name is that of a column which the table no longer has.
    calculated = [{"expr": expr} | what for expr, what in described.items() if expr and expr not in names and not expr.isidentifier()]
    return {
        # Once: of a wide table, there is no room for it beside each column.
        **({"note_on_meanings": MAY_MEAN_ANOTHER} if is_doubtful else {}),
        "columns": [_without_gaps(column | described.get(column["name"], {})) for column in columns],
        **({"calculated": [_without_gaps(each) for each in calculated]} if calculated else {}),
    }


def _read_keys(context: CallContext, table: dict[str, Any]) -> dict[str, list[str]]:
    index = "indexrelid::regclass::text" if table["is_busy"] else "pg_get_indexdef(indexrelid)"
    indexes = read_rows(context, INDEXES.format(index=index), (table["id"],))
    foreign_keys = read_rows(context, FOREIGN_KEYS, (table["id"],))
    return {
        "foreign_keys": [key["definition"] for key in foreign_keys if key["own"]],
        "referenced_by": [f"{key['table']}: {key['definition']}" for key in foreign_keys if not key["own"]],
        "indexes": [index["definition"] for index in indexes],
    }


def _shorten_query(table: dict[str, Any]) -> str:
    query = table["query"]
    return query if len(query) <= LONGEST_QUERY else query[:LONGEST_QUERY] + CUT_QUERY.format(table["id"])


def describe(context: CallContext, table_name: str) -> dict[str, Any]:
    found = read_rows(context, TABLES, spellings(table_name))
    if not found:
        raise ToolError(f"Table {table_name} does not exist; list_tables shows what there is.")
    table, *others = found
    behind = read_rows(context, BEHIND, (table["id"],))[0] if table["needs_look_behind"] else {}
    rules = describe_rules(context, table["table"], table["schema"]) if table["has_rules"] else {}
    return {
        "schema": table["schema"],
        "table": table["table"],
        # Whoever gave no schema may have meant one of these.
        **({"same_name": [f"{each['schema']}.{each['table']}" for each in others]} if others else {}),
        **({"note": LOCKED} if table["is_busy"] else {}),
        **({"hidden_rows": HIDDEN_ROWS} if behind.get("is_filtered") else {}),
        "comment": table["comment"],
        **({"as_of": LAST_REFRESH} if table["is_materialized"] or behind.get("is_materialized") else {}),
        # What a view leaves out or mixes up, its columns don't tell.
        **({"query": _shorten_query(table)} if table["query"] else {}),
        **_read_columns(context, table, rules),
        **rules,
        **_read_keys(context, table),
    }
