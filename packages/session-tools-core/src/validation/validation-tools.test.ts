/*
 * Calls the validation tools by name through a session tool pool, and checks diagrams with a
 * freshly bundled worker. The tests share one workspace folder and one pool for the session `s1`,
 * so files that one test lays down are still there for the next. The steps of the skill test build
 * on each other: first no skill, then an incomplete one in the workspace, then a complete one in
 * the project.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { execFileSync } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { homedir } from 'node:os'
import { join, resolve } from 'node:path'
import { pathToFileURL } from 'node:url'
import { expect, test } from 'vitest'
import { bundleNode } from '../../../../scripts/bundle-node.mjs'
import { mergeSessionScopedToolCallbacks } from '../session-tool-callbacks'
import { createSessionToolPool } from '../session-tool-pool'
import { findDiagramError } from './mermaid-validate'

const workspace = mkdtempSync(join(homedir(), 'workspace-'))
const pool = createSessionToolPool({ id: 's1' }, workspace)
const call = (name: string, args: object) => pool.callTool(`mcp__session__${name}`, { ...args })

test('a wrong configuration is a finding, not a failure', async () => {
  const { content, isError } = await call('config_validate', { target: 'sources', sourceSlug: 'Bad Slug' })
  // Nothing stands before the colon because the issue has an empty path, and with a slug given the
  // file's name is not put in front.
  expect(content).toBe('✗ Validation failed\n\nErrors:\n  - : Invalid source slug: "Bad Slug"')
  expect(isError).toBe(false)
  mkdirSync(join(workspace, 'statuses'))
  writeFileSync(join(workspace, 'statuses/config.json'), '{')
  mkdirSync(join(workspace, 'sources/pipe'), { recursive: true })
  // Opening a named pipe for reading waits until somebody writes to it. The check must notice that
  // this is no regular file, or the call would hang.
  execFileSync('mkfifo', [join(workspace, 'sources/pipe/config.json')])
  const all = (await call('config_validate', { target: 'all' })).content
  expect(all).toContain('- statuses/config.json: Invalid JSON')
  expect(all).toMatch(/- sources\/pipe\/config\.json: .*not a regular file/)
})

test("a skill is looked for where the agent's skills lie, the project's first", async () => {
  const validate = (skillSlug: string) => call('skill_validate', { skillSlug })
  expect((await validate('My Skill!')).content).toContain("Suggested: 'my-skill'")
  expect((await validate('charts')).content).toContain(
    'Project-level skills (.agents/skills/) were not checked',
  )
  const project = join(homedir(), 'project')
  const write = (folder: string, text: string) => {
    mkdirSync(join(folder, 'charts'), { recursive: true })
    writeFileSync(join(folder, 'charts/SKILL.md'), text)
  }
  // Lacks a description and has nothing after the frontmatter, which makes two errors at once.
  write(join(workspace, 'skills'), '---\nname: Charts\n---\n')
  const incomplete = await validate('charts')
  expect(incomplete.isError).toBe(true)
  // `[^]*` also matches line breaks, so the pattern spans the whole report and fixes the order of
  // the two errors.
  expect(incomplete.content).toMatch(/^Validated from workspace tier[^]*- description: [^]*- content: /)

  // From here on the session has a working directory, so the project's skill folders are searched
  // as well.
  mergeSessionScopedToolCallbacks('s1', {
    getSessionInfoFn: () => ({
      id: 's1',
      name: 's1',
      labels: [],
      status: 'todo',
      permissionMode: 'ask',
      createdAt: 0,
      isActive: true,
      workingDirectory: project,
    }),
  })
  // Both tiers now hold `charts`. The project's complete one is found first, and the note about
  // unchecked project skills is gone.
  write(join(project, '.orvan/skills'), '---\nname: Charts\ndescription: Draws\n---\nDraw.')
  expect(await validate('charts')).toEqual({
    content: `Validated from project tier: ${project}/.orvan/skills/charts/SKILL.md\n\n✓ Validation passed`,
    isError: false,
  })
})

test('diagrams are read as the pages read them, and a wrong one gets its reason', async () => {
  // Inside the repository, where the libraries are found.
  const folder = join('build', `test-diagrams-${randomUUID()}`)
  // The key `worker` gives the bundle its name, `worker.mjs`.
  await bundleNode({ worker: 'packages/session-tools-core/src/validation/diagram-worker.ts' }, folder)
  const program = pathToFileURL(resolve(folder, 'worker.mjs'))
  try {
    // The label with HTML in it needs the document that the worker sets up; the other two fail for
    // different reasons, an unfinished arrow and an unknown type.
    expect(
      await Promise.all(
        ['graph TD\n A[Start <b>now</b>] --> B', 'graph TD\n A -->', 'No diagram'].map((code) =>
          findDiagramError(code, program),
        ),
      ),
    ).toEqual([undefined, expect.stringContaining('Parse error'), expect.stringContaining('No diagram type')])
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
})
