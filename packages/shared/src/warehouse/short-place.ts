import type { TavrelDataSourceRecord } from './data-source-types'

type Server = Pick<TavrelDataSourceRecord, 'host' | 'port'>

/** An address of numbers is only whole of use. */
const shortHost = ({ host }: Server) => (/^[\d.]+$/.test(host) ? host : host.split('.')[0]!.slice(0, 20))
const whole = ({ host, port }: Server) => `${host}:${port}`
const SHORT_FORMS = [shortHost, (server: Server) => `${shortHost(server)}:${server.port}`]

function shortServer(server: Server, all: readonly Server[]): string {
  const others = all.filter((other) => whole(other) !== whole(server))
  const isClear = (write: (server: Server) => string) =>
    others.every((other) => write(other) !== write(server))
  return (SHORT_FORMS.find(isClear) ?? whole)(server)
}

type Source = Server & Pick<TavrelDataSourceRecord, 'id' | 'name' | 'user' | 'database'>

const findNamesakes = ({ id, name }: Source, all: readonly Source[]) =>
  all.filter((other) => other.id !== id && other.name === name)

/** As much of a data source's address as a list has room for, and as much as tells it from the list's others. */
export function shortPlace(source: Source, all: readonly Source[]): string {
  const server = shortServer(source, all)
  const isAlone = findNamesakes(source, all).every((other) => whole(other) !== whole(source))
  return isAlone ? server : `${source.user}@${server}/${source.database}`
}

/** Its name, with its address where others have the same name. */
export function clearName(source: Source, all: readonly Source[]): string {
  return findNamesakes(source, all).length > 0 ? `${source.name} (${shortPlace(source, all)})` : source.name
}
