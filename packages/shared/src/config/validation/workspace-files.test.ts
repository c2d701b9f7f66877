/*
 * Runs the validators of a workspace's files against JSON text and against real folders, and
 * compares what they find in a short form. A finding is reduced to severity, file and path, or to
 * the path alone, so messages can be reworded without breaking a test unless it names one. Checks
 * of text need no disk, while those that walk folders first save files below a temporary root. The
 * last groups cover how a path is mapped to a kind of file and which files a full run looks at.
 */
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, describe, expect, test } from 'vitest'
import { detectAppConfigFileType, detectConfigFileType, validateConfigFileContent } from './config-file-kinds'
import { validateAll } from './validate-all'
import { validateLabelsContent } from './validate-labels'
import { validateAllPermissions, validatePermissionsContent } from './validate-permissions'
import { validateAllSkills, validateSkillContent } from './validate-skill'
import { validateAllSources, validateSource, validateSourceConfig } from './validate-source'
import { validateStatusesContent } from './validate-statuses'
import type { ValidationResult } from './validation-types'

let root: string

// Each test gets an empty folder of its own, so files saved by one cannot turn up in the findings
// of another.
beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'lumet-workspace-'))
})

/**
 * A string is written as it stands, which lets a test save broken JSON such as '{'; anything else
 * is serialised. Joining '..' to the path gives its parent folder, which is made first.
 */
const save = (path: string, content: unknown): void => {
  mkdirSync(join(root, path, '..'), { recursive: true })
  writeFileSync(join(root, path), typeof content === 'string' ? content : JSON.stringify(content))
}

/** Each finding as its severity's first letter, file and path. */
const findings = (result: ValidationResult): string[] =>
  [...result.errors, ...result.warnings].map((issue) => `${issue.severity[0]} ${issue.file} ${issue.path}`)

describe('statuses', () => {
  // The extra fields are spread last, so they override the defaults as well as add to them.
  const status = (id: string, category = 'open', more: object = {}): object => ({
    id,
    label: id,
    category,
    isFixed: true,
    isDefault: false,
    order: 0,
    ...more,
  })
  const check = (statuses: object[], defaultStatusId = 'todo'): string[] => {
    const { errors, warnings } = validateStatusesContent(
      JSON.stringify({ version: 1, statuses, defaultStatusId }),
    )
    // Errors are listed before warnings, so the expected lists below depend on that order.
    return [...errors, ...warnings].map((issue) => `${issue.severity[0]} ${issue.path}`)
  }
  // The smallest set that passes without a finding. Cutting it to two entries drops 'cancelled'
  // and so tests a missing required status.
  const fixed = [status('todo'), status('done', 'closed'), status('cancelled', 'closed')]

  test.each<[string, object[], string[]]>([
    ['the required ones', fixed, []],
    ['a required one missing', fixed.slice(0, 2), ['e statuses']],
    [
      'a repeated one that is not fixed',
      [status('todo', 'open', { isFixed: false }), ...fixed],
      ['e statuses[id=todo]', 'w statuses[id=todo].isFixed'],
    ],
    ['none open', fixed.map((entry) => ({ ...entry, category: 'closed' })), ['e statuses']],
    ['none closed', fixed.map((entry) => ({ ...entry, category: 'open' })), ['w statuses']],
    [
      'a bad colour, which ends the check',
      [status('todo', 'open', { color: 'red' })],
      ['e statuses.0.color'],
    ],
  ])('%s', (_case, statuses, expected) => expect(check(statuses)).toEqual(expected))

  test('a default that does not exist', () => expect(check(fixed, 'later')).toEqual(['e defaultStatusId']))
})

describe('labels', () => {
  // The third word of a finding is its path, which holds as long as the file name has no space.
  const check = (labels: object[]): string[] =>
    findings(validateLabelsContent(JSON.stringify({ version: 1, labels }))).map(
      (line) => line.split(' ')[2] ?? '',
    )
  // Nests one label per level, numbered downwards: chain(2) is l2 holding l1, and l1 has an empty
  // list of children.
  const chain = (depth: number): object[] =>
    depth === 0 ? [] : [{ id: `l${depth}`, name: 'L', children: chain(depth - 1) }]

  // The nested 'b' comes first in the walk, so the top-level one at index 1 counts as the repeat.
  test('ids are unique in the whole tree, and the later one is reported', () => {
    const nested = { id: 'a', name: 'A', children: [{ id: 'b', name: 'B' }] }
    expect(check([nested, { id: 'b', name: 'B' }])).toEqual(['labels[1].id'])
  })

  test('five levels pass, the sixth does not', () => {
    expect(check(chain(5))).toEqual([])
    // The path ends at the list that holds the sixth level: 'labels[0]' is level one, four steps
    // down reach level five, and its children are too deep. Levels seven and eight add no findings
    // of their own.
    expect(check(chain(8))).toEqual(['labels[0]' + '.children[0]'.repeat(4) + '.children'])
  })

  test('rules of any label must compile, and a faulty id is found at any depth', () => {
    // The first pattern compiles and the second has an open group, so just index 1 is expected.
    const rules = [{ pattern: '(ok)' }, { pattern: '(' }]
    expect(check([{ id: 'a', name: 'A', children: [{ id: 'b', name: 'B', autoRules: rules }] }])).toEqual([
      'labels[0].children[0].autoRules[1].pattern',
    ])
    expect(check([{ id: 'a', name: 'A', children: [{ id: 'b-', name: 'B' }] }])).toEqual([
      'labels.0.children.0.id',
    ])
  })
})

