/*
 * Shows four code editors side by side: an editable YAML model, a read-only guide, an empty field
 * with a placeholder and a text in a language named "cobol". Only the model is kept in state; its
 * editor sends changes to the setter and gets the new value back.
 */
import { useState } from 'react'
import { HighlightedCodeEditor } from '@/components/code-editor/HighlightedCodeEditor'
import { log } from '../mock-log'

const MODEL = `# The shop's model
version: 2
tables:
  - name: orders
    primary_key: [id]
    measures:
      revenue: { sql: "sum(total)", format: '€0.00' }
    is_public: true
`
const GUIDE = `# Orders

Ask for **one month** at a time, see the [guide](https://example.com).

- \`orders\` has a row for each order
- *never* write to it

> Totals are in euros.
`

const query = new URLSearchParams(window.location.search)
/**
 * With lines=1000 in the URL, the model becomes 1000 copies of this line, which allows a try with
 * long text. Without the parameter it stays undefined.
 */
const long = query.has('lines') ? 'measure: total # of all\n'.repeat(Number(query.get('lines'))) : undefined

export default function CodeEditorSample() {
  // The ?? falls back to MODEL only when the parameter is missing; lines=0 gives an empty string,
  // which is kept.
  const [model, setModel] = useState(long ?? MODEL)
  return (
    <div className="grid h-dvh grid-cols-2 gap-4 p-4 *:min-h-0 *:overflow-hidden *:rounded-lg *:shadow-minimal">
      <div>
        <HighlightedCodeEditor
          label="Model"
          language="YAML"
          value={model}
          onChange={setModel}
          onReady={() => log('onReady')}
        />
      </div>
      <div className="grid grid-rows-3 gap-4">
        <HighlightedCodeEditor label="Guide" value={GUIDE} readOnly />
        <HighlightedCodeEditor label="Notes" value="" placeholder="Write something…" onChange={() => {}} />
        <HighlightedCodeEditor label="Text" language="cobol" value="IF <b> is not known" />
      </div>
    </div>
  )
}
