import type {
  OntologyGraph,
  OntologyGraphEdge as Edge,
  OntologyGraphNode,
} from '@lumet/shared/protocol/contracts/ontology'
import { cypherText, graphTable, MOST_ROWS } from './cypher'
import { callSqlRows, textOf as text, type Row } from './warehouse-queries'

type Ask = (query: string, columns: string) => Promise<Row[]>

/** The domains, each with the number of its tables, and which of them have tables that join. */
async function readOverview(ask: Ask): Promise<OntologyGraph> {
  const domains = await ask(
    `MATCH (d:Domain) OPTIONAL MATCH (d)<-[:IN_DOMAIN]-(t:Table)
RETURN id(d) AS vid, d.name AS name, count(t) AS tcount`,
    'vid, name, tcount',
  )
  const joins = await ask(
    `MATCH (t1:Table)-[:JOINS]->(t2:Table) WHERE t1.domain <> t2.domain
RETURN DISTINCT t1.domain AS d1, t2.domain AS d2`,
    'd1, d2',
  )
  const nodes = domains.map(({ vid, name, tcount }): OntologyGraphNode => ({
    id: `domain:${text(vid)}`,
    label: text(name),
    type: 'domain',
    tableCount: Number(tcount ?? 0),
  }))
  const ids = new Map(nodes.map(({ id, label }) => [label, id]))
  const edges = new Map<string, Edge>()
  for (const { d1, d2 } of joins) {
    const [source, target] = [ids.get(text(d1)), ids.get(text(d2))]
    if (!source || !target) continue
    // One edge stands for both directions.
    const key = [source, target].sort().join('-')
    if (!edges.has(key)) edges.set(key, { source, target, type: 'CROSS_DOMAIN' })
  }
  return { nodes, edges: [...edges.values()] }
}

type Details = Partial<OntologyGraphNode>

/** Empty details are left out, but for those that every node of the kind has. */
function filled<Name extends string>(details: Record<Name, unknown>): { [Key in Name]?: string } {
  const texts = Object.entries(details).map(([name, value]) => [name, text(value)] as const)
  return Object.fromEntries(texts.filter(([, value]) => value !== '')) as { [Key in Name]?: string }
}

const readConcept = (row: Row): Details => {
  const { authorityScore = '', ...details } = filled({
    conceptType: row.contype,
    authorityScore: row.conauth,
    definedBy: row.condef,
    description: row.condesc,
  })
  const score = Number(authorityScore.trim() || NaN)
  return { ...details, ...(Number.isFinite(score) && { authorityScore: score }) }
}

/** The nodes of a domain by the ids of their vertices; the first that names a vertex says what it is. */
class FoundNodes {
  readonly byVertex = new Map<string, OntologyGraphNode>()

  add(type: OntologyGraphNode['type'], vertex: unknown, label: unknown, details: Details = {}) {
    const id = text(vertex)
    if (!id || this.byVertex.has(id)) return
    this.byVertex.set(id, { id: `${type}:${id}`, label: text(label), type, ...details })
  }

  addConcepts(rows: Row[]) {
    for (const row of rows) this.add('concept', row.conid, row.conname, readConcept(row))
  }

  /** Edges that lead out of the domain are dropped. */
  link(rows: Row[], type?: string): Edge[] {
    return rows.flatMap(({ sid, tid, etype }) => {
      const [source, target] = [this.byVertex.get(text(sid)), this.byVertex.get(text(tid))]
      return source && target ? [{ source: source.id, target: target.id, type: type ?? text(etype) }] : []
    })
  }
}

const CONCEPT = `id(con) AS conid, con.name AS conname, con.concept_type AS contype,
con.authority_score AS conauth, con.defined_by AS condef, con.description AS condesc`
const CONCEPT_COLUMNS = 'conid, conname, contype, conauth, condef, condesc'

