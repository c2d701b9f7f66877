/** What is kept of a semantic model: one row a model, its views, and profiles of the data that it describes. */
const TABLES = [
  `CREATE TABLE IF NOT EXISTS semantic.views (
  view_name TEXT PRIMARY KEY,
  description TEXT,
  synonyms TEXT[],
  definition JSONB NOT NULL,
  yaml_source TEXT,
  yaml_hash TEXT,
  created_at TIMESTAMPTZ DEFAULT now(),
  updated_at TIMESTAMPTZ DEFAULT now(),
  owner TEXT DEFAULT current_user
) USING heap`,
  `COMMENT ON TABLE semantic.views IS 'Semantic view definitions, JSONB + YAML source'`,
  `COMMENT ON COLUMN semantic.views.view_name IS 'Unique semantic view identifier'`,
  `COMMENT ON COLUMN semantic.views.definition IS 'Structured JSON from YAML, for JSONB queries'`,
  `COMMENT ON COLUMN semantic.views.yaml_source IS 'Original YAML text for round-trip export'`,
  `COMMENT ON COLUMN semantic.views.yaml_hash IS 'MD5 hash of YAML text for sync comparison'`,
  `CREATE INDEX IF NOT EXISTS idx_semantic_views_definition_gin
ON semantic.views USING gin (definition jsonb_path_ops)`,
  `CREATE INDEX IF NOT EXISTS idx_semantic_views_table_names
ON semantic.views USING gin ((definition->'tables') jsonb_path_ops)`,
  // Refused where views of the user's own read them; then they stay as they are.
  `DROP TABLE IF EXISTS semantic.column_profiles CASCADE`,
  `CREATE TABLE IF NOT EXISTS semantic.column_profiles (
  table_name TEXT NOT NULL,
  column_name TEXT NOT NULL,
  profile JSONB NOT NULL,
  profiled_at TIMESTAMPTZ NOT NULL DEFAULT now(),
  PRIMARY KEY (table_name, column_name)
) USING heap`,
  `CREATE INDEX IF NOT EXISTS idx_column_profiles_gin
ON semantic.column_profiles USING gin (profile jsonb_path_ops)`,
  `DROP TABLE IF EXISTS semantic.table_profiles CASCADE`,
  `CREATE TABLE IF NOT EXISTS semantic.table_profiles (
  table_name TEXT NOT NULL PRIMARY KEY,
  profile JSONB NOT NULL,
  profiled_at TIMESTAMPTZ NOT NULL DEFAULT now()
) USING heap`,
]

/** A list that a model leaves empty is no list in its JSON; one such model must not break the view for all. */
export const elements = (list: string) =>
  `jsonb_array_elements(CASE jsonb_typeof(${list}) WHEN 'array' THEN ${list} END)`

/**
 * One row for each table of each model: a model with three tables gives three rows, one whose list
 * is empty or no array gives none. The function may read `v` because Postgres treats a function in
 * FROM as lateral. The aliases `v` and `t` are fixed, as the fragments below and the views refer
 * to them by name.
 */
const VIEWS_TABLES = `semantic.views v CROSS JOIN ${elements("v.definition->'tables'")} AS t`

/**
 * Goes one level deeper, to one row for each entry of a list within a table. A table with two
 * dimensions and no facts has two rows in `list_dimensions` and none in `list_facts`. `name`
 * becomes the alias of the entry, so it can't be `v` or `t`.
 */
const inTables = (list: string, name: string) =>
  `${VIEWS_TABLES} CROSS JOIN ${elements(`t->'${list}'`)} AS ${name}`

/**
 * The table in the database, as against `t->>'name'`, which is the name the model gives it. It is
 * pasted without parentheses: the arrows bind tighter than `=`, so comparisons read it whole.
 */
const BASE_TABLE = "t->'base_table'->>'table'"
/**
 * NULL where a model names no schema. `concat_ws` skips a NULL, so the key in `joinProfiles` is
 * then the bare table name, and `p` and `q` find the same row; with `sales` and `orders` it is
 * 'sales.orders'.
 */
