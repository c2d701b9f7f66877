/*
 * Fills an HTML template of a source with the caller's data and writes the page to a new file,
 * whose path goes back to the agent. The handler checks the source, loads the template, renders it
 * and writes the page, and only then compares the data with the fields that the template requires.
 * An unknown source, a template that cannot be loaded or a failed rendering ends in a refusal
 * before anything is written. Missing fields merely add warnings to a successful answer.
 */
import { getWorkspaceSourcesPath } from '@lumet/shared/config/workspaces/workspace-paths'
import { SOURCE_SLUG_REGEX } from '@lumet/shared/sources/source-slug'
import { writeNewFile } from '@lumet/shared/tool-results/result-files'
import { existsSync } from 'node:fs'
import { mkdir } from 'node:fs/promises'
import { join } from 'node:path'
import * as z from 'zod'
import { Refusal, sessionTool, successResponse } from '../session-tool'
import { renderMustache } from './mustache'
import { getTemplatePath, loadTemplate, validateTemplateData } from './source-template'

export const renderTemplate = sessionTool({
  name: 'render_template',
  description: `Render a source's HTML template with data, for rich views of the source's records.

**Workflow:**
1. Fetch the data from the source
2. Call this tool with the source's slug, the template's ID and the data
3. Output an \`html-preview\` block whose \`"src"\` is the returned file path

Each source lists its templates in its guide.md, under a "Templates" section. Templates use Mustache syntax. The page is written to the session's data folder.`,
  inputSchema: z.object({
    source: z.string().describe('Slug of the source that owns the template'),
    template: z.string().describe('Template ID (e.g., "issue-detail", "issue-list")'),
    data: z.record(z.string(), z.unknown()).describe('JSON data to render into the template'),
  }),
  failure: 'Error writing the page',
  async handler({ workspacePath, dataPath }, { source, template: id, data }) {
    // Joining only makes text; the file system is first asked once the slug has matched the
    // pattern in the next line.
    const folder = join(getWorkspaceSourcesPath(workspacePath), source)
    if (!SOURCE_SLUG_REGEX.test(source) || !existsSync(folder)) {
      throw new Refusal(`Source "${source}" not found at ${folder}`)
    }
    const template = await loadTemplate(folder, id)
    // This also covers an id with a slash or backslash and a file that cannot be read, since
    // `loadTemplate` gives undefined for them too.
    if (!template) {
      const expected = getTemplatePath(folder, id)
      throw new Refusal(`Template "${id}" not found for source "${source}".\n\nExpected file: ${expected}`)
    }
    const { meta, content } = template
    let page: string
    try {
      page = renderMustache(content, data)
    } catch (error) {
      // The renderer throws when a page passes 20,000,000 characters or takes more than 2 seconds.
      // The agent is told which limit it was.
      throw new Refusal(`Error rendering template "${id}": ${(error as Error).message}`, { cause: error })
    }
    // With `recursive`, a folder that already exists is no error.
    await mkdir(dataPath, { recursive: true })
    // Several pages may be rendered at once.
    const { path } = writeNewFile(dataPath, `${source}-${id}-${Date.now()}.html`, page)
    // A field that is absent or null is warned about, but an empty string is accepted. The
    // renderer writes nothing for a missing value, so the page exists all the same, with gaps.
    const warnings = validateTemplateData(meta, data)
    return successResponse(
      [
        `Rendered template: ${meta.name || id}`,
        `Output: ${path}`,
        '',
        'Use this absolute path as the "src" value in your html-preview block.',
        ...(warnings.length > 0 ? describeWarnings(warnings) : []),
      ].join('\n'),
    )
  },
})

function describeWarnings(warnings: string[]): string[] {
  return [
    '',
    'Warnings:',
    ...warnings.map((warning) => `  - ${warning}`),
    'The template was rendered but may have blank sections. Consider re-rendering with the missing fields.',
  ]
}
