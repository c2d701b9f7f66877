"""Measures a data source at each call, and turns the kept measurements into series."""

import json
import time
from datetime import datetime
from itertools import pairwise
from pathlib import Path
from typing import Any

from ..call_context import CallContext
from ..config_file import DataSource
from ..database.reading import read_rows
from ..diagnostics.activity_tools import HIDDEN, find_statement_statistics
from ..local_store import open_store
from ..tool_registry import ToolError

KEPT_SECONDS = 30 * 24 * 3600
SCHEMA = """
CREATE TABLE IF NOT EXISTS samples (source TEXT NOT NULL, at REAL NOT NULL, counters TEXT NOT NULL);
CREATE INDEX IF NOT EXISTS samples_by_time ON samples (source, at)
"""

# Of other users' sessions and statements, many users may know the number only. A crash leaves the start as it was, but
# counts as a reset.
COUNTERS = f"""
SELECT count(*) AS connections,
  count(*) FILTER (WHERE state = 'active') AS active,
  count(*) FILTER (WHERE state LIKE 'idle%') AS idle,
  coalesce(bool_or({HIDDEN}), false) AS hidden,
  extract(epoch FROM pg_postmaster_start_time())::float8 AS started,
  (SELECT extract(epoch FROM greatest(max(d.stats_reset), max(b.stats_reset)))::float8
    FROM pg_stat_database d, pg_stat_bgwriter b) AS reset,
  (SELECT sum(xact_commit + xact_rollback)::float8 FROM pg_stat_database) AS transactions,
  (SELECT sum(pg_database_size(oid))::float8 FROM pg_database WHERE has_database_privilege(oid, 'CONNECT')) / 1048576 AS disk_mb,
  (SELECT count(*) FROM pg_database WHERE NOT has_database_privilege(oid, 'CONNECT')) AS unmeasured
FROM pg_stat_activity WHERE backend_type = 'client backend' OR datid IS NOT NULL AND {HIDDEN}
"""
# Programs put comments before their statements, and the heaviest queries begin with WITH, as a few writes do.
BEGIN = r"^([\s(]|--[^\n]*\n|/\*([^*]|\*+[^*/])*\*+/)*"
READS = rf"query ~* '{BEGIN}(select|with)\M' AND query !~* '{BEGIN}with\M.*\m(insert\s+into|update|delete\s+from|merge\s+into)\M'"
INSERTS = rf"query ~* '{BEGIN}insert\M'"
# What a function runs counts with the statement that called it.
STATEMENT_COUNTERS = f"""
SELECT sum(calls)::float8 AS calls,
  sum(calls) FILTER (WHERE {READS})::float8 AS reads,
  sum(total_exec_time) FILTER (WHERE {READS})::float8 AS read_ms,
  sum(calls) FILTER (WHERE {INSERTS})::float8 AS inserts,
  sum(total_exec_time) FILTER (WHERE {INSERTS})::float8 AS insert_ms,
  extract(epoch FROM max(reset))::float8 AS statement_reset,
  max(dealloc)::float8 AS forgotten,
  coalesce(bool_or({HIDDEN}), false) AS hidden
FROM """
# The page that shows the notes speaks Chinese.
MAY_SEE = "拥有角色 pg_read_all_stats 的用户可以看到"
# What can't be told without them.
BY_STATE = ("active", "idle")
BY_KIND = ("reads", "read_ms", "inserts", "insert_ms")


def _store(folder: Path):
    return open_store(folder / "tavrel_monitoring.sqlite", SCHEMA)


def _server(source: DataSource) -> str:
    return f"{source.host}:{source.port}"


def _count_statements(context: CallContext, notes: list[str]) -> dict[str, Any]:
    statistics = find_statement_statistics(context)
    if statistics is None:
        return {}
    try:
        counters = read_rows(context, f"{STATEMENT_COUNTERS}{statistics} s WHERE toplevel")[0]
    except ToolError as error:
        # Installed, but not loaded, for instance.
        notes.append(f"未统计语句：{error}")
        return {}
    if counters.pop("hidden"):
        counters |= dict.fromkeys(BY_KIND)
        notes.append(f"看不到其他用户的语句，只知道数量。{MAY_SEE}。")
    return counters


def take_sample(context: CallContext) -> list[str]:
    """Keeps what the database tells, and gives the reasons for what it doesn't."""
    source = context.data_source()
    notes: list[str] = []
    counters = read_rows(context, COUNTERS)[0]
    if counters.pop("hidden"):
        counters |= dict.fromkeys(BY_STATE)
        notes.append(f"看不到其他用户的会话在做什么，只知道数量。{MAY_SEE}。")
    if unmeasured := counters.pop("unmeasured"):
        notes.append(f"已用磁盘空间不含此用户无权连接的 {unmeasured} 个数据库。")
    counters |= _count_statements(context, notes)
    counters["server"] = _server(source)
    now = time.time()
    with _store(context.folder) as store:
        store.execute("INSERT INTO samples VALUES (?, ?, ?)", (source.id, now, json.dumps(counters)))
        store.execute("DELETE FROM samples WHERE at < ?", (now - KEPT_SECONDS,))
    return notes


