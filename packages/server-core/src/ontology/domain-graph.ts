/*
 * Builds the graph of one domain from a series of graph queries that run one after another.
 * `readNodes` first collects the vertices in `FoundNodes`, then `readDomainGraph` reads the edges
 * and lets `link` translate vertex ids into node ids. Nodes must be complete before the first
 * `link`, because an edge is kept only if both its ends are known by then. The tables in `gone`
 * are left out when nodes are collected, which removes their edges as well. Counts are logged at
 * the end.
 */
import type {
  OntologyGraph,
  OntologyGraphEdge,
  OntologyGraphNode,
} from '@lumet/shared/protocol/contracts/ontology'
import { cypherText, type GraphReader } from './cypher'
import { textOf as text, type Row } from './warehouse-queries'

type Details = Partial<OntologyGraphNode>

/** Empty details are left out, but for those that every node of the kind has. */
function filled<Name extends string>(details: Record<Name, unknown>): { [Key in Name]?: string } {
  // With an empty description and the metric type "sum", only `metricType` is left.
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
  // `Number('')` is 0, so a blank score is turned into NaN and left out instead of being shown as
  // 0. "0.8" gives 0.8, and "0" stays 0, since the text "0" is not empty.
  const score = Number(authorityScore.trim() || NaN)
  return { ...details, ...(Number.isFinite(score) && { authorityScore: score }) }
}

/** The nodes of a domain by the ids of their vertices; the first that names a vertex says what it is. */
class FoundNodes {
  /**
   * Keyed by the bare vertex id, as the edge rows name it; the node itself gets an id with its
   * type in front, such as "table:12" for vertex 12.
   */
  readonly byVertex = new Map<string, OntologyGraphNode>()

  /**
   * An empty id adds nothing. The same vertex may come in many rows, as a table does once for each
   * of its columns, and repeated calls change nothing.
   */
  add(type: OntologyGraphNode['type'], vertex: unknown, label: unknown, details: Details = {}) {
    const id = text(vertex)
    if (!id || this.byVertex.has(id)) return
    this.byVertex.set(id, { id: `${type}:${id}`, label: text(label), type, ...details })
  }

  addConcepts(rows: Row[]) {
    for (const row of rows) this.add('concept', row.conid, row.conname, readConcept(row))
  }

  /** Edges that lead out of the domain are dropped. */
  link(rows: Row[], type?: string): OntologyGraphEdge[] {
    // A fixed `type` wins over the row's own, and rows from queries without an `etype` column need
    // one. Vertices 12 and 40 become an edge from "table:12" to "column:40" if both were added
    // under these types.
    return rows.flatMap(({ sid, tid, etype }) => {
      const [source, target] = [this.byVertex.get(text(sid)), this.byVertex.get(text(tid))]
      return source && target ? [{ source: source.id, target: target.id, type: type ?? text(etype) }] : []
    })
  }
}

/**
 * `CONCEPT_COLUMNS` names these values by position, so both lists must keep the same order and
 * length.
 */
const CONCEPT = `id(con) AS conid, con.name AS conname, con.concept_type AS contype,
con.authority_score AS conauth, con.defined_by AS condef, con.description AS condesc`
const CONCEPT_COLUMNS = 'conid, conname, contype, conauth, condef, condesc'

/** The nodes, and the edges to the domain that the same queries tell. */
async function readNodes(
  ask: GraphReader,
  domain: string,
  gone: ReadonlyMap<string, string>,
): Promise<{ nodes: FoundNodes; belongsEdges: Row[]; metricEdges: Row[] }> {
  const nodes = new FoundNodes()
  // The optional matches keep the domain itself in the result when it has no tables, and tables
  // without columns or concepts.
  const structure = await ask(
    `MATCH (d:Domain {name: ${domain}}) OPTIONAL MATCH (d)<-[:IN_DOMAIN]-(t:Table)
OPTIONAL MATCH (t)-[:HAS_COLUMN]->(c:Column) OPTIONAL MATCH (c)-[:MAPS_TO_CONCEPT]->(con:Concept)
RETURN id(d), d.name, id(t), t.name, t.domain, t.ap_layer,
id(c), c.name, c.table_name, c.data_type, c.role, ${CONCEPT}`,
    `did, dname, tid, tname, tdomain, taplayer, cid, cname, ctablename, cdtype, crole, ${CONCEPT_COLUMNS}`,
  )
  for (const row of structure) {
    nodes.add('domain', row.did, row.dname)
    // Skips the table's columns and the concepts of this row too. The domain is added before, so
    // it stays even if every table is gone, and a concept can still come in through another row or
    // the next query.
    if (gone.has(text(row.tid))) continue
    nodes.add('table', row.tid, row.tname, { domain: text(row.tdomain), apLayer: text(row.taplayer) })
    const column = { dataType: text(row.cdtype), role: text(row.crole) }
    // Labelled with its table, as in "orders.amount", because column names repeat between tables.
    nodes.add('column', row.cid, `${text(row.ctablename)}.${text(row.cname)}`, column)
    nodes.addConcepts([row])
  }
  // Finds concepts that belong to the domain without any column mapped to them. The domain's id is
  // asked for as well, so the same rows serve as edges.
  const concepts = await ask(
    `MATCH (con:Concept)-[:BELONGS_TO_DOMAIN]->(d:Domain {name: ${domain}}) RETURN id(d), ${CONCEPT}`,
    `did, ${CONCEPT_COLUMNS}`,
  )
  nodes.addConcepts(concepts)
  const metrics = await ask(
    `MATCH (m:Metric)-[:IN_DOMAIN]->(d:Domain {name: ${domain}})
RETURN id(d), id(m), m.name, m.business_desc, m.metric_type, m.sql_expression, m.ai_hints`,
    'did, mid, mname, description, metrictype, expression, hints',
  )
  for (const { mid, mname, description, metrictype, expression, hints } of metrics) {
    const details = { description, metricType: metrictype, sqlExpression: expression, aiHints: hints }
    nodes.add('metric', mid, mname, filled(details))
  }
  // One piece of logic may apply to several tables, hence DISTINCT. Its edges are not read here;
  // they arrive with the incoming edges of the tables.
  const logic = await ask(
    `MATCH (bl:BusinessLogic)-[:APPLIES_TO]->(t:Table {domain: ${domain}})
RETURN DISTINCT id(bl), bl.name, bl.sql_fragment, bl.description`,
    'blid, blname, fragment, description',
  )
  for (const { blid, blname, fragment, description } of logic) {
    nodes.add('business_logic', blid, blname, filled({ sqlFragment: fragment, description }))
  }
  return {
    nodes,
    belongsEdges: concepts.map(({ conid, did }) => ({ sid: conid, tid: did })),
    metricEdges: metrics.map(({ mid, did }) => ({ sid: mid, tid: did })),
  }
}

