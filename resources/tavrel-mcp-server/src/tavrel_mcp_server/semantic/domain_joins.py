"""How the tables of a domain join."""

import json
from typing import Any

from ..tool_registry import ToolError
from .domain_tables import Table, still_there
from .graph import GraphQuery
from .graph_writes import TABLES_THERE
from .model_reads import has_models, modelled_joins, modelled_tables

Join = dict[str, Any]
ENDS = ("left_table", "right_table")

# As SQL writes them: many a table is called `order` or `user`, many a column `customerId`.
SPELLINGS = f"""
WITH {TABLES_THERE}, names AS (SELECT json_array_elements_text($2::json) AS name)
SELECT names.name, quote_ident(names.name) AS "column", t.name AS bare_name, quote_ident(schema) || '.' || quote_ident(t.name) AS whole,
  CASE place WHEN 1 THEN '' ELSE quote_ident(schema) || '.' END || quote_ident(t.name) AS "table"
FROM names LEFT JOIN tables t ON node = names.name
"""


def column_pairs(left: str, right: str) -> list[tuple[str, str]]:
    """The graph keeps the columns of one join together, with commas between them."""
    sides = [[name.strip() for name in names.split(",")] for names in (left or "", right or "")]
    if len(sides[0]) != len(sides[1]):
        raise ToolError(f"{left!r} and {right!r} are not as many columns.")
    return list(zip(*sides))


def _told(join: Join, spellings: dict[str, Any]) -> Join:
    """All columns stand in one condition: joined by some of them only, rows would count many times."""
    ends = [spellings[join[end]] for end in ENDS]
    # Beside a table of its name in another schema, the bare name is ambiguous.
    spelling = "whole" if ends[0]["bare_name"] == ends[1]["bare_name"] else "table"
    left, right = (end[spelling] or end["name"] for end in ends)
    if left == right:
        # Each side needs a name of its own. Which table it is, the condition no longer says.
        join = join | dict.fromkeys(ENDS, left)
        left, right = ENDS
    pairs = [[spellings[name]["column"] for name in pair] for pair in join["columns"] if all(pair)]
    on = " AND ".join(f"{left}.{one} = {right}.{other}" for one, other in pairs)
    return {key: value for key, value in {**join, "on": on}.items() if value and key != "columns"}


def _built_pairs(left: str, right: str) -> list[tuple[str, str]]:
    try:
        return column_pairs(left, right)
    except ToolError:
        # Earlier versions took any text, such as an expression with a comma.
        return [(left, right)]


def domain_joins(run: GraphQuery, domain: str, tables: list[Table]) -> list[Join]:
    """Those of the semantic models, and what else the graph knows from its last build."""
    is_modelled = has_models(run)
    joins = modelled_joins(run, modelled_tables(run)) if is_modelled else []
    known = {(join["left_table"], join["right_table"], *pair) for join in joins for pair in join["columns"]}
    doubt = {"note": "In no semantic model; may be out of date."} if is_modelled else {}
    built = run(
        "MATCH (a:Table)-[j:JOINS]->(b:Table) RETURN a.name, b.name, j.left_column, j.right_column, j.join_type ORDER BY a.name, b.name",
        *ENDS, "left_column", "right_column", "join_type",
    )
    for join in built:
        ends = [join[end] for end in ENDS]
        columns = _built_pairs(join.pop("left_column"), join.pop("right_column"))
        # Earlier builds made a join of each pair of columns.
        if not all((*ends, *pair) in known for pair in columns):
            joins.append({**join, "columns": columns, **doubt})
    own = {table["name"] for table in tables if table["domain"] == domain}
    joins = [join for join in joins if own & {join[end] for end in ENDS}]
    there = {table["name"] for table in tables}
    schemas = json.loads(run.schemas)
    ends = {join[end] for join in joins for end in ENDS} - there
    there |= still_there(run, [{"name": name, "schema": schemas.get(name)} for name in ends])
    joins = [join for join in joins if all(join[end] in there for end in ENDS)]
    names = {name for join in joins for name in (*(join[end] for end in ENDS), *sum(map(list, join["columns"]), [])) if name}
    spellings = {row["name"]: row for row in run.rows(SPELLINGS, run.schemas, json.dumps(sorted(names)))}
    return [_told(join, spellings) for join in joins]
