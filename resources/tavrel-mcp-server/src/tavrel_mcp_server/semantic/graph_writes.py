"""Writes single nodes of the ontology with what belongs to them; writing one again updates it."""

import json
from typing import Any, Iterable

from .graph import GraphQuery


def _properties(name: str, values: dict[str, Any]) -> str:
    """Sets the given values only, so that a second write does not empty what it does not know."""
    given = [key for key, value in values.items() if value is not None]
    return f" SET {', '.join(f'{name}.{key} = ${key}' for key in given)}" if given else ""


def put_node(run: GraphQuery, label: str, key: dict[str, Any], defaults: dict[str, Any] | None = None, **values: Any) -> None:
    """The defaults hold for what is neither given nor known."""
    wanted = ", ".join(f"{name}: $key_{name}" for name in key)
    given = {name: value for name, value in values.items() if value is not None}
    missing = {name: value for name, value in (defaults or {}).items() if name not in given}
    filled = "".join(f" SET n.{name} = coalesce(n.{name}, ${name})" for name in missing)
    run(
        f"MERGE (n:{label} {{{wanted}}}){_properties('n', given)}{filled}",
        **{f"key_{name}": value for name, value in key.items()},
        **given,
        **missing,
    )


def link(run: GraphQuery, label: str, start: tuple[str, dict[str, Any]], end: tuple[str, dict[str, Any]], **values: Any) -> bool:
    """Gives false when one of the ends does not exist."""
    (start_label, start_key), (end_label, end_key) = start, end
    matches = [f"a.{name} = $a_{name}" for name in start_key] + [f"b.{name} = $b_{name}" for name in end_key]
    found = run(
        f"MATCH (a:{start_label}), (b:{end_label}) WHERE {' AND '.join(matches)}"
        f" MERGE (a)-[e:{label}]->(b){_properties('e', values)} RETURN id(e)",
        "id",
        **{f"a_{name}": value for name, value in start_key.items()},
        **{f"b_{name}": value for name, value in end_key.items()},
        **{name: value for name, value in values.items() if value is not None},
    )
    return bool(found)


# A node has the bare name, or the one with the schema where the bare one stands for a table of another schema. A table
# keeps the bare one when others of its name come. `$1` are the graph's `schemas`.
TABLES_THERE = """tables AS (
  SELECT oid, schema, name, place,
    CASE WHEN claim = 1 AND NOT $1::jsonb ? (schema || '.' || name) THEN name ELSE schema || '.' || name END AS node FROM (
    SELECT c.oid, nspname::text AS schema, relname::text AS name,
      row_number() OVER (PARTITION BY relname ORDER BY pg_table_is_visible(c.oid) DESC, nspname) AS place,
      row_number() OVER (PARTITION BY relname ORDER BY coalesce($1::jsonb ->> relname::text = nspname, false) DESC, pg_table_is_visible(c.oid) DESC, nspname) AS claim
    FROM pg_class c JOIN pg_namespace n ON n.oid = relnamespace
    WHERE relkind IN ('r', 'p', 'v', 'm', 'f') AND nspname !~ '^(pg_|(information_schema|ag_catalog|semantic|ontology_graph)$)') found)"""
# A bare name means what it means in SQL, from where most names come, though another table's node may have it. Where it
# means nothing there, it is the node's. Whoever names columns means a table that has them.
FIND_TABLE = f"""
WITH {TABLES_THERE} SELECT oid::text, schema, node FROM tables
WHERE name = $2 AND $3 IN ('', schema) OR schema || '.' || name = $2 ORDER BY (SELECT count(*) FROM pg_attribute
  WHERE attrelid = tables.oid AND attnum > 0 AND attname::text IN (SELECT json_array_elements_text($4::json))) DESC,
  pg_table_is_visible(oid) DESC, node = $2 DESC, place LIMIT 1
"""


def find_table(run: GraphQuery, name: str, schema: str = "", columns: Iterable[str] = ()) -> dict[str, Any]:
    if found := run.rows(FIND_TABLE, run.schemas, name, schema, json.dumps([*columns])):
        return found[0]
    schema = schema or name.rpartition(".")[0]
    bare = name.removeprefix(f"{schema}.")
    # What is told of a table that is gone must not change the node of one that has its name elsewhere.
    is_taken = schema and run.rows(FIND_TABLE, run.schemas, bare, "", "[]")
    return {"oid": "0", "schema": schema or None, "node": f"{schema}.{bare}" if is_taken else bare}


def table(run: GraphQuery, name: str) -> tuple[str, dict[str, Any]]:
    return "Table", {"name": find_table(run, name)["node"]}


def column(run: GraphQuery, table_name: str, name: str) -> tuple[str, dict[str, Any]]:
    return "Column", {"table_name": find_table(run, table_name, columns=[name])["node"], "name": name}


def put_columns(run: GraphQuery, owner: str, columns: list[dict[str, Any]]) -> None:
    """The columns of one table all at once: each query reads every column of the ontology."""
    of_table = "MATCH (c:Column) WHERE c.table_name = $owner"
    known = {row["name"] for row in run(f"{of_table} RETURN c.name", "name", owner=owner)}
    names = {column["name"] for column in columns}
    # A table that isn't there has none, and may come back.
    if columns and (gone := sorted(known - names)):
        run("UNWIND $names AS name MATCH (c:Column) WHERE c.table_name = $owner AND c.name = name DETACH DELETE c", owner=owner, names=gone)
        run(
            "UNWIND $names AS name MATCH (a:Table)-[e:JOINS]->(b:Table) WHERE a.name = $owner AND name IN split(e.left_column, ', ')"
            " OR b.name = $owner AND name IN split(e.right_column, ', ') DELETE e",
            owner=owner, names=gone,
        )
    missing = [column["name"] for column in columns if column["name"] not in known]
    if missing:
        run("UNWIND $names AS name CREATE (:Column {table_name: $owner, name: name})", owner=owner, names=missing)
    values = {key: {column["name"]: column[key] for column in columns if column[key] is not None} for key in ("data_type", "role")}
    run(
        f"{of_table} SET c.data_type = coalesce($data_type[c.name], c.data_type), c.role = coalesce($role[c.name], c.role)",
        owner=owner, **values,
    )
    run(
        "MATCH (t:Table), (c:Column) WHERE t.name = $owner AND c.table_name = $owner AND NOT exists((t)-[:HAS_COLUMN]->(c))"
        " CREATE (t)-[:HAS_COLUMN]->(c)",
        owner=owner,
    )


def domain(name: str) -> tuple[str, dict[str, Any]]:
    return "Domain", {"name": name}


def put_in_domain(run: GraphQuery, node: tuple[str, dict[str, Any]], domain_name: str, edge: str = "IN_DOMAIN") -> None:
    put_node(run, *domain(domain_name))
    # A node stands in one domain: an earlier one no longer holds.
    label, key = node
    matches = " AND ".join(f"n.{name} = ${name}" for name in key)
    run(f"MATCH (n:{label})-[e:{edge}]->(d:Domain) WHERE {matches} AND d.name <> $other DELETE e", **key, other=domain_name)
    link(run, edge, node, domain(domain_name))
