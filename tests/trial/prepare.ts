/*
 * Starts a server program, sets it up over RPC as a new user would, and stops it again. The order
 * matters at first: the workspace must exist before a client can be tied to it, and the data
 * source before it can be bound. After that the question, the knowledge base, the measurements and
 * the helpers run side by side. Any of the last three that fails makes the whole preparation fail,
 * while an answer that doesn't come is only waited for.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { createNodeRpcClient } from '@lumet/server-core/transport/node-rpc-client'
import type { KbToolResult } from '@lumet/shared/warehouse/data-source-types'
import { getWorkspaceOrThrow } from '@lumet/shared/config/workspaces/workspace-registry'
import type { SessionEvent } from '@lumet/shared/protocol/session-events'
import { join } from 'node:path'
import { BEST_SELLERS, writeSkillsAndAutomation } from './shop-helpers'

export interface TrialServers {
  modelUrl: string
  databasePort: number
}

const QUESTION = 'Which products sell best?'

async function startServer(program: string) {
  // Errors of the server go straight to this process's own stderr, while stdout is piped because
  // the address and token are read from it.
  const child = spawn(process.execPath, [program], { stdio: ['ignore', 'pipe', 'inherit'] })
  // An `exit` handler can only do synchronous work, so it kills at once and doesn't wait. It keeps
  // the server from outliving this process when a step throws before `stop`.
  process.on('exit', () => child.kill('SIGKILL'))
  let output = ''
  await new Promise<void>((resolve) => {
    // A chunk may end in the middle of a line, so the text is gathered and searched as a whole.
    // The address is read right afterwards, so the server has to print it no later than the token.
    child.stdout.on('data', (text: Buffer) => {
      output += text.toString()
      if (/^LUMET_SERVER_TOKEN=.+$/m.test(output)) resolve()
    })
  })
  const read = (name: string) => new RegExp(`^${name}=(.+)$`, 'm').exec(output)?.[1] ?? ''
  return {
    url: read('LUMET_SERVER_URL'),
    token: process.env.LUMET_SERVER_TOKEN || read('LUMET_SERVER_TOKEN'),
    async stop() {
      // Listens before the signal is sent, so that the exit can't be missed.
      const ended = once(child, 'exit')
      child.kill('SIGTERM')
      await ended
    },
  }
}

type Client = ReturnType<typeof createNodeRpcClient>

const TERMS = `## Revenue
What customers paid: quantity times price of all order items. Returned orders don't count.

## Active customer
A customer with at least one order in the last 90 days that was not returned.

## Best seller
The product of which most pieces were sold, whatever they cost.`

const RETURNS = `## How long
Customers can return an order within 30 days.

## What happens then
The order's status becomes "returned", and its revenue is taken out of all reports.`

async function keepKnowledge(client: Client): Promise<void> {
  // A failed tool answers with `success: false` and doesn't reject, so the failure is turned into
  // an error here. Otherwise the preparation would go on with missing data.
  const kb = async (tool: string, args: object) => {
    const answer = (await client.invoke('tavrel:kb:callTool', tool, args)) as KbToolResult
    if (!answer.success) throw new Error(`${tool} failed: ${answer.error}`)
    return answer.data
  }
  const about = { name: 'Shop terms', description: 'What the words in our reports mean' }
  const { base_id } = (await kb('kb_create_base', about)) as { base_id: string }
  await kb('kb_add_document', { base_id, title: 'Metrics', content: TERMS, tags: ['metrics', 'reports'] })
  await kb('kb_add_document', { base_id, title: 'Returns', content: RETURNS, source: 'Shop handbook' })
}

/** The charts need some measurements to begin with. */
async function measure(client: Client, instanceId: string): Promise<void> {
  await client.invoke('tavrel:dataSources:setCloudCredentials', 'trial', 'none-needed', '')
  const args = { instance_id: instanceId, key: 'tavrel_conn_count' }
  // The calls run one after another, so the six measurements are taken at successive moments.
  for (let i = 0; i < 6; i++) {
    await client.invoke('tavrel:dataSources:callCloudTool', 'get_instance_metrics', args)
  }
}

