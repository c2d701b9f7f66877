import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { setTimeout as sleep } from 'node:timers/promises'

export interface Request {
  path: string
  authorization?: string
  body: Record<string, unknown>
}

/** The bot API and the media store on this machine, where a test is the bot's users. */
export interface ScriptedWeixin {
  url: string
  /** Every request but those for messages, oldest first. */
  requests: Request[]
  /** What the next polls get, one after the other; without any they wait. */
  updates: object[]
  /** The cursors that came with the polls. */
  cursors: string[]
  /** What the media store holds, by reference. */
  files: Record<string, Buffer>
  /** Goes before the usual answer to a path. */
  answers: Record<string, object>
  close(): Promise<void>
}

export async function startScriptedWeixin(): Promise<ScriptedWeixin> {
  const weixin: ScriptedWeixin = {
    url: '',
    requests: [],
    updates: [],
    cursors: [],
    files: {},
    answers: {},
    close: () =>
      new Promise((resolve) => {
        server.close(() => resolve())
        server.closeAllConnections()
      }),
  }

  async function poll(cursor: string, isGone: () => boolean): Promise<object> {
    weixin.cursors.push(cursor)
    while (weixin.updates.length === 0 && !isGone()) await sleep(5)
    return weixin.updates.shift() ?? {}
  }

  async function handle(request: IncomingMessage, response: ServerResponse) {
    const { pathname: path, searchParams } = new URL(request.url!, 'http://weixin')
    const chunks: Buffer[] = []
    for await (const chunk of request) chunks.push(chunk as Buffer)
    const content = Buffer.concat(chunks)
    const reference = searchParams.get('encrypted_query_param') ?? ''
    if (path === '/c2c/download')
      return response.writeHead(reference in weixin.files ? 200 : 404).end(weixin.files[reference])
    if (path === '/c2c/upload') {
      weixin.files[`stored-${reference}`] = content
      return response.writeHead(200, { 'x-encrypted-param': `stored-${reference}` }).end()
    }
    const body = JSON.parse(content.toString()) as Record<string, unknown>
    const method = path.split('/').at(-1)!
    if (method !== 'getupdates')
      weixin.requests.push({ path: method, authorization: request.headers.authorization, body })
    const usual: Record<string, object> = {
      getconfig: { typing_ticket: 'ticket' },
      getuploadurl: { upload_param: 'slot' },
    }
    const answer =
      weixin.answers[method] ??
      (method === 'getupdates'
        ? await poll(String(body.get_updates_buf), () => response.destroyed)
        : (usual[method] ?? {}))
    response.writeHead(200, { 'content-type': 'application/json' }).end(JSON.stringify(answer))
  }

  const server = createServer((request, response) => {
    handle(request, response).catch(() => response.destroy())
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  weixin.url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  return weixin
}
