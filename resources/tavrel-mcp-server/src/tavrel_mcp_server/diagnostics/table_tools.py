"""Tools that judge the state of tables and indexes."""

from ..call_context import CallContext
from ..database.busy_tables import BUSY
from ..database.named_tables import NAMED, require_table
from ..database.own_schemas import OWN_SCHEMAS
from ..database.reading import read_json
from ..tool_registry import INTEGER, TEXT, tool
from .activity_tools import counted_since, tell_replica
from .single_node import ANSWER


@tool("检查数据倾斜", table_name=TEXT)
def check_data_skew(context: CallContext, table_name: str = "") -> str:
    context.data_source()
    return ANSWER


@tool("查看表的分布键", table_name=TEXT)
def get_distribution_key(context: CallContext, table_name: str = "") -> str:
    context.data_source()
    return ANSWER


@tool("检查表膨胀，识别需要 VACUUM 的表", table_name=TEXT, limit={**INTEGER, "description": "最多列出多少张表，按死行数排序，默认 50"})
def check_table_bloat(context: CallContext, table_name: str = "", limit: int = 50) -> str:
    rows = read_json(
        context,
        # A crash or a failover sets the counts to zero, and then they tell nothing until the next ANALYZE: of many rows,
        # only those that were changed since would be counted, and all be dead.
        f"WITH RECURSIVE {NAMED}, {BUSY} SELECT s.schemaname AS schema, s.relname AS table, CASE WHEN is_counted THEN s.n_live_tup END AS live_rows,"
        " CASE WHEN is_counted THEN s.n_dead_tup END AS dead_rows,"
        " CASE WHEN is_counted THEN round(100.0 * s.n_dead_tup / nullif(counted, 0), 1)::float8 END AS dead_percent,"
        " CASE WHEN NOT is_busy THEN pg_size_pretty(pg_total_relation_size(s.relid)) END AS size, greatest(s.last_vacuum, s.last_autovacuum) AS last_vacuum"
        " FROM pg_stat_user_tables s JOIN pg_class c ON c.oid = s.relid"
        " CROSS JOIN LATERAL (SELECT s.relid IN (SELECT id FROM busy) AS is_busy) locks"
        " CROSS JOIN LATERAL (SELECT s.n_live_tup + s.n_dead_tup AS counted) sums"
        " CROSS JOIN LATERAL (SELECT counted > 0 AND (counted >= 0.9 * c.reltuples"
        " OR coalesce(s.last_vacuum, s.last_autovacuum, s.last_analyze, s.last_autoanalyze) IS NOT NULL)"
        " OR c.reltuples = 0 OR NOT is_busy AND pg_relation_size(s.relid) = 0 AS is_counted) counts"
        " WHERE c.relkind <> 'p' AND ($1 = '' OR s.relid IN (SELECT id FROM named))"
        " ORDER BY s.n_dead_tup DESC, s.schemaname, s.relname LIMIT $3::int",
        (*require_table(context, table_name), int(limit)),
    )
    return f"{rows}\n{tell_replica(context)}".rstrip()


@tool("查看索引使用情况，找出未使用的索引；在 counted_since 之后才创建或恢复的索引，从那时起才计数", table_name=TEXT)
def get_index_usage(context: CallContext, table_name: str = "") -> str:
    rows = read_json(
        context,
        f"WITH RECURSIVE {NAMED}, {BUSY} SELECT s.schemaname AS schema, s.relname AS table, s.indexrelname AS index, s.idx_scan AS scans,"
        " s.idx_tup_read AS rows_read, pg_size_pretty(bytes) AS size,"
        " i.indisunique AS is_unique, i.indisvalid AS is_valid, CASE WHEN NOT is_busy THEN pg_get_indexdef(s.indexrelid) END AS definition,"
        " $3::text AS counted_since"
        " FROM pg_stat_user_indexes s JOIN pg_index i ON i.indexrelid = s.indexrelid"
        " CROSS JOIN LATERAL (SELECT s.relid IN (SELECT id FROM busy) AS is_busy) locks"
        " CROSS JOIN LATERAL (SELECT CASE WHEN NOT is_busy THEN pg_relation_size(s.indexrelid) END AS bytes) sizes"
        f" WHERE s.schemaname NOT IN {OWN_SCHEMAS} AND ($1 = '' OR s.relid IN (SELECT id FROM named))"
        " ORDER BY s.idx_scan, bytes DESC NULLS LAST",
        (*require_table(context, table_name), counted_since(context)),
    )
    return f"{rows}\n{tell_replica(context)}".rstrip()
