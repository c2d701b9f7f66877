/*
 * Works out which step a database needs next, from the answer of the statistics tool. Statistics
 * alone don't settle it: the preparation and the models are checked too, and an earlier step that
 * is missing wins over what the graph holds. Where the tool fails, the text of its failure is
 * matched against patterns to choose the state.
 */
import { errorText } from '@lumet/core/error-text'
import { isRecord } from '@lumet/core/is-record'
import type { OntologyStats, OntologyStatsResult } from '@lumet/shared/protocol/contracts/ontology'
import { IS_UNPREPARED } from './semantic-schema'
import { askWarehouse, callSqlRows, type WarehouseTarget } from './warehouse-queries'
import { hasSemanticModels, isSyncUnfinished } from './yaml-folder'

const NOT_INITIALIZED = 'Semantic schema not initialized — run Init first'
const NO_MODELS = 'No semantic views — generate and sync YAML'
const SOME_MODELS = 'Not all YAML files are synced'
const EMPTY_GRAPH = 'Graph is empty — run Build to populate'

const GRAPH_IS_MISSING = /ontology_graph|graph .* does not exist|ag_catalog\.cypher/i
/** No step of the user's helps there. */
const IS_REFUSED = /permission denied/i
const SCHEMA_IS_MISSING = /semantic\.|\brelation "[^"]*" does not exist/i

/**
 * Looks for the one key only; the other fields are taken on trust by the cast in
 * `readOntologyState`.
 */
export function isStatsObject(value: unknown): value is Record<string, unknown> {
  return isRecord(value) && 'concepts' in value
}

/** How far the ontology of a database has come. Every failure is a state too. */
export async function readOntologyState(target: WarehouseTarget): Promise<OntologyStatsResult> {
  try {
    const answer = await askWarehouse(target, 'get_ontology_stats')
    const stats = answer.success ? answer.result : undefined
    if (isStatsObject(stats)) {
      const missing = await findMissingStep(target)
      if (missing) return missing
      // A count that is absent becomes NaN, which is not 0, so such a graph doesn't pass for
      // empty.
      const isEmpty = Number(stats.concepts) === 0 && Number(stats.tables) === 0
      // Asked before a build is proposed, since that build would fill the graph from a part of the
      // models.
      if (isEmpty && isSyncUnfinished(target.workspaceId, target.database))
        return { state: 'needs_yaml', message: SOME_MODELS, yamlExists: true }
      if (isEmpty) return { state: 'needs_build', message: EMPTY_GRAPH }
      return { state: 'ok', stats: stats as unknown as OntologyStats }
    }
    const failure = describeFailure(answer.success ? answer.result : answer.error)
    // Has to come first: a refusal that names `ontology_graph` would match the next pattern too
    // and send the user to a step that can't help.
    if (IS_REFUSED.test(failure)) return { state: 'error', message: failure }
    if (GRAPH_IS_MISSING.test(failure)) {
      // With no models, for instance, the state stays 'needs_yaml' and keeps `yamlExists`; just
      // the message gives way to the failure.
      const missing = await findMissingStep(target)
      // As in a copy that was restored elsewhere. No build makes a graph; the first step says what an administrator has to.
      return { ...(missing ?? { state: 'needs_init' }), message: failure }
    }
    return { state: SCHEMA_IS_MISSING.test(failure) ? 'needs_init' : 'error', message: failure }
  } catch (error) {
    return { state: 'error', message: errorText(error) }
  }
}

function describeFailure(answer: unknown): string {
  // An error object becomes its JSON, so that the patterns can search it like any other text.
  return typeof answer === 'string' && answer ? answer : JSON.stringify(answer ?? '')
}

/** What has to be done before there can be a graph. */
async function findMissingStep(target: WarehouseTarget) {
  // Goes before the count, which reads `semantic.views` and would fail in a database that was
  // never prepared.
  const [schema] = await callSqlRows(target, `SELECT ${IS_UNPREPARED} AS needs_init`)
  if (schema?.needs_init === true) return { state: 'needs_init', message: NOT_INITIALIZED } as const
  const [models] = await callSqlRows(target, 'SELECT count(*) AS view_count FROM semantic.views')
  if (Number(models?.view_count ?? 0) > 0) return undefined
  const yamlExists = hasSemanticModels(target.workspaceId, target.database)
  return { state: 'needs_yaml', message: NO_MODELS, yamlExists } as const
}
