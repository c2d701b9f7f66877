/*
 * Exports resources from one workspace and imports them into another through the real handlers and
 * real files, with only the change notification mocked. The setup fills the workspace "from" once
 * with a source, two skills and an automation that are full of planted secrets. The first test
 * then follows a bundle through export, first import, skip and overwrite. The later tests reuse
 * both workspaces and write the automations file of "to" anew where its content matters.
 */
import type { ExportResult, ResourceImportResult } from '@lumet/shared/resources/resource-types'
import { existsSync, mkdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { ensureConfigDir } from '@lumet/shared/config/config-defaults'
import { createEmptyConfig, saveConfig } from '@lumet/shared/config/global-config'
import { addWorkspace } from '@lumet/shared/config/workspaces/workspace-registry'
import { getCredentialManager } from '@lumet/shared/credentials/credential-manager'
import { validateResourceBundle } from '@lumet/shared/resources/resource-bundle'
import { beforeAll, expect, test, vi } from 'vitest'
import { createHandlerCalls } from '../fixtures/handler-calls'

const notifyConfigFileChange = vi.fn()
const { call } = createHandlerCalls({ notifyConfigFileChange })
const workspaces = join(homedir(), '.lumet-dadud', 'workspaces')
/**
 * Strings are written exactly as given and all else as JSON, which lets tests plant damaged files
 * as well as valid ones. Joining with ".." yields the parent folder, created on demand.
 */
const write = (path: string, content: unknown) => {
  mkdirSync(join(workspaces, path, '..'), { recursive: true })
  writeFileSync(join(workspaces, path), typeof content === 'string' ? content : JSON.stringify(content))
}
const read = (path: string) => readFileSync(join(workspaces, path), 'utf8')
const importInto = (workspace: string, bundle: unknown, mode: string) =>
  call<ResourceImportResult>('resources:import', workspace, bundle, mode)

/**
 * Mixes literal secrets with references such as $LUMET_WH_TOKEN and ${KEY}, and with a harmless
 * header. Export has to hide the first kind and keep the others.
 */
const webhook = {
  type: 'webhook',
  url: 'https://example.com/?key=secret&part=$LUMET_EVENT&access_token=$LUMET_WH_TOKEN',
  auth: { type: 'bearer', token: 'secret' },
  headers: { Authorization: 'secret', 'X-Api-Key': '${KEY}', 'X-Request-Id': '7' },
}

beforeAll(() => {
  ensureConfigDir()
  saveConfig(createEmptyConfig())
  for (const name of ['from', 'to']) addWorkspace({ name, rootPath: join(workspaces, name) })
  // Covers the shapes in which an argument can carry a secret: a flag followed by its value, a
  // flag with "=", a password within a URL and a header. The flags --no-token and --max-tokens=100
  // only look alike and must survive.
  const args = [
    ...[
      '-y',
      '--api-key',
      'secret',
      '--no-token',
      '--max-tokens=100',
      '--max-bot-token=secret',
      'postgres://u:secret@db:5432/x',
    ],
    ...['--header', 'Authorization: Bearer secret', '--header', 'X-Api-Key:${CRM_KEY}'],
  ]
  const server = { transport: 'stdio', command: 'crm', args, authType: 'oauth', env: { KEY: 'secret' } }
  const authorizationUrl = 'https://crm.example/authorize'
  const oauth = { authorizationUrl, tokenUrl: authorizationUrl, clientId: 'us', clientSecret: 'secret' }
  const renewEndpoint = {
    path: 'renew',
    headers: { 'X-Token': '{{token}}', Cookie: 'id=secret' },
    tokenField: 'jwt',
  }
  write('from/sources/crm/config.json', {
    id: 'crm_1',
    slug: 'crm',
    name: 'CRM',
    provider: 'crm',
    type: 'mcp',
    enabled: true,
    isAuthenticated: true,
    createdAt: 1,
    updatedAt: 1,
    mcp: server,
    api: { baseUrl: 'https://crm.example', authType: 'oauth', oauth, renewEndpoint },
  })
  // This copy of the config still holds the server's secrets, so it must not be exported among the
  // source's files.
  write('from/sources/crm/config.json.last-good', { mcp: server })
  write('from/sources/crm/guide.md', '# CRM')
  write('from/skills/report/SKILL.md', '---\nname: Report\ndescription: Reports\n---\nReport.')
  write('from/skills/empty/notes.txt', '')
  // Plants two links, one directly in the skill and one in its .venv folder. The expected warnings
  // name only more.txt.
  mkdirSync(join(workspaces, 'from/skills/report/.venv'))
  for (const name of ['more.txt', '.venv/python'])
    symlinkSync('../empty/notes.txt', join(workspaces, 'from/skills/report', name))
  write('from/automations.json', {
    version: 2,
    automations: { TodoStateChange: [{ id: 'a1', name: 'Tell', actions: [webhook] }] },
  })
})

test('resources move to another workspace without their secrets', async () => {
  const all = { sources: 'all', skills: 'all', automations: true }
  const { bundle, warnings } = await call<ExportResult>('resources:export', 'from', all)
  // Each planted secret is the same lowercase word, so one search over the whole bundle covers
  // them all. It is case-sensitive, so a field name like clientSecret wouldn't trip it.
  expect(JSON.stringify(bundle)).not.toContain('secret')
  expect(bundle.resources.sources![0]!.files.map(({ relativePath }) => relativePath)).toEqual(['guide.md'])
  // The comparison is exact, so the order of the warnings counts too, and an extra warning would
  // fail the test.
  expect(warnings).toEqual([
    "Source 'crm': stripped api.oauth.clientSecret",
    "Source 'crm': stripped mcp.env (may contain secrets)",
    "Source 'crm': hid a secret in mcp.args",
    "Source 'crm': hid a secret in api.renewEndpoint.headers",
    "Skill 'empty' missing SKILL.md, skipping",
    "Skill 'report': left out links (more.txt)",
    "Automation 'Tell': stripped webhook auth credentials",
    "Automation 'Tell': stripped webhook header 'Authorization'",
    "Automation 'Tell': hid a secret in the webhook's url",
  ])
  const { mcp, api } = bundle.resources.sources![0]!.config
  // Only the secret part of an argument is masked: --max-bot-token=secret keeps its name and
  // becomes --max-bot-token=***, and the URL keeps its user and host. A header value that is
  // merely a reference, ${CRM_KEY}, stays readable.
  expect(mcp?.args).toEqual([
    '-y',
    '--api-key',
    '***',
    '--no-token',
    '--max-tokens=100',
    '--max-bot-token=***',
    'postgres://u:***@db:5432/x',
    '--header',
    'Authorization: ***',
    '--header',
    'X-Api-Key:${CRM_KEY}',
  ])
  expect(api?.renewEndpoint?.headers).toEqual({ 'X-Token': '{{token}}', Cookie: '***' })
  expect(JSON.stringify(bundle.resources.automations)).toContain(
    'https://example.com/?key=***&part=$LUMET_EVENT&access_token=$LUMET_WH_TOKEN',
  )

  const first = await importInto('to', bundle, 'skip')
  // Collecting the failures of all three kinds into one list makes a broken import show its
  // reasons instead of just a mismatch.
  const failures = Object.values(first).flatMap(({ failed }) => failed)
  expect(failures).toEqual([])
  expect(first).toMatchObject({
    sources: { imported: ['crm'] },
    skills: { imported: ['report'] },
    automations: { imported: ['Tell'] },
  })
  // The mock is never reset, so this check has to come before the further imports below, which
  // could add calls.
  expect(notifyConfigFileChange.mock.calls.map(([, path]) => path as string)).toEqual([
    'automations.json',
    'sources/crm/config.json',
    'skills/report/SKILL.md',
  ])
  expect(read('to/sources/crm/guide.md')).toBe('# CRM')
  // The exported source was marked as authenticated, but its credentials don't travel along, so
  // the copy has to ask for a new sign-in.
  expect(JSON.parse(read('to/sources/crm/config.json'))).toMatchObject({
    isAuthenticated: false,
    connectionStatus: 'needs_auth',
  })
  expect(read('to/automations.json')).toContain('SessionStatusChange')

  // Plants what belongs to the existing copy: a stored credential, a stray file and a history with
  // one entry for a1. Skipping must leave the credential alone, while overwriting must remove all
  // three.
  const credential = { type: 'source_oauth', workspaceId: 'to', sourceId: 'crm' } as const
  await getCredentialManager().set(credential, { value: 'token' })
  write('to/sources/crm/old.txt', '')
  write('to/automations-history.jsonl', '{"id":"a1"}\nbroken\n\n{"id":"b2"}\n')
  expect(await importInto('to', bundle, 'skip')).toMatchObject({
    sources: { imported: [], skipped: ['crm'] },
    automations: { imported: [], skipped: ['Tell'] },
  })
  expect(await getCredentialManager().get(credential)).toMatchObject({ value: 'token' })
  await importInto('to', bundle, 'overwrite')
  expect(await getCredentialManager().get(credential)).toBeUndefined()
  expect(existsSync(join(workspaces, 'to/sources/crm/old.txt'))).toBe(false)
  // Overwriting drops the history line of a1 and the blank line. The line that isn't JSON stays,
  // as does the entry of b2, which belongs to another automation.
  expect(read('to/automations-history.jsonl')).toBe('broken\n{"id":"b2"}\n')
})

test('an import leaves all else in the automations file as it is written', async () => {
  const { bundle } = await call<ExportResult>('resources:export', 'from', { automations: ['a1'] })
  const actions = [{ type: 'prompt', prompt: 'Look', note: 'mine' }]
  // Holds an event name and fields that the import has no use for, to prove that they survive.
  // Even in overwrite mode only the imported automation is added, along with the version.
  const own = {
    owner: 'me',
    automations: { OfTomorrow: [{ id: 'f1', actions }], LabelAdd: [{ id: 'l1', color: 'red', actions }] },
  }
  write('to/automations.json', own)
  expect((await importInto('to', bundle, 'overwrite')).automations.imported).toEqual(['Tell'])
  expect(JSON.parse(read('to/automations.json'))).toEqual({
    ...own,
    version: 2,
    automations: { ...own.automations, SessionStatusChange: [expect.objectContaining({ id: 'a1' })] },
  })
})

test('a damaged file of automations is only replaced on demand', async () => {
  const { bundle } = await call<ExportResult>('resources:export', 'from', { automations: ['a1'] })
  write('to/automations.json', '{"automations":')
  // In skip mode an unparsable file makes the automation fail and keeps its bytes. Overwriting
  // goes ahead, but the old text is first kept in a .damaged file beside it.
  const { automations } = await importInto('to', bundle, 'skip')
  expect(automations.failed).toMatchObject([{ id: 'Tell' }])
  expect(read('to/automations.json')).toBe('{"automations":')
  expect((await importInto('to', bundle, 'overwrite')).automations.imported).toEqual(['Tell'])
  expect(read('to/automations.json.damaged')).toBe('{"automations":')
})

test('a bundle that is misshapen or reaches outside is refused whole', async () => {
  // The content is one byte long, so the default size is right and a declared size of 3 is a
  // mismatch.
  const file = (relativePath: string, size = 1) => ({ relativePath, contentBase64: 'YQ==', size })
  const entry = { slug: 'crm', config: {}, files: [] }
  // The first entry is valid, so the duplicate slug is blamed on the second one. Each later entry
  // brings a fault of its own.
  const sources = [
    entry,
    { ...entry, files: [file('../x'), file('a', 3)] },
    {},
    { ...entry, slug: 'lumet-agents-docs' },
  ]
  const skills = [{ slug: 'a', files: [] }]
  const automations = [{ id: '1', event: 'Nothing', matcher: { actions: [] } }]
  // Validation reports every one of these problems in a single pass instead of stopping at the
  // first.
  expect(validateResourceBundle({ version: 2, resources: { sources, skills, automations } })).toEqual([
    'Unsupported bundle version: 2',
    'Missing or invalid exportedAt',
    "sources[1]: duplicate slug 'crm'",
    'sources[1].files[0]: Path traversal detected: ../x',
    'sources[1].files[1]: Size mismatch for a: declared 3, actual 1',
    'sources[2]: missing or invalid slug',
    "sources[3]: 'lumet-agents-docs' is a reserved builtin source slug",
    'skills[0]: missing SKILL.md',
    "automations[0]: unknown event type 'Nothing'",
    'automations[0]: matcher must have at least one action',
  ])
  // A bundle that fails as a whole is reported under the id "*" rather than thrown.
  expect(await importInto('to', {}, 'skip')).toMatchObject({ skills: { failed: [{ id: '*' }] } })

  // Everything but the slug is in order here, so the slug alone must cause the refusal. Seen from
  // the skills folder, ../outside would land in to/outside, which is where the last check looks.
  const outside = [{ slug: '../outside', files: [file('SKILL.md')] }]
  const result = await importInto(
    'to',
    { version: 1, exportedAt: 1, resources: { skills: outside } },
    'overwrite',
  )
  expect(result.skills.failed).toMatchObject([{ id: '../outside' }])
  expect(existsSync(join(workspaces, 'to/outside'))).toBe(false)
})
