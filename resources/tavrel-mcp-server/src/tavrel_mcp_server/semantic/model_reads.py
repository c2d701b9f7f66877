"""What the semantic models say now. The graph knows it from its last build."""

import json
from typing import Any

from ..database.described_columns import synonyms_of
from .graph import GraphQuery
from .graph_writes import TABLES_THERE

Rows = list[dict[str, Any]]

def _elements(holder: str, name: str) -> str:
    """A list that a model leaves empty is no list in its JSON."""
    return f"jsonb_array_elements(CASE jsonb_typeof({holder}->'{name}') WHEN 'array' THEN {holder}->'{name}' END)"


# A table that names no domain belongs to that of its model.
DOMAIN = "coalesce(nullif(t->>'business_domain', ''), definition->>'name', view_name)"
VIEWS_OF_DOMAIN = f"SELECT view_name FROM semantic.views, {_elements('definition', 'tables')} t WHERE {DOMAIN} = $1"

TABLE = """nullif(concat_ws('.', t->'base_table'->>'schema', t->'base_table'->>'table'), '')"""

IS_GONE = """(t->'base_table'->>'table' IS NOT NULL AND NOT EXISTS (SELECT FROM pg_class c JOIN pg_namespace n ON n.oid = relnamespace
  WHERE relname = t->'base_table'->>'table' AND nspname = coalesce(nullif(t->'base_table'->>'schema', ''), nspname)))"""

# From the models themselves: the schema's views don't tell apart tables of one name in two schemas.
METRICS = f"""
SELECT m->>'name' AS name, {synonyms_of("m->>'synonyms'")} AS synonyms, "table", m->>'description' AS description,
  m->>'expr' AS sql_expression, m->>'ai_hints' AS ai_hints, is_gone FROM (
  SELECT {TABLE} AS "table", m, {IS_GONE} AS is_gone
  FROM semantic.views, {_elements("definition", "tables")} t, {_elements("t", "metrics")} m WHERE {DOMAIN} = $1
  UNION ALL SELECT NULL, m, false FROM semantic.views, {_elements("definition", "metrics")} m
  WHERE definition->>'name' = $1 OR view_name IN ({VIEWS_OF_DOMAIN})) found
ORDER BY 1, 2
"""
METRICS_ELSEWHERE = f"""
SELECT DISTINCT lower(m->>'name') AS name, m->>'expr' AS sql_expression, {DOMAIN} AS domain
FROM semantic.views, {_elements("definition", "tables")} t, {_elements("t", "metrics")} m WHERE {DOMAIN} <> $1 ORDER BY 3
"""
FILTERS = f"""
SELECT coalesce({TABLE}, t->>'name') AS "table", f->>'name' AS name, f->>'expr' AS expr, f->>'description' AS description
FROM semantic.views, {_elements("definition", "tables")} t, {_elements("t", "filters")} f WHERE view_name IN ({VIEWS_OF_DOMAIN})
"""
VERIFIED_QUERIES = f"SELECT question, sql FROM semantic.list_verified_queries WHERE view_name IN ({VIEWS_OF_DOMAIN})"

# Under the names that they have in the graph.
TABLES = f"""
WITH {TABLES_THERE}, described AS (
  SELECT view_name AS model, {DOMAIN} AS domain, t->>'ap_layer' AS ap_layer, t->>'name' AS title, t->>'description' AS description,
    {synonyms_of("t->>'synonyms'")} AS synonyms, t->'base_table'->>'table' AS name, nullif(t->'base_table'->>'schema', '') AS schema
  FROM semantic.views, {_elements("definition", "tables")} t)
SELECT model, domain, ap_layer, title, description, synonyms, name AS bare_name, node AS name, tables.schema FROM described JOIN tables USING (name)
WHERE described.schema = tables.schema OR described.schema IS NULL AND place = 1 ORDER BY node, model
"""
METRIC_DOMAINS = f"SELECT DISTINCT definition->>'name' AS name FROM semantic.views, {_elements('definition', 'metrics')} m"
JOINS = f"""
SELECT view_name AS model, r->>'name' AS name, r->>'left_table' AS left_table, r->>'right_table' AS right_table,
  coalesce(r->>'join_type', 'LEFT') AS join_type, r->>'relationship_type' AS relationship_type, columns
FROM semantic.views, {_elements("definition", "relationships")} r, LATERAL (
  SELECT json_agg(json_build_array(c->>'left_column', c->>'right_column')) AS columns FROM {_elements("r", "relationship_columns")} c) pairs
WHERE columns IS NOT NULL
"""
# By both names that a relationship may give a table.
GONE = f"""
SELECT view_name AS model, named.name, bool_and({IS_GONE}) AS is_gone FROM semantic.views, {_elements("definition", "tables")} t,
  LATERAL (VALUES (t->'base_table'->>'table'), (t->>'name')) AS named (name) GROUP BY 1, 2
"""

