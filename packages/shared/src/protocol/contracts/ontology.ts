import type { TavrelToolResult } from '../../warehouse/data-source-types'
import { call, push } from '../contract'

interface Failure {
  success: false
  error: string
}

/** Counts of what the ontology holds. */
export interface OntologyStats {
  concepts: number
  tables: number
  domains: number
  metrics: number
  business_logic: number
  join_hints: number
}

export type OntologyStatsResult =
  | { state: 'ok'; stats: OntologyStats }
  | { state: 'needs_yaml'; message: string; yamlExists: boolean }
  | { state: 'needs_init' | 'needs_build' | 'error'; message: string }

export interface OntologyGraphNode {
  id: string
  label: string
  type: 'domain' | 'table' | 'column' | 'concept' | 'metric' | 'business_logic'
  /** Of a domain, in the outline only. */
  tableCount?: number
  domain?: string
  apLayer?: string
  dataType?: string
  role?: string
  conceptType?: string
  authorityScore?: number
  definedBy?: string
  description?: string
  metricType?: string
  sqlExpression?: string
  aiHints?: string
  sqlFragment?: string
  /** A metric that no semantic model has, or has any more. */
  isUnmodelled?: true
}

export interface OntologyGraphEdge {
  source: string
  target: string
  type: string
}

export interface OntologyGraph {
  nodes: OntologyGraphNode[]
  edges: OntologyGraphEdge[]
}

/** One step of a run; later events of the same phase replace it. */
export interface OntologyProgressEvent {
  phase: string
  status: 'running' | 'done' | 'error'
  label?: string
  detail?: string
  count?: number
  error?: string
  /** The last event of the run. */
  done?: boolean
}

export interface DbTable {
  schemaname: string
  tablename: string
}

export interface OntologyCompletenessResult {
  total: number
  done: number
  semanticTotal: number
  semanticDone: number
  missing: DbTable[]
  /** The build never came to its end. */
  isUnfinished?: true
}

export type OntologyInitResult =
  | { success: boolean; executed: number; errors: number }
  /** An administrator of the database has to set something up first. */
  | (Failure & { needsDbaScript?: true })

export type OntologyBuildResult =
  { success: true; tables: number; joins: number; metrics: number; domains: number } | Failure

export interface OntologyWorkflowArgs {
  /** In place of the workspace's, which another window may just have changed. */
  dataSourceId?: string
  database?: string
  /** The data source's `modelFolder`. */
  host?: string
  tables?: DbTable[]
  businessContext?: string
  /** Absolute paths on the machine of the workspace's server. */
  businessContextFiles?: string[]
}

export type OntologyWorkflowResult = { success: true; sessionId: string } | Failure

export const ONTOLOGY = {
  getOntologyStats: call<(database?: string) => Promise<OntologyStatsResult>>('ontology:getStats'),
  listOntologyDomains: call<(database?: string) => Promise<TavrelToolResult>>('ontology:listDomains'),
  listOntologyConcepts:
    call<(domain?: string, database?: string) => Promise<TavrelToolResult>>('ontology:listConcepts'),
  getOntologyDomainOverview: call<(domain: string, database?: string) => Promise<TavrelToolResult>>(
    'ontology:getDomainOverview',
  ),
  getOntologyGraph: call<(domain?: string, database?: string) => Promise<OntologyGraph>>('ontology:getGraph'),
  initOntology:
    call<(database?: string, dataSourceId?: string) => Promise<OntologyInitResult>>('ontology:init'),
  buildOntology: call<(database?: string) => Promise<OntologyBuildResult>>('ontology:build'),
  syncOntologyYaml:
    call<
      (
        database?: string,
        direction?: string,
        dataSourceId?: string,
      ) => Promise<{ success: true; result: unknown } | Failure>
    >('ontology:syncYaml'),
  /**
   * Stores an edited model in the rows that hold the text as it was loaded, and tells how many there were; likewise in its
   * file, from where a sync brings it into the database.
   */
  saveOntologyYaml: call<
    (
      loadedText: string,
      text: string,
      database?: string,
      dataSourceId?: string,
      /** Of several models with one text, the edit is meant for this file's. */
      fileName?: string,
    ) => Promise<{ success: true; matched: number; isInFile: boolean } | Failure>
  >('ontology:saveYaml'),
  /** Those that the files tell otherwise than the database, by which answers go. */
  findDifferingModels: call<(database?: string, dataSourceId?: string) => Promise<string[]>>(
    'ontology:findDifferingModels',
  ),
  listOntologyDbTables:
    call<(database?: string) => Promise<{ success: true; result: DbTable[] } | Failure>>(
      'ontology:listDbTables',
    ),
  resolveOntologyWorkflow:
    call<(name: string, args?: OntologyWorkflowArgs) => Promise<string | null>>('ontology:resolveWorkflow'),
  runOntologyWorkflow:
    call<(name: string, args?: OntologyWorkflowArgs) => Promise<OntologyWorkflowResult>>(
      'ontology:runWorkflow',
    ),
  checkOntologyCompleteness: call<(database?: string) => Promise<OntologyCompletenessResult>>(
    'ontology:checkCompleteness',
  ),
  onOntologyBuildProgress: push<[progress: OntologyProgressEvent]>('ontology:buildProgress'),
  onOntologyInitProgress: push<[progress: OntologyProgressEvent]>('ontology:initProgress'),
  onOntologyWorkflowProgress: push<[progress: OntologyProgressEvent]>('ontology:workflowProgress'),
}
