"""Runs graph queries on the ontology; values travel as parameters, never inside the text."""

import json
from contextlib import contextmanager
from functools import cached_property
from typing import Any, Iterator

from psycopg import pq

from ..call_context import CallContext
from ..database.connections import check, connect, run_script
from ..database.exact_values import rows_as_json
from ..database.reading import load_graph_support, session_settings
from ..tool_registry import ToolError

GRAPH = "ontology_graph"


def plain_value(text: Any) -> Any:
    """A graph value read back: numbers and texts come as JSON with type marks behind vertices and the like."""
    if not isinstance(text, str):
        return text
    try:
        return json.loads(text)
    except ValueError:
        return text


class GraphQuery:
    """Runs graph queries, and reads beside them, in one transaction."""

    def __init__(self, connection: pq.abc.PGconn):
        self._connection = connection
        # Without it, graph queries find nothing in place of failing.
        self.has_graph = True

    def __call__(self, cypher: str, *columns: str, **values: Any) -> list[dict[str, Any]]:
        """The names of the result's columns follow the query; `$name` in it stands for a value."""
        if not self.has_graph:
            return []
        statement = (
            f"SELECT * FROM ag_catalog.cypher('{GRAPH}', $${cypher}$$, $1) AS"
            f" ({', '.join(f'{name} ag_catalog.agtype' for name in columns or ('done',))})"
        )
        rows = self.rows(statement, json.dumps(values, ensure_ascii=False))
        return [{key: plain_value(value) for key, value in row.items()} for row in rows]

    @cached_property
    def schemas(self) -> str:
        """Those of the graph's tables by their names, as they were when the transaction first asked."""
        return json.dumps({table["name"]: table["schema"] for table in self("MATCH (t:Table) RETURN t.name, t.schema", "name", "schema")})

    def rows(self, statement: str, *values: str) -> list[dict[str, Any]]:
        return json.loads(rows_as_json(check(self._connection.exec_params(statement.encode(), [value.encode() for value in values]))))


def _write_alone(connection: pq.abc.PGconn) -> None:
    """Until the end of the transaction: two that write the same node at once would make it twice."""
    run_script(connection, "SAVEPOINT alone")
    result = connection.exec_(b"SELECT pg_advisory_xact_lock(hashtext('ontology_graph'))")
    if result.error_field(pq.DiagnosticField.SQLSTATE) in (b"57014", b"55P03"):
        raise ToolError("Somebody else is writing the ontology, and this was stopped while it waited. Nothing was written; try again.")
    # Not every warehouse has such locks.
    if result.status == pq.ExecStatus.FATAL_ERROR:
        run_script(connection, "ROLLBACK TO alone")


@contextmanager
def ontology_graph(context: CallContext, write: bool = False) -> Iterator[GraphQuery]:
    with connect(context.data_source()) as connection:
        begin, end = ("BEGIN", "COMMIT") if write else ("BEGIN READ ONLY", "ROLLBACK")
        with session_settings(connection, context.settings.query_timeout, begin, end):
            load_graph_support(connection, "cypher")
            if write:
                _write_alone(connection)
            yield GraphQuery(connection)


def graph_missing(error: ToolError) -> ToolError:
    """The app recognises a database without the ontology by the graph's name."""
    text = str(error)
    # A time-out or a lost connection tells nothing of the graph.
    return ToolError(f"{GRAPH}: {text}") if "does not exist" in text and GRAPH not in text else error