COLUMNS = """
SELECT nspname AS schema, relname AS table, json_agg(attname)::text AS columns
FROM pg_attribute JOIN pg_class c ON c.oid = attrelid JOIN pg_namespace n ON n.oid = relnamespace
WHERE relname IN (SELECT json_array_elements_text($1::json)) AND attnum > 0 GROUP BY 1, 2
"""


def has_models(run: GraphQuery) -> bool:
    is_prepared = run.rows("SELECT to_regclass('semantic.list_filters') IS NOT NULL AS there")[0]["there"]
    return is_prepared and run.rows("SELECT EXISTS (SELECT FROM semantic.views) AS any")[0]["any"]


def modelled_tables(run: GraphQuery) -> Rows:
    return run.rows(TABLES, run.schemas)


def modelled_joins(run: GraphQuery, tables: Rows) -> Rows:
    """Relationships mostly name tables without their schema: it is that of the model's table of this name, or of another model's."""
    by_name: dict[str, Rows] = {}
    by_title: dict[str, Rows] = {}
    for table in tables:
        for name in (table["bare_name"], f"{table['schema']}.{table['bare_name']}"):
            by_name.setdefault(name, []).append(table)
        by_title.setdefault(table["title"], []).append(table)

    namesakes = [named for named in (*by_name.values(), *by_title.values()) if len({table["name"] for table in named}) > 1]
    # All at once: over a slow line, a question for each join takes long.
    rows = run.rows(COLUMNS, json.dumps([table["bare_name"] for named in namesakes for table in named])) if namesakes else []
    columns_of = {(row["schema"], row["table"]): {*json.loads(row["columns"])} for row in rows}

    def nodes(name: str, model: str, columns: list[str]) -> Rows:
        named = by_name.get(name) or by_title.get(name, [])
        likely = {table["name"]: table for table in ([table for table in named if table["model"] == model] or named)}
        if len(likely) < 2:
            return list(likely.values())
        # The layers of a warehouse have tables of one name; mostly, only one of them has the columns.
        fit = [each for each in likely.values() if {*columns} <= columns_of.get((each["schema"], each["bare_name"]), set())]
        return fit or list(likely.values())

    gone: dict[str, dict[str, bool]] = {}
    for table in run.rows(GONE):
        gone.setdefault(table["name"], {})[table["model"]] = table["is_gone"]

    def is_gone(name: str, model: str) -> bool:
        """Another schema may have one of its name. Which is meant, the model itself says, else the others."""
        models = gone.get(name, {})
        return models.get(model, bool(models) and all(models.values()))

    joins = [join for join in run.rows(JOINS) if not any(is_gone(join[side], join["model"]) for side in ("left_table", "right_table"))]
    for join in joins:
        if unknown := {join["left_table"], join["right_table"]} - {*gone, *by_name}:
            join["note"] = f"No semantic model describes {', '.join(map(str, unknown))}. Renamed? Another table may have the name by now."
        model, join["columns"] = join.pop("model"), json.loads(join["columns"])
        for place, side in enumerate(("left_table", "right_table")):
            # A relationship may leave out a table; it must not break the others.
            join[side] = join[side] or ""
            found = nodes(join[side], model, [pair[place] for pair in join["columns"]])
            if len(found) > 1:
                names = ", ".join(f"{each['schema']}.{each['bare_name']}" for each in found)
                join["note"] = f"Several tables are called {join[side]}: {names}. Find out which is meant."
            elif found:
                join[side] = found[0]["name"]
    return joins
