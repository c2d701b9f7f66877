import { getHomeConfigDir } from '@lumet/shared/config/user-folder'
import type { KbToolResult } from '@lumet/shared/warehouse/data-source-types'
import { statSync } from 'node:fs'
import { join } from 'node:path'
import { callKbTool } from './warehouse-calls'

/** The knowledge bases as a chat sees them at one moment. */
export interface KnowledgeView {
  /** Another one once a document has changed, or the chat has another data source. */
  state: string
  listChunks: (documentId: string) => Promise<KbToolResult>
}

/** Without a data source, of all knowledge bases: whoever has none to ask may still read. */
export function viewKnowledge(dataSourceId: string | null | undefined): KnowledgeView {
  const file = statSync(join(getHomeConfigDir(), 'tavrel_knowledge.sqlite'), { throwIfNoEntry: false })
  const scope = dataSourceId ? { data_source_id: dataSourceId } : {}
  return {
    state: JSON.stringify([dataSourceId, file?.mtimeMs, file?.size]),
    listChunks: (documentId) => callKbTool('kb_list_chunks', { document_id: documentId, ...scope }),
  }
}