describe('sources', () => {
  // Has no type and no block for one, so by itself it is incomplete; each case supplies these and
  // may override the rest.
  const source = (more: object): object => ({
    id: 'x',
    name: 'X',
    slug: 'x',
    enabled: true,
    provider: 'p',
    ...more,
  })
  const http = { url: 'https://mcp.example/x', authType: 'none' }

  // Each faulty row expects exactly one path, which also shows that a single mistake does not set
  // off further errors. A block that does not fit the type is reported at 'root', since no single
  // field is to blame.
  test.each<[string, object, string[]]>([
    ['http server', { type: 'mcp', mcp: http }, []],
    ['program without its transport', { type: 'mcp', mcp: { command: 'run' } }, ['mcp']],
    ['program without a command', { type: 'mcp', mcp: { transport: 'stdio', command: '' } }, ['mcp']],
    ['block of another type', { type: 'api', mcp: http }, ['root']],
    ['api without authType', { type: 'api', api: { baseUrl: 'https://api.example' } }, ['api.authType']],
    ['relative address', { type: 'api', api: { baseUrl: '/v1', authType: 'none' } }, ['api.baseUrl']],
    ['bad slug', { type: 'local', local: { path: '~' }, slug: 'my--x' }, ['slug']],
    ['time before the epoch', { type: 'local', local: { path: '~' }, lastTestedAt: -1 }, ['lastTestedAt']],
  ])('%s', (_case, change, expected) => {
    expect(validateSourceConfig(source(change)).errors.map((issue) => issue.path)).toEqual(expected)
  })

  test('every folder is checked, but one with a bad name is not read', () => {
    // The folder does not exist yet. Its finding has an empty path, hence the space at the end.
    expect(findings(validateAllSources(root))).toEqual(['w sources/ '])
    save('sources/notes.txt', '')
    // A plain file in the folder does not count as a source, so the list is still empty.
    expect(validateAllSources(root).warnings[0]?.message).toBe('No sources configured')
    // Both files hold the same broken JSON. The one under '.tmp-crm' yields just a warning about
    // the name, which shows that its content was not read.
    save('sources/.tmp-crm/config.json', '{')
    save('sources/bad/config.json', '{')
    save('sources/crm/config.json', source({ type: 'mcp' }))
    mkdirSync(join(root, 'sources/empty'))
    // Sorted, so that the test does not depend on the order in which folders are read.
    expect(findings(validateAllSources(root)).sort()).toEqual([
      'e sources/bad/config.json ',
      'e sources/crm/config.json root',
      'e sources/empty/config.json ',
      'w sources/.tmp-crm/config.json ',
      'w sources/crm/guide.md ',
    ])
  })

  test('a slug cannot lead out of the sources folder', () => {
    // A valid source is placed exactly where 'sources/..' would lead. Were the slug joined to the
    // path unchecked, this file would be found and pass.
    save('config.json', source({ type: 'local', local: { path: '~' } }))
    expect(validateSource(root, '..').errors).toMatchObject([
      { file: 'sources/<invalid>/config.json', message: 'Invalid source slug: ".."' },
    ])
  })
})

test('permissions: expressions compile, and every source has its file checked', () => {
  // Entries may be plain strings or objects with a pattern. The empty pattern compiles and passes,
  // and '[' is an error among the Bash patterns but not among the write paths, which are not held
  // to the same rule.
  const text = JSON.stringify({
    allowedBashPatterns: ['^ls', { pattern: '' }, { pattern: '[' }],
    allowedWritePaths: ['['],
    allowedApiEndpoints: [{ method: 'POST', path: '(' }],
  })
  expect(findings(validatePermissionsContent(text))).toEqual([
    'e permissions.json allowedBashPatterns[2]',
    'e permissions.json allowedApiEndpoints[0].path',
  ])
  save('sources/crm/permissions.json', { allowedApiEndpoints: [{ method: 'get', path: '' }] })
  // The folder name is no valid slug, so this broken JSON appears as a warning about the folder
  // and not as an error in the file.
  save('sources/My Source/permissions.json', '{')
  // Neither the workspace's own file nor the default one exists here, and each absence is just a
  // warning.
  expect(findings(validateAllPermissions(root)).sort()).toEqual([
    'e sources/crm/permissions.json allowedApiEndpoints.0.method',
    'w permissions.json ',
    'w permissions/default.json ',
    'w sources/My Source/permissions.json ',
  ])
})