/** What one domain holds. Paths through a column are shortened to one edge between their ends. */
export async function readDomainGraph(
  ask: GraphReader,
  name: string,
  gone: ReadonlyMap<string, string>,
): Promise<OntologyGraph> {
  const domain = cypherText(name)
  const { nodes, belongsEdges, metricEdges } = await readNodes(ask, domain, gone)
  const table = `(t:Table {domain: ${domain}})`
  const home = `(d:Domain {name: ${domain}})`
  const read = (pattern: string, from: string, to: string) =>
    ask(`MATCH ${pattern} RETURN id(${from}), id(${to})`, 'sid, tid')
  // The pattern must name its edge `e`, whose type is returned with the ends.
  const readTyped = (pattern: string, from: string, to: string) =>
    ask(`MATCH ${pattern} RETURN id(${from}), id(${to}), type(e)`, 'sid, tid, etype')

  const outRows = await readTyped(`${table}-[e]->(b)`, 't', 'b')
  const inRows = await readTyped(`(a)-[e]->${table}`, 'a', 't')
  // If table 12 has column 40 and that maps to concept 70, the result is one edge from 12 to 70.
  const mapsToConcept = `${table}-[:HAS_COLUMN]->(c:Column)-[:MAPS_TO_CONCEPT]->(con:Concept)`
  const mapEdges = await read(mapsToConcept, 't', 'con')
  const usesColumn = `(m:Metric)-[:USES_COLUMN]->(c:Column)<-[:HAS_COLUMN]-${table}`
  const usesColEdges = await read(usesColumn, 'm', 't')
  const definedBy = `(con:Concept {concept_type: 'metric'})-[:DEFINED_BY]->(m:Metric)-[:IN_DOMAIN]->${home}`
  const conceptMetricEdges = await read(definedBy, 'con', 'm')
  // Reads these relations across the whole graph, not just the domain; `link` then keeps those
  // between concepts that were found.
  const relatedToEdges = await read('(con1:Concept)-[:RELATED_TO]->(con2:Concept)', 'con1', 'con2')

  // Kept apart from the other edges because the count of dropped ones below refers to these rows
  // alone.
  const ofTables = nodes.link([...outRows, ...inRows])
  const edges = [
    ...ofTables,
    ...nodes.link(mapEdges, 'MAPS_TO_CONCEPT'),
    ...nodes.link(belongsEdges, 'BELONGS_TO_DOMAIN'),
    ...nodes.link(metricEdges, 'IN_DOMAIN'),
    ...nodes.link(usesColEdges, 'USES_COLUMN'),
    ...nodes.link(conceptMetricEdges, 'DEFINED_BY'),
    ...nodes.link(relatedToEdges, 'RELATED_TO'),
  ]
  const counts = { outRows: outRows.length, inRows: inRows.length, vidToNodeId: nodes.byVertex.size }
  logCounts({ domain: name, ...counts })
  // Logs the first row of each list as a sample; an empty list gives undefined and is passed over.
  for (const [label, [row]] of Object.entries({ 'outRow[0]': outRows, 'inRow[0]': inRows })) {
    if (row) console.log(`[GET_GRAPH] ${label}:`, row)
  }
  // With 10 outgoing and 6 incoming rows of which 13 were linked, `dropped` is 3. The other
  // figures count rows as they were read, before `link` sorts any out.
  logCounts({
    edges: edges.length,
    dropped: counts.outRows + counts.inRows - ofTables.length,
    mapEdges: mapEdges.length,
    metricEdges: metricEdges.length,
    belongsEdges: belongsEdges.length,
    usesColEdges: usesColEdges.length,
    conceptMetricEdges: conceptMetricEdges.length,
    relatedToEdges: relatedToEdges.length,
  })
  return { nodes: [...nodes.byVertex.values()], edges }
}

/** Tells where edges got lost when a graph looks incomplete. */
function logCounts(counts: Record<string, string | number>): void {
  const parts = Object.entries(counts).map(([name, value]) => `${name}=${value}`)
  console.log(`[GET_GRAPH] ${parts.join(' ')}`)
}
