"""Tools that read the ontology."""

import json
from typing import Any

from ..call_context import CallContext
from ..tool_registry import TEXT, ToolError, tool
from .graph import GraphQuery, graph_missing, ontology_graph

COUNTED = {
    "concepts": "MATCH (n:Concept) RETURN count(n)",
    "tables": "MATCH (n:Table) RETURN count(n)",
    "domains": "MATCH (n:Domain) RETURN count(n)",
    "metrics": "MATCH (n:Metric) RETURN count(n)",
    "business_logic": "MATCH (n:BusinessLogic) RETURN count(n)",
    "join_hints": "MATCH (n:Concept {concept_type: 'join_hint'}) RETURN count(n)",
}


@tool("查看 ontology 图谱的统计")
def get_ontology_stats(context: CallContext) -> dict:
    try:
        with ontology_graph(context) as run:
            return {name: run(query, "amount")[0]["amount"] for name, query in COUNTED.items()}
    except ToolError as error:
        raise graph_missing(error) from None


@tool("列出业务域")
def list_domains(context: CallContext) -> list:
    try:
        with ontology_graph(context) as run:
            return run(
                "MATCH (d:Domain) OPTIONAL MATCH (d)<-[:IN_DOMAIN]-(t:Table) RETURN d.name, count(t) ORDER BY d.name", "name", "tables"
            )
    except ToolError as error:
        # Most databases have none, and each question about data begins here.
        if "does not exist" in str(error):
            raise ToolError(f"This database has no business domains ({error}). Go on with list_tables.") from None
        raise


@tool("列出业务概念", domain=TEXT)
def list_all_concepts(context: CallContext, domain: str = "") -> list:
    found = ("name", "concept_type", "description", "authority_score", "defined_by")
    answer = "RETURN DISTINCT c.name, c.concept_type, c.description, c.authority_score, c.defined_by ORDER BY c.name"
    with ontology_graph(context) as run:
        if not domain:
            return run(f"MATCH (c:Concept) {answer}", *found)
        return run(f"MATCH (c:Concept)-[:BELONGS_TO_DOMAIN]->(d:Domain) WHERE d.name = $domain {answer}", *found, domain=domain)


VIEWS_OF_DOMAIN = "SELECT view_name FROM semantic.list_tables WHERE business_domain = $1"


def _elements(holder: str, name: str) -> str:
    """A list that a model leaves empty is no list in its JSON."""
    return f"jsonb_array_elements(CASE jsonb_typeof({holder}->'{name}') WHEN 'array' THEN {holder}->'{name}' END)"


TABLE = """nullif(concat_ws('.', t->'base_table'->>'schema', t->'base_table'->>'table'), '')"""

# From the models themselves: the schema's views don't tell apart tables of one name in two schemas.
METRICS = f"""
SELECT m->>'name' AS name, "table", m->>'description' AS description, m->>'expr' AS sql_expression, m->>'ai_hints' AS ai_hints FROM (
  SELECT {TABLE} AS "table", m
  FROM semantic.views, {_elements("definition", "tables")} t, {_elements("t", "metrics")} m WHERE t->>'business_domain' = $1
  UNION ALL SELECT NULL, m FROM semantic.views, {_elements("definition", "metrics")} m
  WHERE definition->>'name' = $1 OR view_name IN ({VIEWS_OF_DOMAIN})) found
ORDER BY 1, 2
"""
FILTERS = f"""
SELECT coalesce({TABLE}, t->>'name') AS "table", f->>'name' AS name, f->>'expr' AS expr, f->>'description' AS description
FROM semantic.views, {_elements("definition", "tables")} t, {_elements("t", "filters")} f WHERE view_name IN ({VIEWS_OF_DOMAIN})
"""


def _has_models(run: GraphQuery) -> bool:
    return run.rows("SELECT to_regclass('semantic.list_filters') IS NOT NULL AS there")[0]["there"]


