"""Tools that write the ontology: tables, joins, metrics, concepts and business logic, one at a time or many."""

from typing import Any, Callable

from ..call_context import CallContext
from ..tool_registry import FLAG, RECORDS, TEXT, TEXTS, WRITES, ToolError, tool
from .domain_joins import column_pairs
from .graph import GraphQuery, ontology_graph
from .graph_writes import column, find_table, link, put_columns, put_in_domain, put_node, table
from .ontology_rank import rank

DONE = {"success": True}


def _columns(run: GraphQuery, oid: str) -> list[dict[str, Any]]:
    """The table's columns, with the role that a semantic model gives them."""
    described = run.rows("SELECT to_regclass('semantic.list_all_columns') IS NOT NULL AS there")[0]["there"]
    role = (
        "(SELECT min(s.column_role) FROM semantic.list_all_columns s WHERE s.table_name = c.relname AND s.column_name = a.attname"
        " AND coalesce(s.table_schema, n.nspname) = n.nspname)"
        if described
        else "null"
    )
    return run.rows(
        f"SELECT a.attname AS name, format_type(a.atttypid, a.atttypmod) AS data_type, {role} AS role FROM pg_attribute a"
        " JOIN pg_class c ON c.oid = a.attrelid JOIN pg_namespace n ON n.oid = c.relnamespace"
        " WHERE a.attnum > 0 AND NOT a.attisdropped AND c.oid = $1::oid ORDER BY a.attnum",
        oid,
    )


def _write_table(run: GraphQuery, values: dict[str, Any]) -> None:
    found = find_table(run, values["table_name"], values.get("schema") or "")
    label, key = "Table", {"name": found["node"]}
    put_node(
        run, label, key, {"domain": "", "ap_layer": "DWS", "is_sensitive": False}, domain=values.get("domain") or None,
        ap_layer=values.get("ap_layer") or None, schema=found["schema"], is_sensitive=values.get("is_sensitive"),
        description=values.get("description"),
    )
    if values.get("domain"):
        put_in_domain(run, (label, key), values["domain"])
    put_columns(run, found["node"], _columns(run, found["oid"]))


def _write_join(run: GraphQuery, values: dict[str, Any]) -> None:
    pairs = column_pairs(values.get("left_column") or "", values.get("right_column") or "")
    left, right = zip(*pairs)
    tables = {"a": find_table(run, values["left_table"], columns=left)["node"], "b": find_table(run, values["right_table"], columns=right)["node"]}
    columns = {"left_column": ", ".join(left), "right_column": ", ".join(right)}
    join = {**tables, **columns, "join_type": values.get("join_type") or "LEFT"}
    if len(pairs) > 1:
        # Earlier builds made an edge of each pair of columns; a join by one of them alone gives too many rows.
        run(
            "MATCH (a:Table)-[e:JOINS]->(b:Table) WHERE a.name = $a AND b.name = $b"
            " AND [e.left_column, e.right_column] IN $pairs DELETE e",
            **tables, pairs=pairs,
        )
    written = run(
        "MATCH (a:Table)-[e:JOINS]->(b:Table) WHERE a.name = $a AND b.name = $b"
        " AND e.left_column = $left_column AND e.right_column = $right_column SET e.join_type = $join_type RETURN id(e)",
        "id", **join,
    ) or run(
        "MATCH (a:Table), (b:Table) WHERE a.name = $a AND b.name = $b CREATE (a)-[e:JOINS"
        " {left_column: $left_column, right_column: $right_column, join_type: $join_type}]->(b) RETURN id(e)",
        "id", **join,
    )
    if not written:
        raise ToolError(f"{values['left_table']} or {values['right_table']} is no table of the ontology yet.")


def _metric_domain(run: GraphQuery, name: str, expression: str) -> str | None:
    """Another domain may have one of its name that is calculated otherwise."""
    there = run.rows("SELECT to_regclass('semantic.list_metrics') IS NOT NULL AS there")[0]["there"]
    found = there and run.rows(
        "SELECT business_domain FROM semantic.list_metrics WHERE metric_name = $1 AND business_domain IS NOT NULL"
        " ORDER BY (sql_expression = $2) IS TRUE DESC, 1 LIMIT 1",
        name, expression,
    )
    return found[0]["business_domain"] if found else None


