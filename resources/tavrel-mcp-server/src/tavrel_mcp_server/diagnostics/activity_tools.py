"""Tools that show what the database is doing now."""

from typing import Any, Sequence

from ..call_context import CallContext
from ..database.named_tables import NAMED, require_table
from ..database.reading import read_json, read_rows
from ..tool_registry import INTEGER, NUMBER, TEXT, ToolError, tool
from .single_node import ANSWER

MOST_OPERATIONS = 100
OWN_WORK = "a.pid <> pg_backend_pid() AND a.backend_type = 'client backend'"
# What the database shows of other users' sessions and statements to those who may not see them.
HIDDEN = "query = '<insufficient privilege>'"
MAY_SEE = "the role pg_read_all_stats shows them"
# A replica goes on counting when it becomes the primary server. Its launchers start only then, and with each later start.
TOOK_OVER = """
SELECT (SELECT min(backend_start)::text FROM pg_stat_activity WHERE backend_type LIKE '%launcher') AS by
WHERE pg_walfile_name(pg_current_wal_lsn()) !~ '^00000001'
"""


# Each session also waits for those that came before it: of a hundred, there would be thousands of pairs. Who holds the lock
# is enough, if anybody but a queue does.
BLOCKERS = """
locks AS (SELECT coalesce(pid, 0) AS pid, granted,
  (locktype, database, relation, page, tuple, virtualxid, transactionid, classid, objid, objsubid)::text AS target FROM pg_locks),
pairs AS (SELECT waiting, pid, (waiting, pid) IN (
    SELECT w.pid, h.pid FROM locks w JOIN locks h USING (target) WHERE h.granted AND NOT w.granted) AS holds
  FROM (SELECT DISTINCT a.pid AS waiting, unnest(pg_blocking_pids(a.pid)) AS pid FROM pg_stat_activity a) found),
blockers AS (SELECT waiting, pid, holds OR NOT bool_or(holds) OVER (PARTITION BY waiting) AS is_told FROM pairs)
"""


# Each with what is kept of it. A server cuts long statements anywhere, also within a password.
PASSWORDS = (
    # To another database: 'host=a password=b', also within an address.
    (r"('\s*(\w+\s*=\s*(''[^']*''|[^\s']+)\s+)*password\s*=\s*|[?&]password=)(''[^']*(''|$)|[^\s']+)", r"\1***"),
    (r"(://[^\s:/@']*:)[^\s/@']+(@|$)", r"\1***\2"),
    # PASSWORD 'a'. Where the quote ends a text, as in 'reset password', none follows.
    (r"(\mpassword(\s*=\s*|\s+|(?='[^\s,;:|)]))e?)(''[^']+''|'([^']|'')*('|$)|\$\w*\$[^$]*(\$\w*\$|$))", r"\1'***'"),
)


def statement(column: str) -> str:
    """A column of statements as it is told: not at any length, and without the passwords that they hold."""
    told = f"left({column}, 4000)"
    for pattern, kept in PASSWORDS:
        literals = ", ".join("'" + text.replace("'", "''") + "'" for text in (pattern, kept))
        told = f"regexp_replace({told}, {literals}, 'gi')"
    return f"left({told}, 2000)"


def tell_hidden(context: CallContext, kind: str, source: str) -> str:
    """For a list without what the user may not see: it would look as if there were nothing."""
    hidden = read_rows(context, f"SELECT count(*)::int AS hidden FROM {source} WHERE {HIDDEN}")[0]["hidden"]
    return f"{hidden} {kind} of other users are not looked at: {MAY_SEE}." if hidden else ""


def counted_since(context: CallContext) -> str | None:
    """Counts begin anew with an upgrade, a crash or a failover. Since version 15, the database itself tells of none of these."""
    since = "SELECT greatest(d.stats_reset, b.stats_reset)::text AS since FROM pg_stat_database d, pg_stat_bgwriter b WHERE datname = current_database()"
    try:
        return read_rows(context, since)[0]["since"]
    except ToolError:
        return None  # Not every server tells.


def tell_replica(context: CallContext) -> str:
    """An index that only the primary server uses would look unused, and its tables never vacuumed."""
    try:
        if read_rows(context, "SELECT pg_is_in_recovery() AS is_replica")[0]["is_replica"]:
            return "This is a read replica: it counts only its own queries, and no VACUUM or ANALYZE. Ask the primary server before you judge by this."
        took_over = read_rows(context, TOOK_OVER)
    except ToolError:
        return ""  # Not every server tells.
    if not took_over:
        return ""
    # Whoever may not see when hears this for years.
    by = f"by {took_over[0]['by']} at the latest" if took_over[0]["by"] else "maybe long ago"
    return f"This server took over from another one, {by}. What was done there is not counted here."


