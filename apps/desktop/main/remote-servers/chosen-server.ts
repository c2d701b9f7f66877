import { isPrivateLine } from '@lumet/server-core/transport/private-line'
import { ShellError } from '../../shell/shell-types'

export interface ChosenServer {
  url: string
  token: string
}

/**
 * The server that the environment names, for an app that is to run none itself. Fails with what to change: no window
 * could say it that can't reach its server.
 */
export function findChosenServer(): ChosenServer | undefined {
  const { LUMET_SERVER_URL, LUMET_SERVER_TOKEN } = process.env
  const url = LUMET_SERVER_URL?.trim()
  if (!url) return undefined
  const problem = findAddressProblem(url)
  if (problem) throw new ShellError(`LUMET_SERVER_URL is ${url}. ${problem}`)
  const token = LUMET_SERVER_TOKEN?.trim()
  if (!token)
    throw new ShellError(
      'LUMET_SERVER_TOKEN is missing: the server was given it, or shows it when it starts.',
    )
  return { url, token }
}

function findAddressProblem(url: string): string | undefined {
  if (!/^wss?:\/\//i.test(url) || !URL.canParse(url)) {
    return 'It must be an address such as wss://server.example:9100, or ws://127.0.0.1:9100 on this machine.'
  }
  const { hostname, port } = new URL(url)
  if (['0.0.0.0', '[::]'].includes(hostname)) {
    return `That stands for every address of the server's machine: write its name in place of ${hostname}.`
  }
  if (isPrivateLine(url)) return undefined
  return `Without encryption others could read the token on the way. Give the server a certificate and write wss://, or reach it through "ssh -N -L ${port || 80}:127.0.0.1:${port || 80} ${hostname}" and write ws://127.0.0.1:${port || 80}.`
}
