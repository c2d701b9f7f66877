/*
 * Finds a workflow's script in the user's home folder and, when there are arguments, writes a copy
 * with the tables and the model folder's name set into its text. Older copies of the same workflow
 * are removed before the new one is written.
 */
import type { OntologyWorkflowArgs } from '@lumet/shared/protocol/contracts/ontology'
import { existsSync } from 'node:fs'
import { mkdir, readFile, readdir, rm, writeFile } from 'node:fs/promises'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { getYamlDir } from './yaml-folder'

/**
 * Has to match the script's statement character for character; where it doesn't, replace changes
 * nothing and the copy keeps reading args.
 */
const TABLES_STATEMENT = 'const tables = (args && args.tables) || []'

/**
 * Without separators a name can't lead out of the workflows folder when it is joined to it.
 */
const isPlainName = (name: string) => name !== '.' && name !== '..' && !/[/\\\0]/.test(name)

/** The text as it stands inside a string literal of a script, whatever quotes that has. */
const escapeForScript = (text: string) =>
  JSON.stringify(text)
    .slice(1, -1)
    .replace(/['`$]/g, (sign) => `\\x${sign.charCodeAt(0).toString(16)}`)

/** The script of a workflow; with arguments, a copy that holds them. Null when there is none of that name. */
export async function resolveWorkflowScript(
  name: string,
  args?: OntologyWorkflowArgs,
): Promise<string | null> {
  const folder = join(homedir(), '.orvan', 'workflows')
  const script = join(folder, `${name}.js`)
  if (!isPlainName(name) || !existsSync(script)) return null
  if (!args || Object.keys(args).length === 0) return script

  const { host = 'default', database = 'default', tables = [] } = args
  // Throws on a host or database that can't be a folder name, before old copies are removed or
  // anything is written.
  const yamlFolder = getYamlDir(host, database)
  await removeCopies(folder, `_tmp_${name}_`)
  // The replacements are functions because replace would read $& or $$ in a plain string as a
  // pattern.
  const text = (await readFile(script, 'utf8'))
    .replace(TABLES_STATEMENT, () => `const tables = ${JSON.stringify(tables)}`)
    .replaceAll('__DB_PATH__', () => escapeForScript(`${host}/${database}`))
  await mkdir(yamlFolder, { recursive: true })
  const copy = join(folder, `_tmp_${name}_${Date.now()}.js`)
  await writeFile(copy, text)
  return copy
}

async function removeCopies(folder: string, prefix: string): Promise<void> {
  // A folder that can't be read counts as one without copies, and a copy that can't be removed is
  // left: neither stops the new copy from being made.
  const names = await readdir(folder).catch(() => [])
  const copies = names.filter((name) => name.startsWith(prefix) && name.endsWith('.js'))
  await Promise.all(copies.map((name) => rm(join(folder, name), { force: true }).catch(() => {})))
}
