import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { createNodeRpcClient } from '@lumet/server-core/transport/node-rpc-client'
import type { SessionEvent } from '@lumet/shared/protocol/session-events'

export interface TrialServers {
  modelUrl: string
  databasePort: number
}

const QUESTION = 'Which products sell best?'

async function startServer(program: string) {
  const child = spawn(process.execPath, [program], { stdio: ['ignore', 'pipe', 'inherit'] })
  process.on('exit', () => child.kill('SIGKILL'))
  let output = ''
  await new Promise<void>((resolve) => {
    child.stdout.on('data', (text: Buffer) => {
      output += text.toString()
      if (/^LUMET_SERVER_TOKEN=.+$/m.test(output)) resolve()
    })
  })
  const read = (name: string) => new RegExp(`^${name}=(.+)$`, 'm').exec(output)?.[1] ?? ''
  return {
    url: read('LUMET_SERVER_URL'),
    token: read('LUMET_SERVER_TOKEN'),
    async stop() {
      const ended = once(child, 'exit')
      child.kill('SIGTERM')
      await ended
    },
  }
}

/** Does what a new user would do first: connects a model and a database, and asks a question. */
export async function prepareTrial(
  serverProgram: string,
  { modelUrl, databasePort }: TrialServers,
): Promise<void> {
  const server = await startServer(serverProgram)
  const visitor = createNodeRpcClient(server.url, { token: server.token })
  const { id: workspaceId } = (await visitor.invoke('server:createWorkspace', 'Shop')) as { id: string }
  const connected = (await visitor.invoke('settings:connectOrvanProvider', {
    providerId: 'openai-compatible',
    protocol: 'openai',
    baseUrl: modelUrl,
    apiKey: 'none-needed',
    modelIds: ['scripted-trial-model'],
  })) as { success: boolean; error?: string }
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
  await Promise.race([answered, new Promise((resolve) => setTimeout(resolve, 30_000))])
  client.destroy()
  await server.stop()
}
