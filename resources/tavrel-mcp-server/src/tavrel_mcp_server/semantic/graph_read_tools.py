"""Tools that read the ontology."""

from collections import Counter
from contextlib import contextmanager
from typing import Any, Iterator

from ..call_context import CallContext
from ..tool_registry import TEXT, ToolError, tool
from .domain_joins import domain_joins
from .domain_tables import Table, domain_tables, still_there
from .graph import GRAPH, GraphQuery, graph_missing, ontology_graph
from .model_reads import FILTERS, METRIC_DOMAINS, METRICS, METRICS_ELSEWHERE, VERIFIED_QUERIES, has_models

COUNTED = {
    "concepts": "MATCH (n:Concept) RETURN count(n)",
    "domains": "MATCH (n:Domain) RETURN count(n)",
    "metrics": "MATCH (n:Metric) RETURN count(n)",
    "business_logic": "MATCH (n:BusinessLogic) RETURN count(n)",
    "join_hints": "MATCH (n:Concept {concept_type: 'join_hint'}) RETURN count(n)",
}

SHOWN = ("name", "synonyms", "schema", "ap_layer", "description")

MAY_READ_GRAPH = f"""
SELECT bool_and(has_schema_privilege(n.oid, 'USAGE') AND has_table_privilege(c.oid, 'SELECT'))
  AND (SELECT has_schema_privilege(oid, 'USAGE') FROM pg_namespace WHERE nspname = 'ag_catalog') AS may
FROM pg_class c JOIN pg_namespace n ON n.oid = relnamespace WHERE nspname = '{GRAPH}' AND relkind IN ('r', 'p')
"""


@contextmanager
def _domains(context: CallContext) -> Iterator[GraphQuery]:
    """Everybody may read the semantic models, and seldom the graph: then the models alone tell of the domains."""
    with ontology_graph(context) as run:
        run.has_graph = not has_models(run) or run.rows(MAY_READ_GRAPH)[0]["may"] is True
        yield run


@tool("查看 ontology 图谱的统计")
def get_ontology_stats(context: CallContext) -> dict:
    try:
        with ontology_graph(context) as run:
            tables = still_there(run, run("MATCH (t:Table) RETURN t.name, t.schema", "name", "schema"))
            return {"tables": len(tables)} | {name: run(query, "amount")[0]["amount"] for name, query in COUNTED.items()}
    except ToolError as error:
        raise graph_missing(error) from None


def _count_tables(run: GraphQuery, tables: list[Table]) -> dict[str, int]:
    """Of each domain, also of one without tables, and of one that came to the models since the last build."""
    modelled = run.rows(METRIC_DOMAINS) if has_models(run) else []
    names = [row["name"] for row in [*run("MATCH (d:Domain) RETURN d.name", "name"), *modelled] if row["name"]]
    return dict.fromkeys(names, 0) | Counter(table["domain"] for table in tables)


@tool("列出业务域")
def list_domains(context: CallContext) -> list:
    try:
        with _domains(context) as run:
            return [{"name": name, "tables": count} for name, count in sorted(_count_tables(run, domain_tables(run)).items())]
    except ToolError as error:
        # Most databases have none, and each question about data begins here: people would doubt an answer with a failed step.
        if "does not exist" in str(error) and not str(error).startswith("Database connection error"):
            return []
        raise


@tool("列出业务概念", domain=TEXT)
def list_all_concepts(context: CallContext, domain: str = "") -> list:
    found = ("name", "concept_type", "description", "authority_score", "defined_by")
    answer = "RETURN DISTINCT c.name, c.concept_type, c.description, c.authority_score, c.defined_by ORDER BY c.name"
    of_domain = "-[:BELONGS_TO_DOMAIN]->(d:Domain) WHERE d.name = $domain" if domain else ""
    with ontology_graph(context) as run:
        concepts = run(f"MATCH (c:Concept){of_domain} {answer}", *found, domain=domain)
        is_modelled = has_models(run)
    # Each build makes a concept of each metric, and that keeps what the models said then.
    now = {"description": "get_domain_overview tells how it is defined now."}
    return [concept | (now if is_modelled and concept["concept_type"] == "metric" else {}) for concept in concepts]


