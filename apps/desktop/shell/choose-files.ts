import type { FileDialogSpec } from '@lumet/shared/protocol/client-capabilities'

/** A page's field for files was clicked. */
export interface FileChoice {
  mode: 'selectSingle' | 'selectMultiple'
  /** None when a script asks without a field. */
  backendNodeId?: number
}

/** In place of the browser's own dialog. `give` passes the files on by `DOM.setFileInputFiles`. */
export async function chooseFiles(
  { mode, backendNodeId }: FileChoice,
  choose: (spec: FileDialogSpec) => Promise<string[]>,
  give: (choice: { files: string[]; backendNodeId: number }) => Promise<unknown>,
): Promise<void> {
  if (backendNodeId === undefined) return
  const more = mode === 'selectMultiple' ? ['multiSelections' as const] : []
  const files = await choose({ properties: ['openFile', ...more] })
  if (files.length > 0) await give({ files, backendNodeId })
}
