/** Has the agent add the tables that the graph still lacks. */
const PHASE2_CONTINUE_PROMPT = `你在构建 Ontology 时还有一些表未处理(图谱中没有 Table 节点)。请按以下步骤补全:

1. 用 execute_select_sql 列出数据库中的所有表:
   SELECT table_schema, table_name FROM information_schema.tables WHERE table_type = 'BASE TABLE' AND table_schema NOT LIKE 'pg\\_%' AND table_schema NOT LIKE 'gp\\_%' AND table_schema NOT LIKE 'tavrel\\_%' AND table_schema NOT LIKE 'IMV\\_%' AND table_schema NOT IN ('information_schema', 'ag_catalog', 'semantic', 'hint_plan', 'pgsearch', 'tavreladmin', 'ontology_graph', 'imv_delta') AND (table_schema, table_name) NOT IN (SELECT nspname, relname FROM pg_class JOIN pg_namespace n ON n.oid = relnamespace WHERE relispartition) ORDER BY 1, 2 LIMIT 100000
2. 用 execute_select_sql 列出图谱中已有的 Table 节点:
   SELECT * FROM ag_catalog.cypher('ontology_graph', $$ MATCH (t:Table) RETURN t.name AS name, t.schema AS schema $$) AS (name ag_catalog.agtype, schema ag_catalog.agtype) LIMIT 100000
3. 对比两个列表,找出图谱中缺少的表。
4. 每批处理 5 到 10 张缺少的表:
   - 读取列定义: SELECT c.column_name, c.data_type, col_description(to_regclass(format('%I.%I', c.table_schema, c.table_name)), c.ordinal_position::int) AS comment FROM information_schema.columns c WHERE c.table_schema = '<schema>' AND c.table_name = '<table>' ORDER BY c.ordinal_position
   - 推断业务域和业务概念。
   - 对每张表调用 write_table_node; 有概念时调用 write_concept 和 write_concept_mapping; 表之间有关联时调用 write_join_edge。
5. 全部处理后重复步骤 1 到 3,确认没有缺少的表。`

/** The session may have been made for another task, or have lost its instructions when the app was restarted. */
export function composeContinuePrompt(database: string): string {
  // Without a database name the prompt goes out as it is, with no line about a target.
  if (!database) return PHASE2_CONTINUE_PROMPT
  // Quoting as JSON puts the name in double quotes and escapes quotes, backslashes and line breaks
  // inside it, so `a"b` becomes `"a\"b"` and the name can't run over into the sentence around it.
  const name = JSON.stringify(database)
  // The name appears twice: once as the target, and once as the exact argument for the tool calls.
  // The steps above name no database themselves, so this last line is what ties them to one.
  return `${PHASE2_CONTINUE_PROMPT}\n\n目标数据库: ${name}。每次调用 tavrel 工具都必须传 database=${name}。`
}
