"""Tools that read the user's data and its structure."""

import codecs
from pathlib import Path

from ..call_context import CallContext
from ..tool_registry import FLAG, TEXT, WRITES, ToolError, tool
from .busy_tables import BUSY
from .csv_rows import csv_line, read_csv
from .described_columns import ARE_THERE, HAS_RULES, describe_columns, describe_rules
from .named_tables import spellings
from .part_files import written_in_part
from .reading import read_json, read_rows

# In letters. Of a longer one, the model would get to see less of the columns.
LONGEST_QUERY = 10_000
LAST_REFRESH = "A materialized view has the rows of its last REFRESH, which may be old; the tables that its query reads have those of now."
HIDDEN_ROWS = "Row-level security may hide rows from this user. Say so with each count and sum: it is of the visible rows only."
OWN_SCHEMAS = "('pg_catalog', 'information_schema', 'pg_toast', 'ag_catalog', 'ontology_graph')"


@tool("执行只读 SQL 查询，返回 JSON 行数组", query={**TEXT, "description": "一条 SELECT 语句"})
def execute_select_sql(context: CallContext, query: str) -> str:
    return read_json(context, query)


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


# What stands behind a table's rows. A view reads its tables as its owner does, who may see all rows; some do so as the
# one who asks. Older servers, whose tables have no such policies, can't run this.
BEHIND = """
WITH RECURSIVE read AS (SELECT $1::oid AS id, true AS as_user
  UNION SELECT d.refobjid, concat(v.reloptions) ~* 'security_invoker=(t|on|y|1)' FROM read JOIN pg_class v ON v.oid = id AND v.relkind = 'v'
    JOIN pg_rewrite r ON r.ev_class = id JOIN pg_depend d ON d.objid = r.oid AND d.classid = 'pg_rewrite'::regclass AND d.refclassid = 'pg_class'::regclass)
SELECT bool_or(as_user AND row_security_active(id)) AS is_filtered, bool_or(relkind = 'm') AS is_materialized
FROM read JOIN pg_class ON oid = id
"""


