import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { createSession } from '../sessions/session'
import { updateSettings } from '../settings/settings-file'
import { globTool } from './glob'
import { grepTool } from './grep'
import type { Tool, ToolContext } from './tool'

const cwd = mkdtempSync(join(homedir(), 'work-'))
const context = { session: createSession({ cwd, mcpServers: [] }), signal: new AbortController().signal }
const search = async (tool: Tool, args: object) =>
  ((await tool.run({ ...args }, context as ToolContext)) as string).split('\n')

test('searches leave out what .orvanignore names, from every folder and for every pattern', async () => {
  for (const path of ['a.csv', 'salaries.csv', 'sub/b.csv', 'sub/raw/c.csv', 'sub/salaries.csv']) {
    mkdirSync(join(cwd, path, '..'), { recursive: true })
    writeFileSync(join(cwd, path), 'total')
  }
  writeFileSync(join(cwd, '.orvanignore'), '# private\nsalaries.csv\n/sub/raw/\n')
  expect(await search(globTool, { pattern: '*.csv' })).toEqual(['a.csv', 'sub/b.csv'])
  expect(await search(globTool, { pattern: '**/*.csv', path: 'sub' })).toEqual(['sub/b.csv'])
  expect(await search(grepTool, { pattern: 'total', glob: '*.csv' })).toEqual([
    './a.csv:1:total',
    './sub/b.csv:1:total',
  ])

  writeFileSync(join(cwd, '.orvanignore'), '*.csv\n!a.csv\n')
  expect(await search(grepTool, { pattern: 'total' })).toEqual(['./a.csv:1:total'])

  updateSettings('user', cwd, (settings) => {
    settings.context = { fileFiltering: { respectOrvanIgnore: false } }
  })
  expect(await search(globTool, { pattern: '*.csv' })).toHaveLength(5)
})