def _without_gaps(row: dict[str, Any]) -> dict[str, Any]:
    """Of a large domain, the agent would not get to see all if each also said what it doesn't have."""
    return {key: value for key, value in row.items() if value or key not in ("description", "synonyms")}


def _doubt(metric: dict[str, Any], namesakes: list[dict[str, Any]], is_modelled: bool) -> dict[str, Any]:
    """With what speaks against it; `namesakes` are the metrics of its name in the models of other domains."""
    # Left out, it would be counted on another table by a definition of the agent's own.
    doubts = ["Its table is gone or renamed."] if metric.pop("is_gone", False) else []
    # The graph keeps what was renamed or deleted in the models, and also what only an agent wrote there.
    if not is_modelled:
        doubts.append("In no semantic model of this domain; may be out of date.")
    # Sales and accounting each have their revenue, and who asks for it seldom says which.
    if domains := [each["domain"] for each in namesakes if each["sql_expression"] != metric["sql_expression"]]:
        doubts.append(f"Defined otherwise in {', '.join(domains[:3])}: say which definition you use.")
    return _without_gaps(metric | ({"note": " ".join(doubts)} if doubts else {}))


def _metrics(run: GraphQuery, domain: str) -> list[dict[str, Any]]:
    """As the semantic models have them now: the graph knows one of each name, without its table, and from its last build."""
    built = run(
        "MATCH (m:Metric)-[:IN_DOMAIN]->(d:Domain) WHERE d.name = $domain"
        " RETURN m.name, m.business_desc, m.sql_expression, m.ai_hints ORDER BY m.name",
        "name", "description", "sql_expression", "ai_hints", domain=domain,
    )
    if not has_models(run):
        return built
    modelled = run.rows(METRICS, domain)
    names = {metric["name"] for metric in modelled}
    elsewhere: dict[str, list[dict[str, Any]]] = {}
    for metric in run.rows(METRICS_ELSEWHERE, domain):
        elsewhere.setdefault(metric["name"], []).append(metric)
    found = [(metric, True) for metric in modelled] + [(metric, False) for metric in built if metric["name"] not in names]
    return [_doubt(metric, elsewhere.get(str(metric["name"]).lower(), []), is_modelled) for metric, is_modelled in found]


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
    if has_models(run):
        # Their tables may have been renamed since, and amounts have another unit.
        found = {name: [row | {"note": "As of an earlier build; may be out of date."} for row in rows] for name, rows in found.items()}
        found["filters"] = run.rows(f"{FILTERS} ORDER BY 1, 2", domain)
        found["verified_queries"] = run.rows(f"{VERIFIED_QUERIES} ORDER BY 1, 2", domain)
    return {name: rows for name, rows in found.items() if rows}


@tool("查看一个业务域的表、指标、概念、关联、口径和过滤条件", domain=TEXT)
def get_domain_overview(context: CallContext, domain: str) -> dict:
    with _domains(context) as run:
        tables = domain_tables(run)
        if domain not in _count_tables(run, tables):
            raise ToolError(f"Domain {domain} does not exist; list_domains shows what there is.")
        metrics = _metrics(run, domain)
        names = {metric["name"] for metric in metrics}
        concepts = run(
            "MATCH (c:Concept)-[:BELONGS_TO_DOMAIN]->(d:Domain) WHERE d.name = $domain RETURN c.name, c.description ORDER BY c.name",
            "name", "description", domain=domain,
        )
        return {
            "domain": domain,
            "tables": [_without_gaps({key: table[key] for key in SHOWN}) for table in tables if table["domain"] == domain],
            "metrics": metrics,
            # Each build makes a concept of each metric, and that keeps what the models said then.
            "concepts": [concept for concept in concepts if concept["name"] not in names],
            "joins": domain_joins(run, domain, tables),
            **_rules(run, domain),
        }