@tool("查看表结构：列、类型、注释、主键、外键和索引，以及语义模型为该表定义的指标和过滤条件", table_name={**TEXT, "description": "表名，可带 schema"})
def describe_table(context: CallContext, table_name: str) -> dict:
    found = read_rows(
        context,
        f"WITH {BUSY} SELECT c.oid::int8 AS id, n.nspname AS schema, c.relname AS table, obj_description(c.oid, 'pg_class') AS comment,"
        " c.relkind = 'm' AS is_materialized, to_json(c) ->> 'relrowsecurity' = CASE c.relkind WHEN 'v' THEN 'false' ELSE 'true' END AS needs_look_behind,"
        f" c.oid IN (SELECT id FROM busy) AS is_busy, {ARE_THERE} AS is_described, {HAS_RULES} AS has_rules,"
        # Reading it waits for the tables that the view reads.
        " CASE WHEN c.relkind IN ('v', 'm') AND NOT EXISTS (SELECT FROM busy) THEN pg_get_viewdef(c.oid, true) END AS query"
        " FROM pg_class c JOIN pg_namespace n ON n.oid = c.relnamespace"
        " WHERE c.relkind IN ('r', 'p', 'v', 'm', 'f') AND ("
        " n.nspname || '.' || c.relname IN ($1, $2) OR c.relname IN ($1, $2))"
        f" ORDER BY n.nspname || '.' || c.relname = $1 DESC, pg_table_is_visible(c.oid) DESC, n.nspname IN {OWN_SCHEMAS}, 2",
        spellings(table_name),
    )
    if not found:
        raise ToolError(f"Table {table_name} does not exist; list_tables shows what there is.")
    table, *others = found
    behind = read_rows(context, BEHIND, (table["id"],))[0] if table["needs_look_behind"] else {}
    default, index = "pg_get_expr(d.adbin, d.adrelid)", "pg_get_indexdef(indexrelid)"
    if table["is_busy"]:
        default, index = "NULL", "indexrelid::regclass::text"
    columns = read_rows(
        context,
        "SELECT a.attname AS name, format_type(a.atttypid, a.atttypmod) AS type, NOT a.attnotnull AS nullable,"
        # An INSERT may not name these; older servers have none.
        " concat(to_json(a) ->> 'attidentity', to_json(a) ->> 'attgenerated') IN ('a', 's', 'v') AS always_generated,"
        f" {default} AS default, col_description(a.attrelid, a.attnum) AS comment,"
        " coalesce((SELECT bool_or(a.attnum = ANY (i.indkey)) FROM pg_index i WHERE i.indrelid = a.attrelid AND i.indisprimary), false) AS primary_key,"
        " NOT (has_column_privilege(a.attrelid, a.attnum, 'SELECT')"
        " AND has_schema_privilege((SELECT relnamespace FROM pg_class WHERE oid = a.attrelid), 'USAGE')) AS not_readable"
        " FROM pg_attribute a LEFT JOIN pg_attrdef d ON d.adrelid = a.attrelid AND d.adnum = a.attnum"
        " WHERE a.attrelid = $1::oid AND a.attnum > 0 AND NOT a.attisdropped ORDER BY a.attnum",
        (table["id"],),
    )
    indexes = read_rows(
        context,
        # One whose making was broken off or goes on keeps nothing unique, and helps no query.
        f"SELECT {index} || CASE WHEN indisvalid THEN '' ELSE ' INVALID' END AS definition FROM pg_index WHERE indrelid = $1::oid ORDER BY 1",
        (table["id"],),
    )
    foreign_keys = read_rows(
        context,
        "SELECT conrelid = $1::oid AS own, conrelid::regclass::text AS table, pg_get_constraintdef(oid) AS definition"
        " FROM pg_constraint WHERE contype = 'f' AND conislocal AND $1::oid IN (conrelid, confrelid) ORDER BY 2, 3",
        (table["id"],),
    )
    described = describe_columns(context, table["table"], table["schema"]) if table["is_described"] else {}
    for column in columns:
        if column["not_readable"]:
            # Whoever wrote the models may read more.
            described.get(column["name"], {}).pop("sample_values", None)
    names = {column["name"] for column in columns}
    # A single name is that of a column which the table no longer has.
    calculated = [{"expr": expr} | what for expr, what in described.items() if expr and expr not in names and not expr.isidentifier()]
    return {
        "schema": table["schema"],
        "table": table["table"],
        # Whoever gave no schema may have meant one of these.
        **({"same_name": [f"{each['schema']}.{each['table']}" for each in others]} if others else {}),
        **({"note": "Another session has locked it: defaults and the definitions of its indexes can't be read now."} if table["is_busy"] else {}),
        **({"hidden_rows": HIDDEN_ROWS} if behind.get("is_filtered") else {}),
        "comment": table["comment"],
        **({"as_of": LAST_REFRESH} if table["is_materialized"] or behind.get("is_materialized") else {}),
        # What a view leaves out or mixes up, its columns don't tell.
        **({"query": table["query"][:LONGEST_QUERY]} if table["query"] else {}),
        # Without what a column doesn't have: of a wide table, the model would not get to see them all.
        "columns": [
            {key: value for key, value in (column | described.get(column["name"], {})).items() if value not in (None, False)}
            for column in columns
        ],
        **({"calculated": [{key: value for key, value in each.items() if value is not None} for each in calculated]} if calculated else {}),
        **(describe_rules(context, table["table"], table["schema"]) if table["has_rules"] else {}),
        "foreign_keys": [key["definition"] for key in foreign_keys if key["own"]],
        "referenced_by": [f"{key['table']}: {key['definition']}" for key in foreign_keys if not key["own"]],
        "indexes": [index["definition"] for index in indexes],
    }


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
    try:
        with written_in_part(target, context.folder) as part:
            with open(part, "wb") as file, read_csv(context, query) as (columns, lines):
                # Excel takes a file without the mark for one in the system's own encoding.
                file.write(codecs.BOM_UTF8 + csv_line([name.encode() for name in columns]))
                for line in lines:
                    file.write(line)
                    count += 1
            # Another export may have taken the name meanwhile.
            _keep_existing(target, replace)
    except OSError as error:
        raise ToolError(f"{target} can't be written: {error.strerror}") from None
    return {"file_path": str(target), "rows": count, "columns": columns}


@tool("查看查询的执行计划", query=TEXT, analyze={**FLAG, "description": "实际执行查询并统计耗时"})
def explain_query(context: CallContext, query: str, analyze: bool = False) -> str:
    options = "(ANALYZE, BUFFERS)" if analyze else "(VERBOSE)"
    lines = read_rows(context, query, prefix=f"EXPLAIN {options} ")
    return "\n".join(str(next(iter(line.values()))) for line in lines)
