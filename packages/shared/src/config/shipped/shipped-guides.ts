import { join } from 'node:path'
import { getBundledAssetsDir } from '../../utils/shipped-resources'
import { copyIntoUserFolder, readTextFiles, type ShippedFiles } from './shipped-files'
import { getHomeConfigDir, USER_FOLDER_NAME } from '../user-folder'

const APP_ROOT = `~/${USER_FOLDER_NAME}`
const guide = (name: string) => `${APP_ROOT}/docs/${name}.md`

/** Where the guides lie, in the form in which the agent is told. */
export const DOC_REFS = {
  appRoot: APP_ROOT,
  docsDir: `${APP_ROOT}/docs/`,
  sources: guide('sources'),
  permissions: guide('permissions'),
  skills: guide('skills'),
  themes: guide('themes'),
  statuses: guide('statuses'),
  labels: guide('labels'),
  toolIcons: guide('tool-icons'),
  automations: guide('automations'),
  hooks: guide('automations'),
  tasks: guide('automations'),
  mermaid: guide('mermaid'),
  dataTables: guide('data-tables'),
  htmlPreview: guide('html-preview'),
  pdfPreview: guide('pdf-preview'),
  imagePreview: guide('image-preview'),
  llmTool: guide('llm-tool'),
  browserTools: guide('browser-tools'),
  lumetCli: guide('lumet-cli'),
}

let copied = false

export function loadBundledDocs(): ShippedFiles {
  const folder = getBundledAssetsDir('docs')
  if (!folder) return new Map()
  try {
    return readTextFiles(folder, 'docs')
  } catch {
    console.warn(`[docs] Could not read assets dir: ${folder}`)
    return new Map()
  }
}

/** Once per process, even when it fails. */
export function initializeDocs(): void {
  if (copied) return
  copied = true
  copyIntoUserFolder(loadBundledDocs(), join(getHomeConfigDir(), 'docs'), 'docs', 'docs')
}