async function readNodes(ask: Ask, domain: string): Promise<FoundNodes> {
  const nodes = new FoundNodes()
  const structure = await ask(
    `MATCH (d:Domain {name: ${domain}}) OPTIONAL MATCH (d)<-[:IN_DOMAIN]-(t:Table)
OPTIONAL MATCH (t)-[:HAS_COLUMN]->(c:Column) OPTIONAL MATCH (c)-[:MAPS_TO_CONCEPT]->(con:Concept)
RETURN id(d), d.name, id(t), t.name, t.domain, t.ap_layer,
id(c), c.name, c.table_name, c.data_type, c.role, ${CONCEPT}`,
    `did, dname, tid, tname, tdomain, taplayer, cid, cname, ctablename, cdtype, crole, ${CONCEPT_COLUMNS}`,
  )
  for (const row of structure) {
    nodes.add('domain', row.did, row.dname)
    nodes.add('table', row.tid, row.tname, { domain: text(row.tdomain), apLayer: text(row.taplayer) })
    const column = { dataType: text(row.cdtype), role: text(row.crole) }
    nodes.add('column', row.cid, `${text(row.ctablename)}.${text(row.cname)}`, column)
    nodes.addConcepts([row])
  }
  nodes.addConcepts(
    await ask(
      `MATCH (con:Concept)-[:BELONGS_TO_DOMAIN]->(d:Domain {name: ${domain}}) RETURN ${CONCEPT}`,
      CONCEPT_COLUMNS,
    ),
  )
  const metrics = await ask(
    `MATCH (m:Metric)-[:IN_DOMAIN]->(d:Domain {name: ${domain}})
RETURN id(m), m.name, m.business_desc, m.metric_type, m.sql_expression, m.ai_hints`,
    'mid, mname, description, metrictype, expression, hints',
  )
  for (const { mid, mname, description, metrictype, expression, hints } of metrics) {
    const details = { description, metricType: metrictype, sqlExpression: expression, aiHints: hints }
    nodes.add('metric', mid, mname, filled(details))
  }
  const logic = await ask(
    `MATCH (bl:BusinessLogic)-[:APPLIES_TO]->(t:Table {domain: ${domain}})
RETURN DISTINCT id(bl), bl.name, bl.sql_fragment, bl.description`,
    'blid, blname, fragment, description',
  )
  for (const { blid, blname, fragment, description } of logic) {
    nodes.add('business_logic', blid, blname, filled({ sqlFragment: fragment, description }))
  }
  return nodes
}

/** What one domain holds. Paths through a column are shortened to one edge between their ends. */
async function readDomain(ask: Ask, name: string): Promise<OntologyGraph> {
  const domain = cypherText(name)
  const nodes = await readNodes(ask, domain)
  const link = async (pattern: string, from: string, to: string, type: string) =>
    nodes.link(await ask(`MATCH ${pattern} RETURN id(${from}), id(${to})`, 'sid, tid'), type)
  const ofTables = async (pattern: string, from: string, to: string) =>
    nodes.link(await ask(`MATCH ${pattern} RETURN id(${from}), id(${to}), type(e)`, 'sid, tid, etype'))

  const table = `(t:Table {domain: ${domain}})`
  const home = `(d:Domain {name: ${domain}})`
  const edges = [
    await ofTables(`${table}-[e]->(b)`, 't', 'b'),
    await ofTables(`(a)-[e]->${table}`, 'a', 't'),
    await link(
      `${table}-[:HAS_COLUMN]->(c:Column)-[:MAPS_TO_CONCEPT]->(con:Concept)`,
      't',
      'con',
      'MAPS_TO_CONCEPT',
    ),
    await link(`(c:Concept)-[:BELONGS_TO_DOMAIN]->${home}`, 'c', 'd', 'BELONGS_TO_DOMAIN'),
    await link(`(m:Metric)-[:IN_DOMAIN]->${home}`, 'm', 'd', 'IN_DOMAIN'),
    await link(`(m:Metric)-[:USES_COLUMN]->(c:Column)<-[:HAS_COLUMN]-${table}`, 'm', 't', 'USES_COLUMN'),
    await link(
      `(con:Concept {concept_type: 'metric'})-[:DEFINED_BY]->(m:Metric)-[:IN_DOMAIN]->${home}`,
      'con',
      'm',
      'DEFINED_BY',
    ),
    await link('(con1:Concept)-[:RELATED_TO]->(con2:Concept)', 'con1', 'con2', 'RELATED_TO'),
  ]
  return { nodes: [...nodes.byVertex.values()], edges: edges.flat() }
}

/** The whole ontology in outline, or one domain of it. */
export function readOntologyGraph(
  workspaceId: string,
  domain?: string,
  database?: string,
): Promise<OntologyGraph> {
  const ask: Ask = (query, columns) =>
    callSqlRows(workspaceId, `SELECT * FROM ${graphTable(query, columns.split(', '))} ${MOST_ROWS}`, database)
  return domain ? readDomain(ask, domain) : readOverview(ask)
}
