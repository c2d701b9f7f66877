import type { TavrelDataSourceRecord } from '@lumet/shared/warehouse/data-source-types'

type Server = Pick<TavrelDataSourceRecord, 'host' | 'port'>

const USUAL_PORT = 5432

const nameByHost = ({ host }: Server) => host.replaceAll(':', '-')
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
    return { ...record, modelFolder: record.modelFolder ?? name }
  })
}
