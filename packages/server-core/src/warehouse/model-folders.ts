import type { TavrelDataSourceRecord } from '@lumet/shared/warehouse/data-source-types'
import { cpSync, existsSync, mkdirSync, readdirSync, renameSync, rmdirSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'

/** Holds a folder for each server, with one for each of its databases. */
export const getModelsRoot = () => join(homedir(), '.orvan', 'ontology')

type Server = Pick<TavrelDataSourceRecord, 'host' | 'port'>

const USUAL_PORT = 5432

/** What can't stand in a folder's name. Some hosts are the folder of a socket. */
const UNFIT = /[/\\:*?"<>|\0-\x1f]|^\.+$/g

const toFolderName = (text: string) => text.replace(UNFIT, '-')
const nameByHost = ({ host }: Server) => toFolderName(host)
/** No host's name holds a "+". */
const nameByPort = (server: Server) => `${nameByHost(server)}+${server.port}`

/** The folder of a server's semantic models: data sources of one server share it, other servers of its host don't. */
export function chooseModelFolder(server: Server, others: TavrelDataSourceRecord[]): string {
  const ofHost = others.filter(({ host }) => host === server.host)
  const same = ofHost.find(({ port }) => port === server.port)
  if (same) return same.modelFolder
  const isTaken = ofHost.some(({ modelFolder }) => modelFolder === nameByHost(server))
  return server.port === USUAL_PORT && !isTaken ? nameByHost(server) : nameByPort(server)
}

/** The servers of a host once shared a folder. It stays with the one on the usual port, or else with the first. */
export function withModelFolders(
  records: (Omit<TavrelDataSourceRecord, 'modelFolder'> & { modelFolder?: string })[],
): TavrelDataSourceRecord[] {
  return records.map((record) => {
    const ofHost = records.filter(({ host }) => host === record.host)
    const owner = ofHost.find(({ port }) => port === USUAL_PORT) ?? ofHost[0]
    const name = owner?.port === record.port ? nameByHost(record) : nameByPort(record)
    const { modelFolder = name } = record
    return { ...record, modelFolder: toFolderName(modelFolder) === modelFolder ? modelFolder : name }
  })
}

/** A data source takes its models along to its server's new address. What others at the old one use stays there, too. */
export function moveModels(
  { modelFolder, database }: Pick<TavrelDataSourceRecord, 'modelFolder' | 'database'>,
  newFolder: string,
  others: TavrelDataSourceRecord[],
): void {
  const [from, to] = [modelFolder, newFolder].map((name) => join(getModelsRoot(), name)) as [string, string]
  if (from === to || !existsSync(from)) return
  mkdirSync(to, { recursive: true })
  const staying = others.filter((other) => other.modelFolder === modelFolder)
  // That of another server: it is no new address of this one.
  const isKnown = (name: string) =>
    others.some((other) => other.modelFolder === newFolder && other.database === name)
  for (const name of readdirSync(from)) {
    const [source, target] = [join(from, name), join(to, name)]
    if (isKnown(name) || existsSync(target) || (staying.length > 0 && name !== database)) continue
    if (staying.some((other) => other.database === name)) cpSync(source, target, { recursive: true })
    else renameSync(source, target)
  }
  if (readdirSync(from).length === 0) rmdirSync(from)
}
