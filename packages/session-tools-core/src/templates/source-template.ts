import { join } from 'node:path'
import { readRegularFile } from '@lumet/shared/utils/regular-files'

export interface TemplateMeta {
  name: string
  /** Fields that the data has to have. */
  required: string[]
}

export interface LoadedTemplate {
  meta: TemplateMeta
  content: string
}

export function getTemplatePath(sourceFolder: string, id: string): string {
  return join(sourceFolder, 'templates', `${id}.html`)
}

/** Undefined when there is no such file, or none that can be read. */
export async function loadTemplate(sourceFolder: string, id: string): Promise<LoadedTemplate | undefined> {
  // An id is a file's name, and leads to no other folder.
  if (/[/\\]/.test(id)) return undefined
  try {
    const content = (await readRegularFile(getTemplatePath(sourceFolder, id))).toString()
    return { meta: parseTemplateHeader(content) ?? { name: id, required: [] }, content }
  } catch {
    return undefined
  }
}

/** What to tell of each field that the template has to have and the data lacks. */
export function validateTemplateData({ required }: TemplateMeta, data: Record<string, unknown>): string[] {
  const missing = required.filter((field) => !Object.hasOwn(data, field) || data[field] === null)
  return missing.map((field) => `Missing required field: "${field}"`)
}

/** The comment that a template may open with, such as `<!-- @template issue ... @required title, body -->`. */
function parseTemplateHeader(content: string): TemplateMeta | undefined {
  const comment = /^\s*<!--([^]*?)-->/.exec(content)?.[1] ?? ''
  const read = (tag: string) => new RegExp(`@${tag}\\s+(.*)`).exec(comment)?.[1]?.trim() ?? ''
  const id = read('template')
  if (!id) return undefined
  const required = read('required').split(',')
  return { name: read('name') || id, required: required.map((field) => field.trim()).filter(Boolean) }
}
