"""Tools that read the user's data and its structure."""

import codecs
import re
from pathlib import Path

from ..call_context import CallContext
from ..tool_registry import FLAG, TEXT, WRITES, ToolError, tool
from .csv_rows import csv_line, read_csv
from .described_table import describe
from .own_schemas import OWN_SCHEMAS
from .part_files import written_in_part
from .reading import read_json, read_rows


# Ids, rooms and marks, of which Excel makes numbers with 15 digits and none of the zeros in front, or days. Where 12E3 is
# a number, databases write 12000 or 1.2e+04.
CHANGED_BY_EXCEL = re.compile(rb'(?:^|,)"?(?:0\d+|\d{16,}|\d+[eE]\d+|\d\d?[-/]\d\d?)"?(?=[,\r\n]|$)')
EXCEL_NOTE = (
    "Opened by a double click, Excel changes values in this file: it keeps 15 digits of a number, and no zeros in front,"
    " and makes days of texts such as 3-1 and 1/2, and 12000 of 12E3."
    " Tell the user to import it there (Data > From Text/CSV) with these columns as text."
)
DECIMALS = re.compile(rb'(?:^|,)"?-?\d+\.\d+"?(?=[,\r\n]|$)')
DECIMALS_NOTE = (
    "In countries with a decimal comma, spreadsheets misread this file's decimals:"
    " they make 1234 of 1.234, and of 54.50 a text, which their sums leave out."
    " Tell users there to import it with English (USA) as its language."
)


def _tell_usual_limits(context: CallContext, query: str, answer: str) -> str:
    """Who asks which limits a database sets would take those of this connection for them."""
    if not re.search(r"\bshow\b|setting", query, re.I) or not re.search("(statement|lock)_timeout", query + answer):
        return ""
    limits = read_rows(context, "SELECT name, reset_val FROM pg_settings WHERE name IN ('statement_timeout', 'lock_timeout') ORDER BY name DESC")
    usual = " and ".join(f"{limit['name']} is {limit['reset_val']} ms" for limit in limits)
    return f"\nThis connection sets limits of its own. Without them, {usual}; 0 means no limit."


@tool("执行只读 SQL 查询，返回 JSON 行数组", query={**TEXT, "description": "一条 SELECT 语句"})
def execute_select_sql(context: CallContext, query: str) -> str:
    answer = read_json(context, query, tells_lag=True)
    return answer + _tell_usual_limits(context, query, answer)


@tool("列出可访问的数据库")
def list_databases(context: CallContext) -> str:
    return read_json(
        context,
        "SELECT datname AS database, pg_size_pretty(pg_database_size(oid)) AS size FROM pg_database"
        " WHERE datallowconn AND NOT datistemplate AND has_database_privilege(datname, 'CONNECT') ORDER BY datname",
    )


@tool("列出表和视图", schema={**TEXT, "description": "只列出该 schema"}, keyword={**TEXT, "description": "按名称或注释过滤"})
def list_tables(context: CallContext, schema: str = "", keyword: str = "") -> str:
    return read_json(
        context,
        "SELECT n.nspname AS schema, c.relname AS table,"
        " CASE c.relkind WHEN 'v' THEN 'view' WHEN 'm' THEN 'materialized view' WHEN 'f' THEN 'foreign table' ELSE 'table' END AS kind,"
        # A table in partitions has no rows of its own.
        " CASE WHEN c.relkind = 'p' THEN (SELECT CASE WHEN min(p.reltuples) >= 0 AND bool_and(p.relkind <> 'p')"
        " THEN sum(p.reltuples::float8)::bigint END FROM pg_inherits i JOIN pg_class p ON p.oid = i.inhrelid WHERE i.inhparent = c.oid)"
        " WHEN c.reltuples >= 0 THEN c.reltuples::bigint END AS estimated_rows,"
        " obj_description(c.oid, 'pg_class') AS comment"
        " FROM pg_class c JOIN pg_namespace n ON n.oid = c.relnamespace"
        f" WHERE c.relkind IN ('r', 'p', 'v', 'm', 'f') AND NOT c.relispartition AND n.nspname NOT IN {OWN_SCHEMAS}"
        " AND n.nspname NOT LIKE 'pg\\_temp%' AND ($1 = '' OR n.nspname = $1)"
        " AND ($2 = '' OR strpos(lower(c.relname), lower($2)) > 0"
        " OR strpos(lower(coalesce(obj_description(c.oid, 'pg_class'), '')), lower($2)) > 0)"
        " ORDER BY 1, 2",
        (schema, keyword),
    )


@tool("查看表结构：列、类型、注释、主键、外键和索引，以及语义模型为该表定义的指标和过滤条件", table_name={**TEXT, "description": "表名，可带 schema"})
def describe_table(context: CallContext, table_name: str) -> dict:
    return describe(context, table_name)


def _keep_existing(target: Path, replace: bool) -> None:
    """Somebody may have sent it on or changed it, and earlier answers name it as their own."""
    if replace is not True and target.exists():
        raise ToolError(
            f"{target} is there already. Choose another name, or set replace to true if the user wants this very file replaced."
        )


@tool(
    "执行只读查询并把全部结果写入 CSV 文件（带 BOM 的 UTF-8，Python 用 utf-8-sig 读取），返回行数和列名", WRITES,
    query=TEXT,
    file_path={**TEXT, "description": "CSV 文件的绝对路径，或会话数据文件夹中的文件名"},
    replace={**FLAG, "description": "替换已有的同名文件；仅当用户要求替换这个文件时使用"},
)
def query_to_csv(context: CallContext, query: str, file_path: str, replace: bool = False) -> dict:
    target = Path(file_path).expanduser()
    if not target.is_absolute():
        raise ToolError("file_path must be an absolute path.")
    _keep_existing(target, replace)
    count = 0
    notes = {CHANGED_BY_EXCEL: EXCEL_NOTE, DECIMALS: DECIMALS_NOTE}
    found: list[str] = []
    try:
        with written_in_part(target, context.folder) as part:
            with open(part, "wb") as file, read_csv(context, query) as (columns, lines):
                # Excel takes a file without the mark for one in the system's own encoding.
                file.write(codecs.BOM_UTF8 + csv_line([name.encode() for name in columns]))
                for line in lines:
                    file.write(line)
                    count += 1
                    found += [notes.pop(pattern) for pattern in [*notes] if pattern.search(line)]
            # Another export may have taken the name meanwhile.
            _keep_existing(target, replace)
    except OSError as error:
        raise ToolError(f"{target} can't be written: {error.strerror}") from None
    return {"file_path": str(target), "rows": count, "columns": columns, **({"note": " ".join(found)} if found else {})}


@tool("查看查询的执行计划", query=TEXT, analyze={**FLAG, "description": "实际执行查询并统计耗时"})
def explain_query(context: CallContext, query: str, analyze: bool = False) -> str:
    options = "(ANALYZE, BUFFERS)" if analyze else "(VERBOSE)"
    lines = read_rows(context, query, prefix=f"EXPLAIN {options} ")
    return "\n".join(str(next(iter(line.values()))) for line in lines)
