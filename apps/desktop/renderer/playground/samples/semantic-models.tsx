/*
 * Shows the dialog that generates semantic models and the panel that syncs them next to each
 * other, both for the same database. Neither reaches a database, a disk or an agent: the desktop
 * API is filled with fixed answers before the components render. Starting a workflow and finishing
 * either part leave an entry in the log.
 */
import { OntologyGenerateYamlModal } from '@/components/ontology/OntologyGenerateYamlModal'
import { OntologySyncYamlPanel } from '@/components/ontology/OntologySyncYamlPanel'
import { log, silentListener } from '../mock-log'

const table = (schemaname: string, tablename: string) => ({ schemaname, tablename })
/**
 * The name Sales is also the one that the calls for differing and synced models return, so the
 * three answers fit together.
 */
const MODEL = `name: Sales
description: Orders and what they hold
tables:
  - name: orders
    base_table: { schema: public, table: orders }
`

Object.assign(window.desktopApi, {
  onSessionEvent: silentListener('onSessionEvent'),
  // Two schemas, one with a table name too long for its column, to show grouping and cut-off text.
  listOntologyDbTables: () =>
    Promise.resolve({
      success: true,
      result: [
        ...['customers', 'order_items', 'orders', 'products'].map((name) => table('public', name)),
        ...['daily_revenue', 'a_table_with_a_name_that_is_far_too_long_for_the_column'].map((name) =>
          table('reports', name),
        ),
      ],
    }),
  // The failure comes as a resolved result and not as a rejection, so it takes the path that reads
  // `success`.
  runOntologyWorkflow: (...args: unknown[]) => {
    log('runOntologyWorkflow', ...args)
    return Promise.resolve({ success: false, error: 'No agent works in the playground' })
  },
  // The second path has a space in its file name. Both can be passed to `readUserAttachment`,
  // which puts the path into the heading and so shows which file a text came from.
  openFileDialog: () => Promise.resolve(['/home/ana/metrics.md', '/home/ana/notes/order states.md']),
  readUserAttachment: (path: string) => Promise.resolve({ text: `# ${path}\n\nGMV counts **paid** orders.` }),
  getServerHomeDir: () => Promise.resolve('/home/ana'),
  searchFiles: () =>
    Promise.resolve(['sales.yaml', 'customers.yaml'].map((name) => ({ type: 'file', name, path: name }))),
  // Each file reads as the same model, whichever path is given.
  readFile: () => Promise.resolve(MODEL),
  // The sync succeeds as a whole although its only model was skipped, so the reason has to be
  // shown from the entry itself.
  syncOntologyYaml: () =>
    Promise.resolve({
      success: true,
      result: { synced: [{ view: 'Sales', action: 'skipped', reason: 'sales.yaml is newer than old.yaml' }] },
    }),
  findDifferingModels: () => Promise.resolve(['Sales']),
  saveOntologyYaml: () => Promise.resolve({ success: true, matched: 0, isInFile: true }),
})

/**
 * Spread into both components, so they cannot come to name different databases.
 */
const FOLDER = { dataSourceId: 'shop', host: 'localhost', database: 'shop' }

export default function SemanticModels() {
  return (
    <div className="grid h-screen grid-cols-2 gap-4 bg-background p-4">
      <OntologyGenerateYamlModal workspaceId="shop" {...FOLDER} hasFiles onDone={() => log('onDone')} />
      <OntologySyncYamlPanel {...FOLDER} sourceName="Shop" onDone={() => log('onDone')} />
    </div>
  )
}
