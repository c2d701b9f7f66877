/*
 * Compares the models stored in the warehouse with the YAML files of the data source by MD5
 * digest, and names those whose content is missing on the other side. Contents are matched and not
 * names, so a model changed on one side turns up in both lists and is merged into one entry at the
 * end.
 */
import { createHash } from 'node:crypto'
import { readdir, readFile } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { loadDataSources } from '../warehouse/data-source-store'
import { callSqlRows, textOf, type WarehouseTarget } from './warehouse-queries'
import { getYamlDir } from './yaml-folder'

/**
 * Line ends are unified as in `readDigests`; both have to treat the text alike, or equal models
 * would differ.
 */
const STORED = `SELECT view_name AS name, md5(replace(yaml_source, chr(13) || chr(10), chr(10))) AS digest
FROM semantic.views WHERE yaml_source IS NOT NULL ORDER BY 1`

async function readDigests(folder: string): Promise<Map<string, string>> {
  const names = (await readdir(folder)).filter((name) => name.endsWith('.yaml') && name !== 'spec.yaml')
  const entries = names.map(async (name): Promise<[string, string]> => {
    // A byte order mark is dropped too, as it would change the digest of an otherwise equal text.
    const text = (await readFile(join(folder, name), 'utf8')).replace(/^\uFEFF/, '').replaceAll('\r\n', '\n')
    return [basename(name, '.yaml'), createHash('md5').update(text).digest('hex')]
  })
  return new Map(await Promise.all(entries))
}

/** The models that pages show otherwise than agents read them: changed by a colleague, or here and not synced yet. */
export async function findDifferingModels(target: WarehouseTarget): Promise<string[]> {
  const rows = await callSqlRows(target, STORED)
  const source = loadDataSources().find(({ id }) => id === target.dataSourceId)
  // Without stored models or a known data source there is nothing to compare with, so no file is
  // reported.
  if (rows.length === 0 || !source) return []
  const files = await readDigests(getYamlDir(source.modelFolder, target.database))
  const inFiles = new Set(files.values())
  const stored = new Set(rows.map(({ digest }) => digest))
  const ofDatabase = rows.filter(({ digest }) => !inFiles.has(textOf(digest))).map(({ name }) => textOf(name))
  const ofFiles = [...files].filter(([, digest]) => !stored.has(digest)).map(([name]) => name)
  return [...new Set([...ofDatabase, ...ofFiles])]
}
