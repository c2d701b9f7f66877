import { mkdirSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'

/** Builds the engine's program for one test file; `remove` belongs into its `afterAll`. */
export async function buildEngineProgram(): Promise<{ cliPath: string; remove: () => void }> {
  return { cliPath: join(import.meta.dirname, '../vendor/orvan-code/dist/cli.js'), remove: () => {} }
}

/** Points the engine at a model endpoint, as a connected provider would. */
export function writeEngineSettings(
  endpointUrl: string,
  more: Record<string, unknown> = {},
  models = ['scripted-model'],
  generationConfig: Record<string, unknown> = {},
): void {
  const folder = join(homedir(), '.orvan')
  mkdirSync(folder, { recursive: true })
  const settings = {
    modelProviders: {
      openai: models.map((id) => ({
        id,
        name: `Scripted ${id}`,
        baseUrl: endpointUrl,
        envKey: 'SCRIPTED_KEY',
        generationConfig,
      })),
    },
    env: { SCRIPTED_KEY: 'secret-key' },
    ...more,
  }
  writeFileSync(join(folder, 'settings.json'), JSON.stringify(settings))
}