describe('skills', () => {
  const skill = '---\nname: A\ndescription: Does a\n---\nDo it.\n'

  // Broken front matter ends the check: that row also has a bad folder name, yet 'slug' is not
  // reported. A body of nothing but white space counts as no content.
  test.each<[string, string, string, string[]]>([
    ['a good one', skill, 'a', []],
    ['Windows line ends', skill.replaceAll('\n', '\r\n'), 'a', []],
    ['no front matter', 'Do it.', 'a', ['name', 'description']],
    ['an empty name and no text', '---\nname: ""\ndescription: D\n---\n \n', 'a', ['name', 'content']],
    ['broken YAML, which hides the rest', '---\nname: [\n---\n', 'My_Skill!', ['frontmatter']],
    ['a bad folder name', skill, 'My_Skill!', ['slug']],
  ])('%s', (_case, text, slug, expected) => {
    expect(validateSkillContent(text, slug).errors.map((issue) => issue.path)).toEqual(expected)
  })

  test('a better folder name is proposed', () => {
    const propose = (slug: string): string | undefined =>
      validateSkillContent(skill, slug).errors[0]?.suggestion
    // Capitals are lowered, the underscore becomes a hyphen and the '!' is dropped. A name such as
    // '___' leaves nothing to build on, so a fixed example name is proposed instead.
    expect(propose('My_Skill!')).toBe("Rename folder to 'my-skill'")
    expect(propose('___')).toBe("Rename folder to 'valid-slug-name'")
  })

  test('every folder is checked for its SKILL.md and an icon', () => {
    save('skills/a/SKILL.md', skill)
    save('skills/b/icon.svg', '')
    save('skills/c/SKILL.md', skill)
    save('skills/c/icon.png', '')
    // The error stands first because errors are listed before warnings, not because of the folder
    // order. Folder 'c' has both files and is absent from the findings.
    expect(findings(validateAllSkills(root))).toEqual(['e skills/b/SKILL.md ', 'w skills/a/ icon'])
  })
})

describe('the kind of a file', () => {
  // Expected strings hold type, slug and display path, so a kind without a slug shows two spaces.
  // Backslashes, doubled slashes and '..' are resolved before the comparison. A path that leaves
  // the workspace, or merely starts with the same letters as '/ws2' does, gives null.
  test.each<[string, string, string | null]>([
    ['C:\\ws\\sources\\crm\\config.json', 'C:\\ws\\', 'source crm sources/crm/config.json'],
    ['/ws/sources/crm/permissions.json', '/ws', 'permissions crm sources/crm/permissions.json'],
    ['/ws/permissions.json', '/ws', 'permissions  permissions.json'],
    ['/ws/skills/x/../../automations.json', '/ws', 'automations  automations.json'],
    ['/elsewhere/../ws/./labels//config.json', '/ws', 'labels  labels/config.json'],
    ['/ws/../statuses/config.json', '/ws', null],
    ['/ws2/statuses/config.json', '/ws', null],
    ['/ws/sources/crm/sub/config.json', '/ws', null],
    ['/ws/skills/x/skill.md', '/ws', null],
    ['/ws/statuses/config.json.bak', '/ws', null],
    ['/ws/tool-icons/tool-icons.json', '/ws', null],
  ])('%s', (path, workspace, expected) => {
    const found = detectConfigFileType(path, workspace)
    expect(found && `${found.type} ${found.slug ?? ''} ${found.displayFile}`).toBe(expected)
  })

  test('the tool icons belong to the app', () => {
    // The lookup takes no folder as an argument and finds the app's folder through this variable,
    // so it has to be set before the call.
    process.env.LUMET_CONFIG_DIR = root
    const found = detectAppConfigFileType(join(root, 'themes/../tool-icons/tool-icons.json'))
    expect(found?.type).toBe('tool-icons')
    expect(found && validateConfigFileContent(found, '{}')?.valid).toBe(false)
    expect(detectAppConfigFileType(join(root, 'config.json'))).toBeNull()
  })
})

test('the whole set: the app, the sources of one folder, all else of the other', () => {
  // This folder is never created. Each file looked for is therefore missing and leaves one
  // finding, which makes the list of findings a list of what was checked.
  process.env.LUMET_CONFIG_DIR = join(root, 'app')
  const files = (...roots: string[]): string[] =>
    findings(validateAll(...roots)).map((line) => line.split(' ')[1] ?? '')
  const app = ['config.json', 'preferences.json', 'tool-icons/tool-icons.json']
  expect(files()).toEqual(app)
  // The first folder adds just the sources; the remaining workspace files are checked once a
  // second one is given.
  expect(files(root)).toEqual([...app, 'sources/'])
  expect(files(root, root)).toEqual([
    ...app,
    'sources/',
    'skills/',
    'statuses/config.json',
    'labels/config.json',
    'automations.json',
    'permissions/default.json',
    'permissions.json',
  ])
})
