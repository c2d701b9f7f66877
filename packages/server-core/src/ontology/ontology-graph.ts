import type {
  OntologyGraph,
  OntologyGraphEdge,
  OntologyGraphNode,
} from '@lumet/shared/protocol/contracts/ontology'
import { createGraphReader, MOST_ROWS, type GraphReader } from './cypher'
import { readDomainGraph } from './domain-graph'
import { readGoneTables } from './gone-tables'
import { callSqlRows, textOf as text, type WarehouseTarget } from './warehouse-queries'

/** The domains, each with the number of its tables, and which of them have tables that join. */
async function readOverview(ask: GraphReader, gone: Map<string, string>): Promise<OntologyGraph> {
  const domains = await ask(
    `MATCH (d:Domain) OPTIONAL MATCH (d)<-[:IN_DOMAIN]-(t:Table)
RETURN id(d) AS vid, d.name AS name, count(t) AS tcount`,
    'vid, name, tcount',
  )
  const joins = await ask(
    `MATCH (t1:Table)-[:JOINS]->(t2:Table) WHERE t1.domain <> t2.domain
RETURN DISTINCT t1.domain AS d1, t2.domain AS d2, id(t1) AS t1, id(t2) AS t2`,
    'd1, d2, t1, t2',
  )
  const countGone = (domain: string) => [...gone.values()].filter((id) => id === domain).length
  const nodes = domains.map(({ vid, name, tcount }): OntologyGraphNode => ({
    id: `domain:${text(vid)}`,
    label: text(name),
    type: 'domain',
    tableCount: Number(tcount ?? 0) - countGone(text(vid)),
  }))
  const ids = new Map(nodes.map(({ id, label }) => [label, id]))
  const edges = new Map<string, OntologyGraphEdge>()
  for (const { d1, d2, t1, t2 } of joins) {
    if (gone.has(text(t1)) || gone.has(text(t2))) continue
    const [source, target] = [ids.get(text(d1)), ids.get(text(d2))]
    if (!source || !target) continue
    // One edge stands for both directions.
    const key = [source, target].sort().join('-')
    if (!edges.has(key)) edges.set(key, { source, target, type: 'CROSS_DOMAIN' })
  }
  return { nodes, edges: [...edges.values()] }
}

const METRICS = `SELECT metric_name, business_domain, description, sql_expression, ai_hints FROM semantic.list_metrics ${MOST_ROWS}`

/**
 * As the semantic models calculate them now: the graph has what they said when it was built. It also keeps what was deleted
 * there since, and what only an agent wrote.
 */
async function renewMetrics(target: WarehouseTarget, domain: string, graph: OntologyGraph) {
  const modelled = await callSqlRows(target, METRICS).catch(() => undefined)
  if (!modelled) return graph
  const names = new Set(modelled.map((row) => row.metric_name))
  const nodes = graph.nodes.map((node): OntologyGraphNode => {
    const isConcept = node.conceptType === 'metric'
    if (node.type !== 'metric' && !isConcept) return node
    // A concept may have a name of its own.
    const name = isConcept && names.has(node.definedBy) ? node.definedBy : node.label
    const namesakes = modelled.filter((row) => row.metric_name === name)
    const own = namesakes.filter((row) => row.business_domain === domain)
    // Its domain may have got another name in the models since.
    const [metric, another] = own.length > 0 ? own : namesakes
    if (!metric || (another && own.length === 0)) return { ...node, isUnmodelled: true }
    if (another) return node
    const description = text(metric.description)
    if (isConcept) return { ...node, description }
    return {
      ...node,
      description,
      sqlExpression: text(metric.sql_expression),
      aiHints: text(metric.ai_hints),
    }
  })
  return { ...graph, nodes }
}

/** The whole ontology in outline, or one domain of it. */
export async function readOntologyGraph(target: WarehouseTarget, domain?: string): Promise<OntologyGraph> {
  const ask = createGraphReader(target)
  const gone = await readGoneTables(target)
  if (!domain) return readOverview(ask, gone)
  return renewMetrics(target, domain, await readDomainGraph(ask, domain, gone))
}