/** Gives the shop's agents a source, two skills and an automation that ran once. */
async function addHelpers(client: Client, workspaceId: string): Promise<void> {
  // The source is a script next to this one, run by the same Node executable, so nothing has to be
  // found on the `PATH`.
  await client.invoke('sources:create', workspaceId, {
    name: 'Stock',
    provider: 'trial',
    type: 'mcp',
    enabled: true,
    mcp: { transport: 'stdio', command: process.execPath, args: [join(import.meta.dirname, 'stock.mjs')] },
  })
  // Writes directly into the workspace's folder, past the server. This works only while this
  // process and the server look at the same workspace registry, and the server inherits this
  // environment for that.
  writeSkillsAndAutomation(getWorkspaceOrThrow(workspaceId).rootPath)
  const { id: automationId, name: automationName, permissionMode, labels, actions } = BEST_SELLERS
  // The fields come from the same object as the automation's id, so a change to `BEST_SELLERS`
  // reaches the run as well.
  const request = { workspaceId, automationId, automationName, permissionMode, labels, actions }
  await client.invoke('automations:test', request)
}

/** Does what a new user would do first: connects a model and a database, asks a question, and notes what words mean. */
export async function prepareTrial(
  serverProgram: string,
  { modelUrl, databasePort }: TrialServers,
): Promise<void> {
  const server = await startServer(serverProgram)
  // There is no workspace yet, so this first client has none. It makes way for one that carries
  // the new workspace's id.
  const visitor = createNodeRpcClient(server.url, { token: server.token })
  const { id: workspaceId } = (await visitor.invoke('server:createWorkspace', 'Shop')) as { id: string }
  const connected = (await visitor.invoke('settings:connectOrvanProvider', {
    providerId: 'openai-compatible',
    protocol: 'openai',
    baseUrl: modelUrl,
    apiKey: 'none-needed',
    modelIds: ['scripted-trial-model'],
  })) as { success: boolean; error?: string }
  // A refused connection is told in the answer and not thrown, so it has to be checked here,
  // before a question is sent to a model that isn't there.
  if (!connected.success) throw new Error(`The scripted model could not be connected: ${connected.error}`)
  visitor.destroy()

  const client = createNodeRpcClient(server.url, { token: server.token, workspaceId })
  const source = (await client.invoke('tavrel:dataSources:create', {
    name: 'Shop (trial)',
    host: '127.0.0.1',
    port: databasePort,
    user: 'postgres',
    password: 'postgres',
    database: 'postgres',
  })) as { id: string }
  await client.invoke('tavrel:dataSources:bind', workspaceId, source.id)

  const session = (await client.invoke('sessions:create', workspaceId, { permissionMode: 'ask' })) as {
    id: string
  }
  // The listener is in place before the message is sent, since a quick answer could otherwise be
  // over unheard. Permission requests are answered here because the session asks and nobody sits
  // in front of it; without a reply the turn would stand still until the time limit.
  const answered = new Promise<void>((resolve) => {
    client.on('session:event', (event) => {
      const pushed = event as SessionEvent
      if (pushed.type === 'complete') resolve()
      if (pushed.type === 'permission_request') {
        void client.invoke(
          'sessions:respondToPermission',
          pushed.sessionId,
          pushed.request.requestId,
          true,
          false,
        )
      }
    })
  })
  await client.invoke('sessions:sendMessage', session.id, QUESTION)
  // After 30 seconds the wait ends without an error, so a slow or missing answer doesn't stop the
  // rest.
  const isAnswered = Promise.race([answered, new Promise((resolve) => setTimeout(resolve, 30_000))])
  const helpers = addHelpers(client, workspaceId)
  await Promise.all([isAnswered, keepKnowledge(client), measure(client, source.id), helpers])
  // The client goes first, so that it doesn't see the server's end as a lost connection.
  client.destroy()
  await server.stop()
}