const BASE_SCHEMA = "t->'base_table'->>'schema'"

/** Of tables that share their name, each has its profiles under `schema.table`. */
const joinProfiles = (profiles: string, schema: string, table: string, alsoBy = '') => `
  LEFT JOIN semantic.${profiles} p ON p.table_name = ${table}${alsoBy && ` AND p.${alsoBy}`}
  LEFT JOIN semantic.${profiles} q ON q.table_name = concat_ws('.', ${schema}, ${table})${alsoBy && ` AND q.${alsoBy}`}`
/**
 * The row with the schema goes before the bare one. With profiles under 'sales.orders' and
 * 'orders', the table in `sales` gets the first, and an `orders` in `crm` falls back to the
 * second. Without either it is NULL. Both joins go by the full primary key of the profiles, so
 * they add no rows.
 */
const PROFILE = 'coalesce(q.profile, p.profile)'
/**
 * Keeps the order of `PROFILE`. As both columns are NOT NULL in the profile tables, the two
 * expressions settle on the same row, and the time belongs to the profile shown beside it.
 */
const PROFILED_AT = 'coalesce(q.profiled_at, p.profiled_at)'

/**
 * One branch of the union in `list_all_columns`. A union matches columns by position and takes
 * their names from the first branch, so each call has to pass its five `fields` in the same order:
 * aggregate, enum, time, samples, access. The dimensions come first and give names and types;
 * later branches can then pass a bare NULL. `table_schema` is there for the join of the profiles
 * outside. That join compares `expr` with the profiled column's name, so a computed expression is
 * looked up under its whole text.
 */
const describedColumns = (list: string, role: string, fields: string[]) => `SELECT
  v.view_name, ${BASE_TABLE} AS table_name, ${BASE_SCHEMA} AS table_schema,
  t->>'business_domain' AS business_domain, c->>'name' AS column_display_name, c->>'expr' AS column_name,
  '${role}'::text AS column_role, c->>'description' AS description, c->'synonyms' AS synonyms,
  ${fields.join(', ')}
FROM ${inTables(list, 'c')}`

