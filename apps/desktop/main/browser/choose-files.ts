import type { FileDialogSpec } from '@lumet/shared/protocol/client-capabilities'
import type { Pane } from '../../shell/shell-types'

/** A page's field for files was clicked. */
export interface FileChoice {
  mode: 'selectSingle' | 'selectMultiple'
  /** None when a script asks without a field. */
  backendNodeId?: number
}

/** The browser's own dialog would open where nobody sees it. */
export async function chooseFiles(
  pane: Pane,
  { mode, backendNodeId }: FileChoice,
  frameId: string | undefined,
  choose: (spec: FileDialogSpec) => Promise<string[]>,
): Promise<void> {
  if (backendNodeId === undefined) return
  const more = mode === 'selectMultiple' ? ['multiSelections' as const] : []
  const files = await choose({ properties: ['openFile', ...more] })
  if (files.length > 0) await pane.protocol('DOM.setFileInputFiles', { files, backendNodeId }, frameId)
}