def read_samples(folder: Path, source: DataSource, start: float, end: float) -> list[tuple[float, dict[str, Any]]]:
    """
    The samples of a range, with the one before it: rates need a predecessor. Those of a server that the data source led
    to before are left out.
    """
    with _store(folder) as store:
        rows = store.execute(
            "SELECT at, counters FROM samples WHERE source = ? AND at <= ? AND at >="
            " coalesce((SELECT max(at) FROM samples WHERE source = ? AND at < ?), ?) ORDER BY at",
            (source.id, end, source.id, start, start),
        ).fetchall()
    samples = [(row["at"], json.loads(row["counters"])) for row in rows]
    return [(at, counters) for at, counters in samples if counters.get("server", _server(source)) == _server(source)]


def _level(name: str):
    return lambda before, now, seconds: now.get(name)


def _growth(before: dict, now: dict, name: str) -> float | None:
    if any(before.get(mark) != now.get(mark) for mark in ("started", "reset", "statement_reset")):
        return None  # another server answers at this address, or this one has begun to count anew
    if before.keys() != now.keys():
        return None  # by an older version of this program, which told queries in another way
    if before.get(name) is None or now.get(name) is None or now[name] < before[name]:
        return None  # not counted, or statements were forgotten in between
    return now[name] - before[name]


def _rate(name: str):
    def rate(before: dict, now: dict, seconds: float) -> float | None:
        growth = _growth(before, now, name)
        return None if growth is None or seconds <= 0 else growth / seconds

    return rate


def _mean(total: str, count: str):
    def mean(before: dict, now: dict, seconds: float) -> float | None:
        growth, calls = _growth(before, now, total), _growth(before, now, count)
        return None if growth is None or not calls else growth / calls

    return mean


LEVELS = {
    "tavrel_conn_count": _level("connections"),
    "tavrel_conn_active": _level("active"),
    "tavrel_conn_idle": _level("idle"),
    "node_disk_used_mb": _level("disk_mb"),
}
AVERAGES = {
    "tavrel_qps": _rate("calls"),
    "tavrel_tps": _rate("transactions"),
    "tavrel_query_rt": _mean("read_ms", "reads"),
    "tavrel_insert_rt": _mean("insert_ms", "inserts"),
}
# What is not listed here can't be measured through the database and stays empty.
METRICS = LEVELS | AVERAGES


# Longer between two measurements, nobody knows what was in between.
LONGEST_STEP = 150
# Shorter, most of what a quiet database did is the measuring itself, and a busy one has not counted its last second yet.
SHORTEST_STEP = 10


def tell_long_averages(names: list[str], samples: list[tuple[float, dict[str, Any]]], start: float) -> list[str]:
    """The first measurement of a morning gives averages of the night, which would pass for those of now."""
    measures = [AVERAGES[name] for name in names if name in AVERAGES]
    steps = [
        at - earlier
        for (earlier, before), (at, now) in pairwise(samples)
        if at >= start and any(measure(before, now, at - earlier) is not None for measure in measures)
    ]
    longest = max(steps, default=0)
    if longest <= LONGEST_STEP:
        return []
    span = f"{longest / 3600:.1f} 小时" if longest >= 3600 else f"{longest / 60:.0f} 分钟"
    return [f"速率和响应时间是自上一次测量以来的平均值，这里最长跨越 {span}。"]


def tell_forgotten(names: list[str], samples: list[tuple[float, dict[str, Any]]]) -> list[str]:
    """The database keeps so many kinds of statements, and takes the counts of the rarest away for new ones."""
    forgotten = [counters.get("forgotten") for _, counters in samples]
    is_less = any(None not in (before, now) and now > before for before, now in pairwise(forgotten))
    if not is_less or not {"tavrel_qps", "tavrel_query_rt", "tavrel_insert_rt"}.intersection(names):
        return []
    return ["语句种类超过 pg_stat_statements.max，部分语句的统计已被淘汰：QPS 可能偏低，响应时间可能不准。"]


def _point(at: float, value: str) -> dict[str, Any]:
    # With its zone: the window may be in another than this server.
    return {"Point": [datetime.fromtimestamp(at).astimezone().isoformat(timespec="seconds"), value]}


def series(key: str, samples: list[tuple[float, dict[str, Any]]], start: float) -> list[dict[str, Any]]:
    measure = METRICS.get(key)
    if measure is None:
        return []
    points = []
    before: dict[str, Any] = {}
    earlier = shown = start
    for at, counters in samples:
        if before and key in AVERAGES and at - earlier < SHORTEST_STEP:
            continue  # the next one tells it with what follows
        value = measure(before, counters, at - earlier)
        if at >= start and value is not None:
            # Also after a time of measurements that didn't tell it.
            if points and at - shown > LONGEST_STEP:
                points.append(_point((at + shown) / 2, "-"))
            points.append(_point(at, f"{value:.10g}"))
            shown = at
        before, earlier = counters, at
    return [{"Name": "master", "Role": "master", "Values": points}] if points else []
