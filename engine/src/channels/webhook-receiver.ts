import { isSameSecret } from '@lumet/shared/utils/same-secret'
import type { ChannelBase } from '@lumet/engine-channels/base/channel-base'
import type { SessionTarget } from '@lumet/engine-channels/envelope'
import { errorLine, logChannel } from '@lumet/engine-channels/text/channel-log'
import { ChannelLoopSkippedError } from '@lumet/engine-channels/turns/skipped-error'
import { resolveChannelWebhookTarget, type WebhookTask } from '@lumet/engine-channels/webhooks/webhook-task'
import { createServer, type IncomingMessage } from 'node:http'
import type { AddressInfo } from 'node:net'
import { optionalText } from '../params'
import { asRecord } from '../settings/settings-file'

const MAX_BODY_BYTES = 1024 * 1024
const TASK_TIMEOUT_MS = 600_000
/** Of each source. A program out of order may report the same a thousand times, and each event costs a turn of the model. */
const MAX_OPEN_EVENTS = 100

class Refusal extends Error {
  constructor(
    readonly status: number,
    message: string,
  ) {
    super(message)
  }
}

async function readBody(request: IncomingMessage): Promise<unknown> {
  const chunks: Buffer[] = []
  let size = 0
  for await (const chunk of request) {
    size += (chunk as Buffer).length
    if (size > MAX_BODY_BYTES) throw new Refusal(413, 'The event is too large.')
    chunks.push(chunk as Buffer)
  }
  try {
    return JSON.parse(Buffer.concat(chunks).toString('utf8'))
  } catch {
    throw new Refusal(400, 'The event must be JSON.')
  }
}

/** An event may say what it is; otherwise all of it is its payload. */
function toTask(channelName: string, source: string, targetRef: string, body: unknown): WebhookTask {
  const event = asRecord(body)
  const eventType = optionalText(event.eventType) ?? 'event'
  return {
    channelName,
    source,
    targetRef,
    eventType,
    title: optionalText(event.title) ?? `${eventType} from ${source}`,
    ...(optionalText(event.summary) && { summary: optionalText(event.summary) }),
    payload: 'payload' in event ? event.payload : body,
  }
}

function findTarget({ name, config }: ChannelBase, source: string, targetRef: string): SessionTarget {
  try {
    return resolveChannelWebhookTarget(name, config.webhooks, source, targetRef)
  } catch (error) {
    throw new Refusal(404, (error as Error).message)
  }
}

/**
 * Takes in events for the channels that have sources for them, from programs on this machine:
 * `POST /<channel>/<source>/<target>` with the source's secret as bearer token.
 */
export async function startWebhookReceiver(
  channels: ReadonlyMap<string, ChannelBase>,
  port: number,
): Promise<{ port: number; close: () => void }> {
  /** By channel and source. */
  const openEvents = new Map<string, number>()

  async function accept(request: IncomingMessage) {
    const [name = '', source = '', targetRef = ''] = request.url!.slice(1).split('/').map(decodeURIComponent)
    const channel = channels.get(name)
    const sources = channel?.config.webhooks?.sources ?? {}
    const secret = Object.hasOwn(sources, source) ? sources[source]!.secret : undefined
    const given = /^Bearer (.+)$/.exec(request.headers.authorization ?? '')?.[1]
    // Whoever has no secret doesn't learn which sources there are.
    if (!channel || !secret || !given || !isSameSecret(secret, given))
      throw new Refusal(401, 'Unknown source or secret.')
    if (request.method !== 'POST') throw new Refusal(405, 'Events are posted.')
    const target = findTarget(channel, source, targetRef)
    const task = toTask(name, source, targetRef, await readBody(request))
    const from = `${name}/${source}`
    const open = openEvents.get(from) ?? 0
    if (open >= MAX_OPEN_EVENTS) throw new Refusal(429, 'Too many events wait to be looked into.')
    openEvents.set(from, open + 1)
    channel
      .runWebhookTask(task, { timeoutMs: TASK_TIMEOUT_MS })
      .catch(async (error: unknown) => {
        const text = `The event "${errorLine(task.title, 200)}" could not be looked into: ${errorLine(error)}`
        logChannel(channel, text)
        // Its sender has been told that all is well.
        if (!(error instanceof ChannelLoopSkippedError)) await channel.pushProactive(target, text)
      })
      .catch((error: unknown) => logChannel(channel, `its chat could not be told: ${errorLine(error)}`))
      .finally(() => openEvents.set(from, openEvents.get(from)! - 1))
  }

  const server = createServer((request, response) => {
    accept(request).then(
      () => response.writeHead(202).end(),
      (error: unknown) => {
        const status = error instanceof Refusal ? error.status : 400
        // What is left of a large event is not waited for.
        response.writeHead(status, { connection: 'close' }).end(`${(error as Error).message}\n`)
      },
    )
  })
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject)
    server.listen(port, '127.0.0.1', resolve)
  })
  return {
    port: (server.address() as AddressInfo).port,
    close() {
      server.close()
      server.closeAllConnections()
    },
  }
}
