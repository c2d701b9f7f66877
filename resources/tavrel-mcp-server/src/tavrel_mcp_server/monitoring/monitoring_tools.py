"""Tools that show each data source as one running instance."""

import time
from concurrent.futures import ThreadPoolExecutor
from dataclasses import replace
from datetime import datetime

from ..call_context import CallContext
from ..config_file import DataSource, clear_name
from ..database.reading import read_json, read_rows
from ..diagnostics.activity_tools import HIDDEN, NO_STATEMENT_STATISTICS, find_statement_statistics, statement, tell_hidden, tell_replica
from ..tool_registry import INTEGER, TEXT, ToolError, tool
from .samples import METRICS, read_samples, series, take_sample, tell_forgotten, tell_long_averages

# In an incident, one server that hangs must not keep the others and what was measured before from whoever looks.
MOST_SECONDS = 20


def _on(context: CallContext, instance_id: str) -> CallContext:
    """The context of the instance that a call names, or of the session's; its database is the instance's own."""
    context = replace(context, most_seconds=MOST_SECONDS)
    if not instance_id:
        return context
    if all(source.id != instance_id for source in context.settings.data_sources):
        raise ToolError(f"Instance {instance_id} does not exist; list_instances shows what there is.")
    return replace(context, data_source_id=instance_id, database_argument=None)


def _describe(context: CallContext, source: DataSource) -> dict[str, str]:
    answer = {
        "DBInstanceId": source.id,
        "DBInstanceDescription": clear_name(source, context.settings.data_sources),
        "DBInstanceStatus": "Running",
        "DBInstanceMode": "single node",
        "RegionId": source.region,
        # By it an agent tells which data source a project's own settings lead to.
        "ConnectionString": f"{source.host}:{source.port}/{source.database}",
        "EngineVersion": "",
    }
    try:
        query = "SELECT current_setting('server_version') AS version, pg_is_in_recovery() AS is_replica"
        found = read_rows(_on(context, source.id), query)[0]
        return answer | {"EngineVersion": found["version"]} | ({"DBInstanceMode": "read replica"} if found["is_replica"] else {})
    except ToolError as error:
        # A renamed database, a full pool or a changed password is no server that is down.
        return answer | {"DBInstanceStatus": "Unreachable", "Reason": str(error)}


@tool("列出实例")
def list_instances(context: CallContext) -> dict:
    sources = context.settings.data_sources
    with ThreadPoolExecutor(max_workers=8) as pool:
        return {"Items": list(pool.map(lambda source: _describe(context, source), sources))}


@tool("查看实例信息", instance_id=TEXT)
def get_instance_info(context: CallContext, instance_id: str = "") -> dict:
    source = _on(context, instance_id).data_source()
    return _describe(context, source)


def _local_time(text: str, name: str) -> float:
    try:
        return datetime.fromisoformat(text).timestamp()
    except ValueError:
        raise ToolError(f"{name} must look like 2026-08-31T19:30.") from None


@tool(
    "查看实例的监控指标时间序列",
    key={**TEXT, "description": f"指标名，逗号分隔：{', '.join(METRICS)}"},
    instance_id=TEXT,
    minutes={**INTEGER, "description": "最近多少分钟，默认 30"},
    start_time={**TEXT, "description": "时段开始，写明用户时区的偏移：2026-08-31T19:30+08:00"},
    end_time={**TEXT, "description": "时段结束，写法相同"},
)
def get_instance_metrics(
    context: CallContext, key: str, instance_id: str = "", minutes: float = 30, start_time: str = "", end_time: str = ""
) -> dict:
    names = [name.strip() for name in key.split(",") if name.strip()]
    missing = [name for name in names if name not in METRICS]
    note = f"Not measured here: {', '.join(missing)}. There are: {', '.join(METRICS)}."
    if missing == names:
        raise ToolError(note)
    instance = _on(context, instance_id)
    failure: ToolError | None = None
    try:
        unseen = take_sample(instance)
    except ToolError as error:
        failure = error
        unseen = [f"现在无法测量：{error}"]
    end = _local_time(end_time, "end_time") + 60 if end_time else time.time()
    start = _local_time(start_time, "start_time") if start_time else end - float(minutes) * 60
    samples = read_samples(context.folder, instance.data_source(), start, end)
    # What led to a full pool or a crash was measured before it.
    if failure and all(at < start for at, _ in samples):
        raise failure
    unseen += tell_long_averages(names, samples, start) + tell_forgotten(names, samples)
    answer = {"PerformanceKeys": [{"Name": name, "Series": series(name, samples, start)} for name in names]}
    return answer | ({"note": note} if missing else {}) | ({"unseen": unseen} if unseen else {})


@tool("查看实例各节点的健康状态", instance_id=TEXT)
def get_diagnosis_summary(context: CallContext, instance_id: str = "") -> dict:
    instance = _on(context, instance_id)
    instance.data_source()
    try:
        read_rows(instance, "SELECT 1 AS alive")
        status = {"NodeStatus": "UP"}
    except ToolError as error:
        status = {"NodeStatus": "DOWN", "Reason": str(error)}
    return {"Items": [{"NodeType": "master", **status}]}


@tool("查看慢 SQL 记录", instance_id=TEXT, limit={**INTEGER, "description": "最多列出多少条，按最长耗时排序，默认 50"})
def get_slow_sql_records(context: CallContext, instance_id: str = "", limit: int = 50) -> str:
    instance = _on(context, instance_id)
    statistics = find_statement_statistics(instance)
    if statistics is None:
        return NO_STATEMENT_STATISTICS
    rows = read_json(
        instance,
        f"SELECT d.datname AS database, u.rolname AS user, {statement('s.query')} AS query, s.calls,"
        " round(s.max_exec_time::numeric, 1)::float8 AS max_ms, round(s.mean_exec_time::numeric, 1)::float8 AS mean_ms"
        f" FROM {statistics} s LEFT JOIN pg_database d ON d.oid = s.dbid LEFT JOIN pg_roles u ON u.oid = s.userid"
        f" WHERE ({HIDDEN}) IS NOT TRUE ORDER BY s.max_exec_time DESC LIMIT $1::int",
        (int(limit),),
    )
    notes = tell_hidden(instance, "statements", f"{statistics} s"), tell_replica(instance)
    return "\n".join(filter(None, (rows, *notes)))
