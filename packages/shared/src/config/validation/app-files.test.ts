import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { validateConfig } from './validate-global-config'
import { validatePreferences } from './validate-preferences'
import { validateThemeContent, validateThemeOverrideContent } from './validate-theme'
import { validateToolIcons } from './validate-tool-icons'
import { formatValidationResult } from './validation-result'
import type { ValidationResult } from './validation-types'

let folder: string

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'lumet-config-'))
  process.env.LUMET_CONFIG_DIR = folder
})

const save = (path: string, content: unknown): void => {
  mkdirSync(join(folder, path, '..'), { recursive: true })
  writeFileSync(join(folder, path), typeof content === 'string' ? content : JSON.stringify(content))
}

const errorPaths = (result: ValidationResult): string[] => result.errors.map((issue) => issue.path)
const warningPaths = (result: ValidationResult): string[] => result.warnings.map((issue) => issue.path)

const connection = (slug: string, more: object = {}): object => ({
  slug,
  name: slug,
  providerType: 'orvan',
  authType: 'none',
  createdAt: 1,
  ...more,
})

const config = (more: object = {}): object => ({
  workspaces: [{ id: 'ws_1', name: 'One', createdAt: 1 }],
  activeWorkspaceId: 'ws_1',
  activeSessionId: null,
  ...more,
})

test('a result reads as a list of findings with their remedies', () => {
  expect(formatValidationResult(validateConfig())).toBe(
    [
      'Configuration has errors:',
      '',
      '**Errors:**',
      '- `config.json` at ``: Config file does not exist',
      '  → Run setup to create initial configuration',
      '',
    ].join('\n'),
  )
  save('config.json', `\uFEFF${JSON.stringify(config())}`)
  expect(formatValidationResult(validateConfig())).toBe('All configuration files are valid.')
  expect(formatValidationResult(validatePreferences())).toBe(
    'Configuration is valid with warnings:\n\n**Warnings:**\n- `preferences.json` at ``: Preferences file does not exist (using defaults)',
  )
})

test.each<[string, object, string[], string[]]>([
  ['a missing field', { activeSessionId: undefined }, ['activeSessionId'], []],
  [
    'a bad time in a list',
    { workspaces: [{ id: 'a', name: 'A', createdAt: 0.5 }] },
    ['workspaces.0.createdAt'],
    [],
  ],
  ['an active workspace that is gone', { activeWorkspaceId: 'ws_9' }, ['activeWorkspaceId'], []],
  ['any active workspace while there are none', { workspaces: [], activeWorkspaceId: 'ws_9' }, [], []],
  [
    'connections that share a slug',
    { llmConnections: [connection('a'), connection('a'), connection('a')] },
    ['llmConnections[1].slug', 'llmConnections[2].slug'],
    [],
  ],
  [
    'a default connection that is gone',
    { llmConnections: [], defaultLlmConnection: 'a' },
    [],
    ['defaultLlmConnection'],
  ],
  ['a default connection without a list', { defaultLlmConnection: 'a' }, [], []],
  [
    'a custom endpoint',
    { llmConnections: [connection('a', { customEndpoint: {} })] },
    ['llmConnections.0.customEndpoint.api'],
    [],
  ],
  ['the old name of a thinking level', { defaultThinkingLevel: 'think' }, [], []],
  ['no thinking level', { defaultThinkingLevel: 'hard' }, ['defaultThinkingLevel'], []],
])('config.json with %s', (_case, change, errors, warnings) => {
  save('config.json', config(change))
  const result = validateConfig()
  expect([errorPaths(result), warningPaths(result)]).toEqual([errors, warnings])
})

test('preferences without a name and a time zone are valid, a damaged file is not', () => {
  save('preferences.json', {})
  expect(warningPaths(validatePreferences())).toEqual(['name', 'timezone'])
  save('preferences.json', '{')
  expect(validatePreferences().errors[0]?.message).toMatch(/^Invalid JSON: ./)
})

test.each<[string, object, string[]]>([
  ['preset', { name: 'A', accent: '#fff', dark: { odd: 1 }, odd: 1, mode: 'scenic' }, []],
  ['preset', { name: 'A', paper: '#fff' }, ['root']],
  ['override', { accent: '#fff', dark: { paper: '#000' } }, []],
  ['override', {}, ['root']],
  ['override', { name: 'A', accent: '#fff' }, ['root']],
  ['override', { accent: '#fff', dark: { odd: 1 } }, ['dark']],
  ['override', { mode: 'scenic' }, ['backgroundImage']],
])('theme %s %j', (kind, theme, errors) => {
  const check = kind === 'preset' ? validateThemeContent : validateThemeOverrideContent
  expect(errorPaths(check(JSON.stringify(theme)))).toEqual(errors)
})

test('tool icons: ids are unique, commands have one owner, icons exist', () => {
  const tool = (id: string, icon: string, ...commands: string[]): object => ({
    id,
    displayName: id,
    icon,
    commands,
  })
  save('tool-icons/Git.PNG', '')
  save('tool-icons/tool-icons.json', {
    version: 1,
    tools: [tool('git', 'Git.PNG', 'git', 'git'), tool('hub', 'hub', 'git'), tool('git', 'Git.PNG', 'tig')],
  })
  const result = validateToolIcons()
  expect(errorPaths(result)).toEqual(['tools[id=git]'])
  expect(result.warnings.map((issue) => `${issue.file} ${issue.message}`)).toEqual([
    "tool-icons/tool-icons.json Command 'git' is also mapped by tool 'git'",
    "tool-icons/tool-icons.json Command 'git' is also mapped by tool 'git'",
    "tool-icons/tool-icons.json Icon 'hub' has unrecognized extension ''",
    "tool-icons/hub Icon file 'hub' not found in tool-icons directory",
  ])

  save('tool-icons/tool-icons.json', { tools: [tool('a', 'a.png', 'a')] })
  expect(errorPaths(validateToolIcons())).toEqual(['version'])
  expect(warningPaths(validateToolIcons())).toEqual(['tools[id=a].icon'])
})
