import { existsSync, readdirSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import type { AcpMcpServer } from '@lumet/shared/dadud/core/agent-types'
import type { NewSource } from '@lumet/shared/sources/create-source'
import type { TavrelDataSourceRecord } from '@lumet/shared/warehouse/data-source-types'
import { writeEncryptedConfig } from './encrypted-config'

export const TAVREL_SOURCE_SLUG = 'tavrel'
export const TAVREL_SOURCE_NAME = 'Tavrel Database'

export function getTavrelSourceSlug(): string {
  return TAVREL_SOURCE_SLUG
}

export interface ServerCommand {
  command: string
  args: string[]
}

const isWindows = () => process.platform === 'win32'

function findResource(...path: string[]): string {
  const base = process.env.LUMET_RESOURCES_BASE
  if (!base) return ''
  const places = [join(base, 'dist', 'resources', ...path), join(base, 'resources', ...path)]
  return places.find((place) => existsSync(place)) ?? ''
}

export function mcpServerDirFromEnv(): string {
  return findResource('tavrel-mcp-server')
}

export function officialSkillDirFromEnv(): string {
  return findResource('skills', 'tavrel-product-knowledge')
}

export function buildMcpRuntimeEnv(serverDir: string): Record<string, string> {
  const library = join(serverDir, isWindows() ? 'lib-win' : 'lib')
  if (!serverDir || !existsSync(library)) return {}
  const win32 = join(library, 'win32')
  const folders = isWindows()
    ? [library, win32, join(win32, 'lib'), join(win32, 'lib', 'pythonwin'), join(serverDir, 'src')]
    : [library, join(serverDir, 'src')]
  // The server runs in the folders that agents work in: Python files that lie there must not run for its own modules.
  return { PYTHONPATH: folders.join(delimiter), PYTHONSAFEPATH: '1' }
}

/** The interpreter that ships, or is linked, in the server's folder. */
export function findBundledPython(serverDir: string): string | null {
  const runtime = join(serverDir, isWindows() ? 'python-runtime-win' : 'python-runtime')
  if (!existsSync(runtime) || !existsSync(join(serverDir, isWindows() ? 'lib-win' : 'lib'))) return null
  if (isWindows()) {
    const python = join(runtime, 'python', 'python.exe')
    return existsSync(python) ? python : null
  }
  const versions = readdirSync(runtime).filter(
    (name) => name.startsWith('cpython-3.11.') && existsSync(join(runtime, name, 'bin', 'python3')),
  )
  const processor = process.arch === 'arm64' ? 'aarch64' : 'x86_64'
  const version = versions.find((name) => name.includes(processor)) ?? versions[0]
  return version ? join(runtime, version, 'bin', 'python3') : null
}

export function buildTavrelMcpCommand(): ServerCommand {
  const serverDir = mcpServerDirFromEnv()
  const python = serverDir && findBundledPython(serverDir)
  if (python) return { command: python, args: ['-m', 'tavrel_mcp_server', '--transport', 'stdio'] }
  const folder = serverDir ? ['--directory', serverDir] : []
  return { command: process.env.LUMET_UV || 'uv', args: ['run', ...folder, 'tavrel-mcp-server'] }
}

/** Brings the configuration up to date first, so that the server starts with what is stored now. */
export async function buildTavrelMcpEnv(): Promise<Record<string, string>> {
  const knowledge = officialSkillDirFromEnv()
  return {
    ...buildTavrelMcpEnvForTest(await writeEncryptedConfig()),
    ...(knowledge && { TAVREL_KB_OFFICIAL_DIR: knowledge }),
  }
}

/** What the server can't do without. A connection test gives it no more. */
export function buildTavrelMcpEnvForTest(configPath: string): Record<string, string> {
  return { TAVREL_CONFIG_FILE: configPath, ...buildMcpRuntimeEnv(mcpServerDirFromEnv()) }
}

/** The server as agents are told of it. */
export async function buildAcpMcpServer(): Promise<AcpMcpServer> {
  const env = Object.entries(await buildTavrelMcpEnv()).map(([name, value]) => ({ name, value }))
  return { name: TAVREL_SOURCE_SLUG, ...buildTavrelMcpCommand(), env }
}

/** The server as a source of a workspace, for `createSource`. */
export async function buildTavrelSourceInput({
  name,
}: Pick<TavrelDataSourceRecord, 'name'>): Promise<NewSource> {
  return {
    name: `${TAVREL_SOURCE_NAME} — ${name}`,
    provider: TAVREL_SOURCE_SLUG,
    type: 'mcp',
    enabled: true,
    mcp: {
      transport: 'stdio',
      ...buildTavrelMcpCommand(),
      env: await buildTavrelMcpEnv(),
      authType: 'none',
    },
  }
}
