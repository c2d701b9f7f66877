"""The tool that runs a statement on the semantic layer, and on nothing else."""

import json

from ..call_context import CallContext
from ..database.connections import check, connect, error_text
from ..database.outside_writes import runs_text
from ..database.reading import load_graph_support, session_settings
from ..tool_registry import TEXT, WRITES, ToolError, tool
from .allowed_statements import Allowed, examine
from .graph import GraphQuery

MOST_NOTICES = 20

# These are marked as changing, but only give another value each time.
HARMLESS = "('random', 'gen_random_uuid', 'clock_timestamp', 'timeofday')"


def _refuse_detours(run: GraphQuery, allowed: Allowed) -> None:
    """A function or a view may reach what the statement itself doesn't name."""
    if allowed.changed:
        found = run.rows("SELECT relkind IN ('r', 'p') AS is_table FROM pg_class WHERE oid = to_regclass($1)", allowed.changed)
        if found and not found[0]["is_table"]:
            raise ToolError(f"{allowed.changed} is no table; its rows can't be changed here.")
    for name in filter(runs_text, sorted(name.removeprefix(".") for name in allowed.calls)):
        raise ToolError(f"{name} runs a text as SQL; it can't be called here.")
    if allowed.calls:
        changing = run.rows(
            "WITH called AS (SELECT json_array_elements_text($1::json) AS name)"
            f" SELECT proname FROM pg_proc WHERE provolatile = 'v' AND proname NOT IN {HARMLESS}"
            " AND (proname IN (SELECT name FROM called) OR '.' || proname IN (SELECT name FROM called)"
            # A column comes before a function of its name. Those of the semantic layer may have been made for that.
            " AND NOT EXISTS (SELECT FROM pg_attribute JOIN pg_class c ON c.oid = attrelid"
            " WHERE attname = proname AND relnamespace <> to_regnamespace('semantic'))) LIMIT 1",
            json.dumps(sorted(allowed.calls)),
        )
        if changing:
            raise ToolError(f"{changing[0]['proname']} may change something by itself; it can't be called here.")


# Locks stay until the end, also of what an operator, a cast or a rule of a type has written.
_WRITTEN_OUTSIDE = """
SELECT c.oid::regclass::text AS name FROM pg_locks l JOIN pg_class c ON c.oid = l.relation JOIN pg_namespace n ON n.oid = c.relnamespace
WHERE l.locktype = 'relation' AND l.pid = pg_backend_pid() AND c.relkind IN ('r', 'p')
  AND l.mode NOT IN ('AccessShareLock', 'RowShareLock')
  AND n.nspname NOT IN ('semantic', 'ontology_graph', 'ag_catalog', 'pg_catalog', 'information_schema')
  -- Such a trigger was set up by the user for just these changes.
  AND NOT EXISTS (SELECT FROM pg_event_trigger)
  AND NOT EXISTS (SELECT FROM pg_trigger WHERE tgrelid = to_regclass(nullif($1, '')) AND NOT tgisinternal)
LIMIT 1"""


def _refuse_side_effects(run: GraphQuery, allowed: Allowed) -> None:
    for table in run.rows(_WRITTEN_OUTSIDE, allowed.changed or ""):
        raise ToolError(f"This would also change {table['name']}; only the semantic layer can be changed here.")


# The user's own views, at any distance.
_BUILT_ON_IT = """
WITH RECURSIVE built(id) AS (
  SELECT oid FROM pg_class WHERE relnamespace = to_regnamespace('semantic')
  UNION SELECT r.ev_class FROM built JOIN pg_depend d ON d.refclassid = 'pg_class'::regclass AND d.refobjid = built.id
    JOIN pg_rewrite r ON d.classid = 'pg_rewrite'::regclass AND r.oid = d.objid)
SELECT c.oid::text AS id, c.oid::regclass::text AS name FROM built JOIN pg_class c ON c.oid = built.id
WHERE c.relnamespace <> to_regnamespace('semantic') ORDER BY 2"""


def _refuse_lost_views(run: GraphQuery, built_on_it: list[dict[str, str]]) -> None:
    lost = [view["name"] for view in built_on_it if not run.rows("SELECT 1 AS there FROM pg_class WHERE oid = $1::oid", view["id"])]
    if lost:
        raise ToolError(f"This would also drop {', '.join(lost)}; only the semantic layer can be changed here.")


@tool("执行 semantic schema 和 ontology_graph 上的 DDL 或图谱写入语句", WRITES, query=TEXT)
def execute_ontology_ddl(context: CallContext, query: str) -> dict:
    allowed = examine(query)
    if allowed is None:
        raise ToolError("Only statements on the schema semantic and the graph ontology_graph can run here.")
    with connect(context.data_source()) as connection:
        with session_settings(connection, context.settings.query_timeout, "BEGIN", "COMMIT"):
            load_graph_support(connection, "cypher")
            run = GraphQuery(connection)
            _refuse_detours(run, allowed)
            # What was there already, went along, or could not be granted is no error to the database.
            notices: list[str] = []
            connection.notice_handler = lambda notice: notices.append(error_text(notice))
            built_on_it = run.rows(_BUILT_ON_IT) if allowed.cascades else []
            done = check(connection.exec_params(query.encode(), []), query)
            _refuse_lost_views(run, built_on_it)
            _refuse_side_effects(run, allowed)
            rows = {} if done.command_tuples is None else {"rows": done.command_tuples}
            return {"success": True, **rows, **({"notices": notices[:MOST_NOTICES]} if notices else {})}