/** In the order in which they are made. */
const VIEWS: Record<string, string> = {
  list_views: `SELECT view_name, description, synonyms, pg_column_size(definition) AS jsonb_size,
  coalesce(length(yaml_source), 0) AS yaml_size, yaml_hash, updated_at, owner
FROM semantic.views ORDER BY view_name`,

  list_tables: `SELECT v.view_name, ${BASE_TABLE} AS table_name, t->>'name' AS display_name,
  t->>'description' AS description, t->>'business_domain' AS business_domain,
  ${BASE_SCHEMA} AS base_schema, ${BASE_TABLE} AS base_table, t->>'ap_layer' AS ap_layer,
  t->>'is_sensitive' AS is_sensitive, t->'synonyms' AS synonyms,
  ${PROFILE} AS table_profile, ${PROFILED_AT} AS table_profiled_at
FROM ${VIEWS_TABLES} ${joinProfiles('table_profiles', BASE_SCHEMA, BASE_TABLE)}`,

  list_dimensions: `SELECT v.view_name, ${BASE_TABLE} AS table_name, t->>'name' AS table_display_name,
  d->>'name' AS dimension_name, d->>'description' AS description, d->>'expr' AS expr, d->'synonyms' AS synonyms,
  coalesce(d->>'is_time', 'false') AS is_time, coalesce(d->>'is_enum', 'false') AS is_enum
FROM ${inTables('dimensions', 'd')}`,

  list_facts: `SELECT v.view_name, ${BASE_TABLE} AS table_name, t->>'name' AS table_display_name,
  f->>'name' AS fact_name, f->>'description' AS description, f->>'expr' AS expr, f->'synonyms' AS synonyms,
  coalesce(f->>'agg_default', 'sum') AS agg_default
FROM ${inTables('facts', 'f')}`,

  list_metrics: `SELECT v.view_name, ${BASE_TABLE} AS table_name, t->>'name' AS table_display_name,
  t->>'business_domain' AS business_domain, m->>'name' AS metric_name, m->>'description' AS description,
  m->>'expr' AS sql_expression, coalesce(m->>'metric_type', 'simple') AS metric_type, m->>'ai_hints' AS ai_hints
FROM ${inTables('metrics', 'm')}
UNION ALL
SELECT v.view_name, NULL::text, v.definition->>'name', v.definition->>'name', m->>'name', m->>'description',
  m->>'expr', coalesce(m->>'metric_type', 'simple'), m->>'ai_hints'
FROM semantic.views v CROSS JOIN ${elements("v.definition->'metrics'")} AS m`,

  list_filters: `SELECT v.view_name, t->>'name' AS table_name, f->>'name' AS filter_name,
  f->>'description' AS description, f->>'expr' AS expr
FROM ${inTables('filters', 'f')}`,

  list_relationships: `SELECT v.view_name, r->>'name' AS rel_name, r->>'left_table' AS left_table,
  r->>'right_table' AS right_table, coalesce(r->>'join_type', 'LEFT') AS join_type,
  coalesce(r->>'relationship_type', 'many_to_one') AS relationship_type
FROM semantic.views v CROSS JOIN ${elements("v.definition->'relationships'")} AS r`,

  list_relationship_columns: `SELECT v.view_name, r->>'name' AS rel_name, r->>'left_table' AS left_table,
  c->>'left_column' AS left_column, r->>'right_table' AS right_table, c->>'right_column' AS right_column,
  coalesce(r->>'join_type', 'LEFT') AS join_type
FROM semantic.views v CROSS JOIN ${elements("v.definition->'relationships'")} AS r
  CROSS JOIN ${elements("r->'relationship_columns'")} AS c`,

  list_all_columns: `SELECT c.*, ${PROFILE} AS data_profile, ${PROFILED_AT} AS profiled_at
FROM (
${[
  describedColumns('dimensions', 'dimension', [
    'NULL::text AS agg_default',
    "coalesce(c->>'is_enum', 'false') AS is_enum",
    "coalesce(c->>'is_time', 'false') AS is_time",
    "c->'sample_values' AS sample_values",
    'NULL::text AS access_modifier',
  ]),
  describedColumns('facts', 'fact', [
    "coalesce(c->>'agg_default', 'sum')",
    'NULL',
    'NULL',
    'NULL',
    "coalesce(c->>'access_modifier', 'public_access')",
  ]),
  describedColumns('primary_key', 'identifier', ['NULL', 'NULL', 'NULL', 'NULL', 'NULL']),
].join('\nUNION ALL\n')}
) c ${joinProfiles('column_profiles', 'c.table_schema', 'c.table_name', 'column_name = c.column_name')}`,

  list_verified_queries: `SELECT v.view_name, q->>'name' AS query_name, q->>'question' AS question, q->>'sql' AS sql
FROM semantic.views v CROSS JOIN ${elements("v.definition->'verified_queries'")} AS q`,

  list_derived_metrics: `SELECT v.view_name, m->>'name' AS metric_name, m->>'description' AS description,
  m->>'expr' AS expr, coalesce(m->>'metric_type', 'derived') AS metric_type
FROM semantic.views v CROSS JOIN ${elements("v.definition->'metrics'")} AS m`,
}

/**
 * `find_by_table` takes either name of a table, that in the database or that in the model.
 * `find_by_synonym` searches the JSON text of the synonyms regardless of case, so a part of a word
 * is enough, and `%` or `_` in the keyword act as wildcards. Its left joins keep a table that has
 * dimensions but no facts, which a cross join would drop. Postgres refuses to replace a function
 * whose result columns differ, so changing those needs a DROP before it.
 */
