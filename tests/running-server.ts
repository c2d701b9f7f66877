/**
 * The server without windows, for the tests of one file:
 *
 *   beforeAll(async () => {
 *     const running = await startServerWithEngine()
 *     ;({ server, model } = running)
 *     workspaceId = await createWorkspace(server, 'Sales', ['Orders'])
 *     return running.end
 *   })
 */
import { createNodeRpcClient } from '@lumet/server-core/transport/node-rpc-client'
import { buildEngineProgram, writeEngineSettings } from './engine-program'
import { findFreePort } from './free-port'
import {
  startModelEndpoint,
  type ModelEndpoint,
  type ModelEndpointOptions,
} from './model-endpoint/model-endpoint'
import { buildServerProgram, startServerProgram, type RunningServer } from './server-program'

export interface Running {
  server: RunningServer
  /** Starts the server again, once it has ended. */
  restart: (env?: NodeJS.ProcessEnv) => Promise<RunningServer>
  end: () => Promise<void>
}

export interface EngineOptions extends ModelEndpointOptions {
  /** Whether the engine knows the scripted model from the start. */
  isConnected?: boolean
}

export async function startServer(): Promise<Running> {
  return run(await buildServerProgram())
}

/** Chats get their answers from a scripted model. */
export async function startServerWithEngine({
  isConnected = true,
  ...modelOptions
}: EngineOptions = {}): Promise<Running & { model: ModelEndpoint }> {
  const [program, engine, model] = await Promise.all([
    buildServerProgram(),
    buildEngineProgram(),
    startModelEndpoint(modelOptions),
  ])
  if (isConnected) writeEngineSettings(model.url, {}, modelOptions.models)
  const running = await run(program, { ORVAN_CODE_CLI: engine.cliPath })
  const end = async () => {
    await running.end()
    await model.close()
    engine.remove()
  }
  return { ...running, model, end }
}

async function run(
  program: Awaited<ReturnType<typeof buildServerProgram>>,
  env: NodeJS.ProcessEnv = {},
): Promise<Running> {
  let server: RunningServer
  const LUMET_RPC_PORT = String(await findFreePort())
  const start = async (more?: NodeJS.ProcessEnv) =>
    (server = await startServerProgram(program.programPath, { LUMET_RPC_PORT, ...env, ...more }))
  return {
    server: await start(),
    restart: start,
    async end() {
      await server.end('SIGKILL')
      program.remove()
    },
  }
}

/** A workspace with sessions of these names, for a user who has left the set-up for later. Gives its id. */
export async function createWorkspace(
  { url, token }: RunningServer,
  name: string,
  sessionNames: string[] = [],
): Promise<string> {
  const client = createNodeRpcClient(url, { token })
  await client.invoke('onboarding:deferSetup')
  const { id } = (await client.invoke('server:createWorkspace', name)) as { id: string }
  for (const each of sessionNames) await client.invoke('sessions:create', id, { name: each })
  client.destroy()
  return id
}