def _write_metric(run: GraphQuery, values: dict[str, Any]) -> None:
    name = values["name"]
    node = "Metric", {"name": name}
    given = {key: values.get(key) for key in ("business_desc", "sql_expression", "ai_hints")}
    put_node(run, *node, {"metric_type": "derived"}, metric_type=values.get("metric_type") or None, **given)
    home = values.get("domain") or _metric_domain(run, name, values.get("sql_expression") or "")
    if home:
        put_in_domain(run, node, home)
    for used in values.get("columns") or []:
        table_name, _, column_name = str(used).rpartition(".")
        link(run, "USES_COLUMN", node, column(run, table_name, column_name))
    concept = "Concept", {"name": name}
    put_node(run, *concept, concept_type="metric", defined_by=name, description=values.get("business_desc"))
    link(run, "DEFINED_BY", concept, node)
    if home:
        put_in_domain(run, concept, home, "BELONGS_TO_DOMAIN")


def _write_concept(run: GraphQuery, values: dict[str, Any]) -> None:
    node = "Concept", {"name": values["name"]}
    given = {key: values.get(key) for key in ("description", "defined_by")}
    put_node(run, *node, {"concept_type": "business"}, concept_type=values.get("concept_type") or None, **given)
    if values.get("domain"):
        put_in_domain(run, node, values["domain"], "BELONGS_TO_DOMAIN")
    for other in values.get("related_to") or []:
        link(run, "RELATED_TO", node, ("Concept", {"name": other}))


def _write_concept_mapping(run: GraphQuery, values: dict[str, Any]) -> None:
    ends = column(run, values["table_name"], values["column_name"]), ("Concept", {"name": values["concept_name"]})
    if not link(run, "MAPS_TO_CONCEPT", *ends):
        raise ToolError(f"The column {values['table_name']}.{values['column_name']} or the concept {values['concept_name']} is not there yet.")


def _write_join_hint(run: GraphQuery, values: dict[str, Any]) -> None:
    tables = [values["left_table"], values["right_table"]]
    node = "Concept", {"name": values.get("name") or " ⋈ ".join(tables)}
    put_node(run, *node, concept_type="join_hint", description=values["description"])
    for name in tables:
        link(run, "JOIN_HINT_OF", node, table(run, name))


def _write_business_logic(run: GraphQuery, values: dict[str, Any]) -> None:
    node = "BusinessLogic", {"name": values["name"]}
    put_node(run, *node, sql_fragment=values.get("sql_fragment"), description=values.get("description"))
    for name in values.get("tables") or []:
        link(run, "APPLIES_TO", node, table(run, name))


def _write_snippet(run: GraphQuery, values: dict[str, Any]) -> None:
    node = "Query", {"name": values["name"]}
    put_node(run, *node, sql=values["sql"], description=values.get("description"))
    for name in values.get("tables") or []:
        link(run, "REFERENCES_TABLE", node, table(run, name))


Writer = Callable[[GraphQuery, dict[str, Any]], None]


def _write(context: CallContext, writer: Writer, values: dict[str, Any]) -> dict:
    with ontology_graph(context, write=True) as run:
        writer(run, values)
    return DONE


def _write_all(context: CallContext, writer: Writer, items: list[dict[str, Any]]) -> dict:
    """Each in a transaction of its own: one that fails does not take the others with it."""
    errors = []
    for place, values in enumerate(items):
        try:
            _write(context, writer, values)
        except KeyError as missing:
            errors.append({"index": place, "error": f"{missing.args[0]} is missing"})
        except ToolError as error:
            errors.append({"index": place, "error": str(error)})
    if errors and len(errors) == len(items):
        raise ToolError(f"None of the {len(items)} succeeded. {errors[0]['error']}")
    return {"success": not errors, "written": len(items) - len(errors), "errors": errors}


@tool("写入一个表节点（含业务域、列及其边）", WRITES, table_name=TEXT, domain=TEXT, ap_layer=TEXT, is_sensitive=FLAG, schema=TEXT, description=TEXT)
def write_table_node(context: CallContext, table_name: str, **values: Any) -> dict:
    return _write(context, _write_table, {"table_name": table_name, **values})


COLUMNS = {**TEXT, "description": "关联由多列组成时写在一起，用逗号分隔，两侧顺序一致"}