def _read_sessions(context: CallContext, query: str, values: Sequence[Any] = ()) -> str:
    rows = read_json(context, query, values)
    sessions = "(SELECT * FROM pg_stat_activity WHERE datid IS NOT NULL) a"
    return f"{rows}\n{tell_hidden(context, 'sessions', sessions)}".rstrip()


@tool("查看锁等待和阻塞链")
def get_lock_waits_master(context: CallContext) -> str:
    return read_json(
        context,
        f"WITH {BLOCKERS} SELECT a.pid AS waiting_pid, a.usename AS waiting_user, a.datname AS database, {statement('a.query')} AS waiting_query,"
        # A query may have worked for long before it began to wait; servers before version 14 don't know when.
        " round(extract(epoch FROM now() - coalesce((SELECT min((to_jsonb(l) ->> 'waitstart')::timestamptz)"
        " FROM pg_locks l WHERE l.pid = a.pid AND NOT l.granted), a.query_start)))::int AS waiting_seconds,"
        # A number of another database may be that of another table here.
        " (SELECT string_agg(l.mode || ' on ' || coalesce(CASE WHEN l.database IN (0, here.oid) THEN l.relation::regclass::text END, l.locktype), ', ')"
        " FROM pg_locks l WHERE l.pid = a.pid AND NOT l.granted) AS wanted_lock,"
        " b.pid AS blocking_pid, b.usename AS blocking_user, b.application_name AS blocking_application,"
        " CASE WHEN blocker.pid = 0 THEN 'prepared transaction, see pg_prepared_xacts' ELSE b.state END AS blocking_state,"
        f" {statement('b.query')} AS blocking_query, b.backend_start AS blocking_session_start,"
        " round(extract(epoch FROM now() - b.xact_start))::int AS blocking_transaction_seconds"
        # A process stands there once for each of its helpers, and a prepared transaction has none.
        " FROM blockers blocker JOIN pg_stat_activity a ON a.pid = blocker.waiting"
        " LEFT JOIN pg_stat_activity b ON b.pid = blocker.pid JOIN pg_database here ON here.datname = current_database()"
        " WHERE is_told AND (b.pid IS NOT NULL OR blocker.pid = 0)"
        # Those first who wait for nobody themselves.
        " ORDER BY blocker.pid IN (SELECT waiting FROM blockers), waiting_seconds DESC",
    )


@tool("查看计算节点上的锁等待")
def get_lock_waits_segments(context: CallContext) -> str:
    context.data_source()
    return ANSWER


@tool("列出长事务", minutes={**NUMBER, "description": "超过多少分钟，默认 5"})
def get_long_transactions(context: CallContext, minutes: float = 5) -> str:
    return _read_sessions(
        context,
        "SELECT a.pid, a.usename AS user, a.application_name AS application, a.datname AS database, a.state, a.xact_start,"
        f" round(extract(epoch FROM now() - a.xact_start))::int AS seconds, {statement('a.query')} AS query"
        " FROM (SELECT pid, usename, application_name, datname, state, xact_start, query"
        f" FROM pg_stat_activity a WHERE {OWN_WORK}"
        # These have no session any more, and hold their locks and all dead rows also over a restart.
        " UNION ALL SELECT NULL, owner, NULL, database, 'prepared transaction', prepared, gid FROM pg_prepared_xacts) a"
        " WHERE a.xact_start < now() - $1::float8 * interval '1 minute' ORDER BY a.xact_start",
        (float(minutes),),
    )


@tool("列出正在运行的查询")
def get_running_queries(context: CallContext) -> str:
    return _read_sessions(
        context,
        "SELECT a.pid, a.usename AS user, a.application_name AS application, a.datname AS database, a.query_start,"
        " round(extract(epoch FROM now() - a.query_start)::numeric, 1)::float8 AS seconds,"
        f" a.wait_event_type, a.wait_event, {statement('a.query')} AS query"
        f" FROM pg_stat_activity a WHERE {OWN_WORK} AND a.state = 'active' ORDER BY a.query_start",
    )


