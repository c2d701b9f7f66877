/*
 * Points the app's Python link into a made-up virtual environment, runs the linking, and expects
 * that the link then starts a Python which can import psycopg.
 */
import { execFileSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, symlinkSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import { linkWarehousePython } from './warehouse-python.mjs'

test.skipIf(process.platform === 'win32')('the link to a Python without its packages is replaced', () => {
  const root = mkdtempSync(join(homedir(), 'app-'))
  const link = join(root, 'resources/tavrel-mcp-server/python-runtime/cpython-3.11.system/bin/python3')
  // As a virtual environment was linked that was active at the first start.
  const python = join(root, 'venv/bin/python3')
  for (const file of [link, python]) mkdirSync(dirname(file), { recursive: true })
  // This file marks the folder above bin as a virtual environment; by it the old link is refused.
  // Both files can be empty, as the check doesn't run them.
  writeFileSync(join(root, 'venv/pyvenv.cfg'), '')
  writeFileSync(python, '')
  symlinkSync(python, link)
  linkWarehousePython(root)
  expect(execFileSync(link, ['-c', 'import psycopg; print(1)'], { encoding: 'utf8' })).toBe('1\n')
})
