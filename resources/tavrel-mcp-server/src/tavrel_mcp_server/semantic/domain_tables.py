"""The tables of each domain that the database still has: as the semantic models have them now, else as the graph does."""

import json
from typing import Any

from .graph import GraphQuery
from .model_reads import has_models, modelled_tables

Table = dict[str, Any]
TOLD = ("name", "schema", "ap_layer", "domain", "description")

# The graph keeps tables that were dropped, renamed or moved since its last build; earlier builds wrote partitions, too.
THERE = """
SELECT coalesce(json_agg(t.name), '[]') AS names FROM json_to_recordset($1::json) AS t(name text, bare text, schema text)
WHERE EXISTS (SELECT FROM pg_class c JOIN pg_namespace n ON n.oid = relnamespace WHERE relkind IN ('r', 'p', 'v', 'm', 'f') AND NOT relispartition
  AND relname = bare::name AND nspname = coalesce(t.schema, nspname))
"""


def still_there(run: GraphQuery, tables: list[Table]) -> set[str]:
    """The names of those that exist. A name may begin with its schema."""
    asked = []
    for table in tables:
        name, schema = table["name"], table.get("schema")
        asked.append({"name": name, "schema": schema, "bare": name.removeprefix(f"{schema}.")})
        if not schema and "." in name:
            asked.append(dict(zip(("schema", "bare"), name.split(".", 1)), name=name))
    return set(json.loads(run.rows(THERE, json.dumps(asked))[0]["names"]))


def domain_tables(run: GraphQuery) -> list[Table]:
    """A table that models describe in two domains comes twice."""
    modelled = modelled_tables(run) if has_models(run) else []
    found = {(table["name"], table["domain"]): table for table in modelled if table["domain"]}
    names = {name for name, _ in found}
    built = run(
        "MATCH (t:Table)-[:IN_DOMAIN]->(d:Domain) RETURN t.name, t.schema, t.ap_layer, d.name, t.description",
        *TOLD,
    )
    there = still_there(run, built)
    tables = [*found.values(), *(table for table in built if table["name"] in there - names)]
    return sorted(({key: table.get(key) for key in (*TOLD, "synonyms")} for table in tables), key=lambda table: table["name"])
