import { errorText } from '@lumet/core/error-text'
import type { OntologyInitResult, OntologyProgressEvent } from '@lumet/shared/protocol/contracts/ontology'
import { EDGE_LABELS, SEMANTIC_INIT_SQL, VERTEX_LABELS } from './semantic-schema'
import { callSqlRows, callTool, type WarehouseTarget } from './warehouse-queries'

export type SendProgress = (event: OntologyProgressEvent) => void

const PREREQUISITES_SQL = `SELECT
  EXISTS (SELECT FROM pg_extension WHERE extname = 'age') AS has_age,
  to_regnamespace('semantic') IS NOT NULL AS has_semantic`

/** By itself: without the extension it fails as a whole. */
const GRAPH_SQL = "SELECT name FROM ag_catalog.ag_graph WHERE name = 'ontology_graph'"

const LABELS = [...VERTEX_LABELS, ...EDGE_LABELS]

const LABEL_CHECK_SQL = `SELECT count(*) AS registered FROM ag_catalog.ag_label l
JOIN ag_catalog.ag_graph g ON g.graphid = l.graph
WHERE g.name = 'ontology_graph' AND l.name IN (${LABELS.map((label) => `'${label}'`).join(', ')})`

/** Something that only an administrator of the database can put right. */
class AdministratorNeeded extends Error {}

async function checkPrerequisites(target: WarehouseTarget): Promise<void> {
  const [found] = await callSqlRows(target, PREREQUISITES_SQL)
  const graphs = await callSqlRows(target, GRAPH_SQL)
  const missing = [
    found?.has_age !== true && 'age extension',
    graphs.length === 0 && 'ontology_graph graph',
    found?.has_semantic !== true && 'semantic schema',
  ].filter(Boolean)
  if (missing.length === 0) return
  throw new AdministratorNeeded(
    `缺少前置条件: ${missing.join(', ')}。请参考公共云文档创建 schema 及授权后重试。`,
  )
}

async function registerLabels(target: WarehouseTarget, send: SendProgress) {
  const countLabels = async () => Number((await callSqlRows(target, LABEL_CHECK_SQL))[0]?.registered ?? 0)
  if ((await countLabels()) >= LABELS.length) return
  send({ phase: 'init', status: 'running', label: 'Registering graph labels...' })
  const register = async (create: string, label: string) => {
    const query = `SELECT ag_catalog.${create}('ontology_graph', '${label}')`
    // One that is there already is refused. What is missing in the end, the count tells.
    await callTool(target, 'execute_ontology_ddl', { query }).catch(() => {})
  }
  for (const label of VERTEX_LABELS) await register('create_vlabel', label)
  for (const label of EDGE_LABELS) await register('create_elabel', label)
  const registered = await countLabels()
  if (registered < LABELS.length) {
    throw new AdministratorNeeded(
      `图谱标签注册不完整（${registered}/${LABELS.length}）。请参考公共云文档检查授权。`,
    )
  }
  send({ phase: 'init', status: 'running', label: 'Graph labels registered' })
}

/** Each statement counts for itself: one that fails doesn't keep the next from running. */
async function runStatements(target: WarehouseTarget, send: SendProgress) {
  const total = SEMANTIC_INIT_SQL.length
  const tell = (label: string, count?: number) => send({ phase: 'init', status: 'running', label, count })
  tell(`Executing ${total} DDL statements...`)
  let executed = 0
  let errors = 0
  for (const [place, query] of SEMANTIC_INIT_SQL.entries()) {
    const run = () => callTool(target, 'execute_ontology_ddl', { query })
    try {
      // One that was lost with its connection would stay missing: nobody is asked to prepare the database again.
      await run().catch(run)
      executed += 1
    } catch (failure) {
      // A table that the user's own views read stays as it is, which harms nothing.
      if (!query.startsWith('DROP')) errors += 1
      tell(`Error on stmt ${place + 1}: ${errorText(failure).slice(0, 80)}`)
    }
    if (place % 5 === 0 || place === total - 1) tell(`Executing (${executed}/${total})`, executed)
  }
  const detail = errors > 0 ? `${errors} statements failed` : undefined
  send({ phase: 'init', status: 'done', label: 'Semantic views initialized', count: executed, detail })
  send({ phase: 'done', status: 'done', done: true, label: 'Init complete' })
  return { success: errors === 0, executed, errors }
}

/** By what is prepared. */
const underWay = new Map<string, Promise<OntologyInitResult>>()

/**
 * Makes a database ready for the semantic layer. What it holds of models already stays. Whoever asks for it meanwhile, such
 * as a page whose call took too long, hears how that run ends: a second one beside it would drop what it has just made.
 */
export function initOntology(target: WarehouseTarget, send: SendProgress): Promise<OntologyInitResult> {
  const { dataSourceId, database, movedAt } = target
  const key = JSON.stringify([dataSourceId, database, movedAt])
  const run = underWay.get(key) ?? prepare(target, send).finally(() => underWay.delete(key))
  underWay.set(key, run)
  return run
}

async function prepare(target: WarehouseTarget, send: SendProgress): Promise<OntologyInitResult> {
  try {
    await checkPrerequisites(target)
    await registerLabels(target, send).catch((failure: unknown) => {
      if (failure instanceof AdministratorNeeded) throw failure
      const reason = errorText(failure).slice(0, 120)
      throw new AdministratorNeeded(`注册图谱结构失败: ${reason}。请参考公共云文档检查授权。`)
    })
    return await runStatements(target, send)
  } catch (failure) {
    const error = errorText(failure)
    if (failure instanceof AdministratorNeeded) return { success: false, needsDbaScript: true, error }
    send({ phase: 'init', status: 'error', error, done: true })
    return { success: false, error }
  }
}