def find_statement_statistics(context: CallContext) -> str | None:
    """
    What counts past statements, as a table of SQL: before version 13 of the server the times have other names, and before
    14 it tells neither since when it counts, nor how often it forgot the rarest, nor which ran inside others.
    """
    found = read_rows(
        context,
        "SELECT format(CASE WHEN e.extversion ~ '^1\\.[0-7]$'"
        " THEN '(SELECT *, total_time AS total_exec_time, mean_time AS mean_exec_time, max_time AS max_exec_time,"
        " NULL::timestamptz AS reset, NULL::int8 AS dealloc, true AS toplevel FROM %1$I.pg_stat_statements)'"
        " WHEN e.extversion = '1.8' THEN"
        " '(SELECT *, NULL::timestamptz AS reset, NULL::int8 AS dealloc, true AS toplevel FROM %1$I.pg_stat_statements)'"
        " ELSE '(SELECT c.*, i.stats_reset AS reset, i.dealloc FROM %1$I.pg_stat_statements c, %1$I.pg_stat_statements_info i)'"
        " END, n.nspname) AS source"
        " FROM pg_extension e JOIN pg_namespace n ON n.oid = e.extnamespace WHERE e.extname = 'pg_stat_statements'",
    )
    return found[0]["source"] if found else None


NO_STATEMENT_STATISTICS = (
    "The extension pg_stat_statements is not installed in this database, so past statements are not known."
    " Another database of the server that has it tells those of all: get_slow_sql_records with that database."
    " Running queries are: get_running_queries."
)


@tool(
    "按 SQL 模式汇总慢查询",
    start_time={**TEXT, "description": "时段开始"},
    end_time={**TEXT, "description": "时段结束"},
    limit={**INTEGER, "description": "最多列出多少种，按总耗时排序，默认 20"},
)
def get_slow_sql_patterns(context: CallContext, start_time: str = "", end_time: str = "", limit: int = 20) -> dict | str:
    statistics = find_statement_statistics(context)
    if statistics is None:
        return NO_STATEMENT_STATISTICS
    here = f"{statistics} s JOIN pg_database d ON d.oid = s.dbid AND d.datname = current_database()"
    patterns = read_rows(
        context,
        # One pattern stands there once for each user.
        f"SELECT {statement('min(s.query)')} AS pattern, sum(s.calls)::int8 AS calls,"
        " round(sum(s.total_exec_time)::numeric, 1)::float8 AS total_ms,"
        " round((sum(s.total_exec_time) / nullif(sum(s.calls), 0))::numeric, 1)::float8 AS mean_ms,"
        " round(max(s.max_exec_time)::numeric, 1)::float8 AS max_ms, sum(s.rows)::int8 AS rows,"
        " sum(s.shared_blks_read)::int8 AS blocks_read, sum(s.temp_blks_written)::int8 AS temporary_blocks"
        f" FROM {here} WHERE ({HIDDEN}) IS NOT TRUE GROUP BY s.queryid ORDER BY sum(s.total_exec_time) DESC LIMIT $1::int",
        (int(limit),),
    )
    since = read_rows(context, f"SELECT max(reset)::text AS since FROM {statistics} s")[0]["since"]
    note = f"The statistics count since {since or 'their last reset'}; the database does not keep them by time range."
    return {"patterns": patterns, "note": " ".join(filter(None, (note, tell_hidden(context, "statements", here), tell_replica(context))))}


@tool("查看表上最近的维护操作（VACUUM、ANALYZE）", table_name=TEXT)
def get_last_operations(context: CallContext, table_name: str = "") -> dict:
    rows = read_rows(
        context,
        f"WITH RECURSIVE {NAMED} SELECT schemaname AS schema, relname AS table, greatest(last_vacuum, last_autovacuum) AS last_vacuum,"
        " greatest(last_analyze, last_autoanalyze) AS last_analyze FROM pg_stat_user_tables"
        " WHERE $1 = '' OR relid IN (SELECT id FROM named)"
        " ORDER BY greatest(last_vacuum, last_autovacuum, last_analyze, last_autoanalyze) DESC NULLS LAST"
        f" LIMIT {MOST_OPERATIONS + 1}",
        require_table(context, table_name),
    )
    since = counted_since(context)
    # Those that were never maintained would be the ones left out.
    cut = f"There are more tables than these {MOST_OPERATIONS}: name one to hear of it. " if len(rows) > MOST_OPERATIONS else ""
    note = f"{cut}{f'What was done before {since} is not known. ' if since else ''}This database keeps no record of past CREATE, ALTER and DROP statements."
    return {"operations": rows[:MOST_OPERATIONS], "note": f"{note} {tell_replica(context)}".rstrip()}