const FUNCTIONS = [
  `CREATE OR REPLACE FUNCTION semantic.find_by_table(p_table_name TEXT)
RETURNS TABLE (view_name TEXT, table_name TEXT, base_schema TEXT, base_table TEXT) LANGUAGE sql STABLE AS $$
SELECT v.view_name, t->>'name', t->'base_table'->>'schema', ${BASE_TABLE}
FROM ${VIEWS_TABLES}
WHERE p_table_name IN (${BASE_TABLE}, t->>'name')
$$`,
  `CREATE OR REPLACE FUNCTION semantic.find_by_synonym(p_keyword TEXT)
RETURNS TABLE (view_name TEXT, table_name TEXT, column_name TEXT, synonyms TEXT) LANGUAGE sql STABLE AS $$
SELECT v.view_name, t->>'name', coalesce(d->>'name', f->>'name', ''),
  coalesce((d->'synonyms')::text, (f->'synonyms')::text, '')
FROM ${VIEWS_TABLES}
  LEFT JOIN ${elements("t->'dimensions'")} AS d ON true
  LEFT JOIN ${elements("t->'facts'")} AS f ON true
WHERE (d->'synonyms')::text ILIKE '%' || p_keyword || '%'
  OR (f->'synonyms')::text ILIKE '%' || p_keyword || '%'
  OR (t->'synonyms')::text ILIKE '%' || p_keyword || '%'
$$`,
]

/**
 * Creation, grants and the check for an unprepared database all go by this list, so a view added
 * to `VIEWS` gets all three, and databases prepared earlier count as unprepared until they are
 * initialized again. Replacing a view lets Postgres add columns at its end, but not rename,
 * reorder or remove them. `list_tables` and `list_all_columns` are made anew instead when the
 * cascading drops of the profile tables have taken them away.
 */
const VIEW_NAMES = Object.keys(VIEWS)

/** Each runs alone and in this order. Running them again keeps the models, and empties the profiles. */
export const SEMANTIC_INIT_SQL: readonly string[] = [
  ...TABLES,
  ...VIEW_NAMES.map((name) => `CREATE OR REPLACE VIEW semantic.${name} AS\n${VIEWS[name]}`),
  ...FUNCTIONS,
  'GRANT USAGE ON SCHEMA semantic TO PUBLIC',
  'GRANT SELECT ON semantic.views TO PUBLIC',
  'GRANT EXECUTE ON FUNCTION semantic.find_by_table(TEXT) TO PUBLIC',
  'GRANT EXECUTE ON FUNCTION semantic.find_by_synonym(TEXT) TO PUBLIC',
  ...VIEW_NAMES.map((name) => `GRANT SELECT ON semantic.${name} TO PUBLIC`),
  'GRANT SELECT ON semantic.column_profiles TO PUBLIC',
  'GRANT SELECT ON semantic.table_profiles TO PUBLIC',
]

/** Whether some of it is missing, as when the preparation was broken off: its last statement grants something for the first time. */
export const IS_UNPREPARED = `(${VIEW_NAMES.map((name) => `to_regclass('semantic.${name}') IS NULL`).join(' OR ')}
OR EXISTS (SELECT FROM pg_class WHERE oid = to_regclass('semantic.table_profiles') AND relacl IS NULL))`

/**
 * Registered before the edge labels. The initialization counts how many names of both lists the
 * graph has and compares that with their joint length, now 7 + 11 = 18. A name must therefore
 * stand in one list and once: a repeated one would be found once but expected twice, and the count
 * would never be reached.
 */
export const VERTEX_LABELS = ['Domain', 'Table', 'Column', 'Concept', 'Metric', 'BusinessLogic', 'Query']

/**
 * Queries use these names as spelled here, such as `JOINS` between two tables and `IN_DOMAIN` from
 * a table to its domain, so a new spelling has to be carried into them. A label added here is
 * registered at the next initialization, but doesn't by itself make `IS_UNPREPARED` true, which
 * looks at views and a grant.
 */
export const EDGE_LABELS = [
  'BELONGS_TO_DOMAIN',
  'DEFINED_BY',
  'MAPS_TO_CONCEPT',
  'IN_DOMAIN',
  'HAS_COLUMN',
  'JOINS',
  'APPLIES_TO',
  'USES_COLUMN',
  'JOIN_HINT_OF',
  'REFERENCES_TABLE',
  'RELATED_TO',
]