def _metrics(run: GraphQuery, domain: str) -> list[dict[str, Any]]:
    """As the semantic models have them now: the graph knows one of each name, without its table, and from its last build."""
    has_models = _has_models(run) and run.rows("SELECT EXISTS (SELECT FROM semantic.views) AS any")[0]["any"]
    modelled = run.rows(METRICS, domain) if has_models else []
    names = {metric["name"] for metric in modelled}
    others = run(
        "MATCH (m:Metric)-[:IN_DOMAIN]->(d:Domain) WHERE d.name = $domain"
        " RETURN m.name, m.business_desc, m.sql_expression, m.ai_hints ORDER BY m.name",
        "name", "description", "sql_expression", "ai_hints", domain=domain,
    )
    # The graph keeps what was renamed or deleted in the models, and also what only an agent wrote there.
    doubt = {"note": "In no semantic model of this domain; may be out of date."} if has_models else {}
    return [*modelled, *(metric | doubt for metric in others if metric["name"] not in names)]


def _rules(run: GraphQuery, domain: str) -> dict[str, Any]:
    """What else was written down for those who query the domain, in the graph or in its semantic models."""
    of_tables = "->(:Table)-[:IN_DOMAIN]->(d:Domain) WHERE d.name = $domain RETURN DISTINCT"
    found = {
        "business_logic": run(
            f"MATCH (b:BusinessLogic)-[:APPLIES_TO]{of_tables} b.name, b.description, b.sql_fragment ORDER BY b.name",
            "name", "description", "sql_fragment", domain=domain,
        ),
        "join_hints": run(
            f"MATCH (c:Concept)-[:JOIN_HINT_OF]{of_tables} c.name, c.description ORDER BY c.name",
            "name", "description", domain=domain,
        ),
        "queries": run(
            f"MATCH (q:Query)-[:REFERENCES_TABLE]{of_tables} q.name, q.description, q.sql ORDER BY q.name",
            "name", "description", "sql", domain=domain,
        ),
    }
    if _has_models(run):
        found["filters"] = run.rows(f"{FILTERS} ORDER BY 1, 2", domain)
        found["verified_queries"] = run.rows(
            f"SELECT question, sql FROM semantic.list_verified_queries WHERE view_name IN ({VIEWS_OF_DOMAIN}) ORDER BY 1, 2", domain
        )
    return {name: rows for name, rows in found.items() if rows}


THERE = """
SELECT coalesce(json_agg(name), '[]') AS names FROM json_to_recordset($1::json) AS t(name text, schema text)
WHERE EXISTS (SELECT FROM pg_class c JOIN pg_namespace n ON n.oid = relnamespace WHERE relkind IN ('r', 'p', 'v', 'm', 'f')
  AND nspname = coalesce(t.schema, nspname) AND t.name IN (relname, nspname || '.' || relname))
"""


def _existing(run: GraphQuery, tables: list[dict[str, Any]]) -> set[str]:
    """The graph keeps tables that were dropped, renamed or moved since its last build."""
    return set(json.loads(run.rows(THERE, json.dumps(tables))[0]["names"]))


@tool("查看一个业务域的表、指标、概念、关联、口径和过滤条件", domain=TEXT)
def get_domain_overview(context: CallContext, domain: str) -> dict:
    with ontology_graph(context) as run:
        if not run("MATCH (d:Domain) WHERE d.name = $domain RETURN d.name", "name", domain=domain):
            raise ToolError(f"Domain {domain} does not exist; list_domains shows what there is.")
        tables = run(
            "MATCH (t:Table)-[:IN_DOMAIN]->(d:Domain) WHERE d.name = $domain RETURN t.name, t.schema, t.ap_layer ORDER BY t.name",
            "name", "schema", "ap_layer", domain=domain,
        )
        joins = run(
            "MATCH (a:Table)-[j:JOINS]->(b:Table) WHERE a.domain = $domain OR b.domain = $domain"
            " RETURN a.name, j.left_column, b.name, j.right_column, j.join_type, a.schema, b.schema ORDER BY a.name, b.name",
            "left_table", "left_column", "right_table", "right_column", "join_type", "left_schema", "right_schema", domain=domain,
        )
        ends = [{"name": join[f"{side}_table"], "schema": join.pop(f"{side}_schema")} for join in joins for side in ("left", "right")]
        there = _existing(run, [*tables, *ends])
        return {
            "domain": domain,
            "tables": [table for table in tables if table["name"] in there],
            "metrics": _metrics(run, domain),
            "concepts": run(
                "MATCH (c:Concept)-[:BELONGS_TO_DOMAIN]->(d:Domain) WHERE d.name = $domain RETURN c.name, c.description ORDER BY c.name",
                "name", "description", domain=domain,
            ),
            "joins": [join for join in joins if {join["left_table"], join["right_table"]} <= there],
            **_rules(run, domain),
        }
