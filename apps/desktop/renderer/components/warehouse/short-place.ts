import type { TavrelDataSourceRecord } from '@lumet/shared/warehouse/data-source-types'

type Server = Pick<TavrelDataSourceRecord, 'host' | 'port'>

/** An address of numbers is only whole of use. */
const shortHost = ({ host }: Server) => (/^[\d.]+$/.test(host) ? host : host.split('.')[0]!.slice(0, 20))
const whole = ({ host, port }: Server) => `${host}:${port}`
const SHORT_FORMS = [shortHost, (server: Server) => `${shortHost(server)}:${server.port}`]

/** As much of a server's name as a list has room for, and as much as tells it from the list's other servers. */
export function shortPlace(server: Server, all: readonly Server[]): string {
  const others = all.filter((other) => whole(other) !== whole(server))
  const isClear = (write: (server: Server) => string) =>
    others.every((other) => write(other) !== write(server))
  return (SHORT_FORMS.find(isClear) ?? whole)(server)
}