@tool("写入一条表关联", WRITES, left_table=TEXT, left_column=COLUMNS, right_table=TEXT, right_column=COLUMNS, join_type=TEXT)
def write_join_edge(context: CallContext, left_table: str, left_column: str, right_table: str, right_column: str, join_type: str = "LEFT") -> dict:
    given = {"left_table": left_table, "left_column": left_column, "right_table": right_table, "right_column": right_column}
    return _write(context, _write_join, given | {"join_type": join_type})


@tool("写入一个指标节点", WRITES, name=TEXT, business_desc=TEXT, sql_expression=TEXT, metric_type=TEXT, ai_hints=TEXT, domain=TEXT, columns=TEXTS)
def write_metric_node(context: CallContext, name: str, **values: Any) -> dict:
    return _write(context, _write_metric, {"name": name, **values})


@tool("写入一个业务概念", WRITES, name=TEXT, concept_type=TEXT, description=TEXT, domain=TEXT, defined_by=TEXT, related_to=TEXTS)
def write_concept(context: CallContext, name: str, **values: Any) -> dict:
    return _write(context, _write_concept, {"name": name, **values})


@tool("把列映射到业务概念", WRITES, table_name=TEXT, column_name=TEXT, concept_name=TEXT)
def write_concept_mapping(context: CallContext, table_name: str, column_name: str, concept_name: str) -> dict:
    return _write(context, _write_concept_mapping, {"table_name": table_name, "column_name": column_name, "concept_name": concept_name})


@tool("写入一条关联提示", WRITES, left_table=TEXT, right_table=TEXT, description=TEXT, name=TEXT)
def write_join_hint(context: CallContext, left_table: str, right_table: str, description: str, name: str = "") -> dict:
    return _write(context, _write_join_hint, {"left_table": left_table, "right_table": right_table, "description": description, "name": name})


@tool("写入一条业务逻辑", WRITES, name=TEXT, description=TEXT, sql_fragment=TEXT, tables=TEXTS)
def write_business_logic(context: CallContext, name: str, **values: Any) -> dict:
    return _write(context, _write_business_logic, {"name": name, **values})


@tool("写入一段可复用的 SQL", WRITES, name=TEXT, sql=TEXT, description=TEXT, tables=TEXTS)
def write_snippet(context: CallContext, name: str, sql: str, **values: Any) -> dict:
    return _write(context, _write_snippet, {"name": name, "sql": sql, **values})


@tool("批量写入表节点，每项字段同 write_table_node", WRITES, items=RECORDS)
def batch_write_table_nodes(context: CallContext, items: list[dict[str, Any]]) -> dict:
    return _write_all(context, _write_table, items)


@tool("批量写入业务概念，每项字段同 write_concept", WRITES, items=RECORDS)
def batch_write_concepts(context: CallContext, items: list[dict[str, Any]]) -> dict:
    return _write_all(context, _write_concept, items)


@tool("批量写入概念映射，每项字段同 write_concept_mapping", WRITES, items=RECORDS)
def batch_write_concept_mappings(context: CallContext, items: list[dict[str, Any]]) -> dict:
    return _write_all(context, _write_concept_mapping, items)


@tool("批量写入指标节点，每项字段同 write_metric_node", WRITES, items=RECORDS)
def batch_write_metric_nodes(context: CallContext, items: list[dict[str, Any]]) -> dict:
    return _write_all(context, _write_metric, items)


@tool("批量写入表关联，每项字段同 write_join_edge", WRITES, items=RECORDS)
def batch_write_join_edges(context: CallContext, items: list[dict[str, Any]]) -> dict:
    return _write_all(context, _write_join, items)


@tool("批量写入业务逻辑，每项字段同 write_business_logic", WRITES, items=RECORDS)
def batch_write_business_logic(context: CallContext, items: list[dict[str, Any]]) -> dict:
    return _write_all(context, _write_business_logic, items)


@tool("重新计算 OntoRank 权重", WRITES)
def recalculate_ontorank(context: CallContext) -> dict:
    with ontology_graph(context, write=True) as run:
        nodes = [row["id"] for row in run("MATCH (n) RETURN id(n)", "id")]
        edges = [(row["a"], row["b"]) for row in run("MATCH (a)-[]->(b) RETURN id(a), id(b)", "a", "b")]
        scores = [{"id": node, "score": score} for node, score in rank(nodes, edges).items()]
        for label in ("Concept", "Table"):
            run(f"UNWIND $scores AS r MATCH (n:{label}) WHERE id(n) = r.id SET n.authority_score = r.score", scores=scores)
    return {"success": True, "nodes": len(scores)}
