/*
 * Runs the automation checks on small made-up configs and compares the paths and severities of the
 * findings, mostly not their wording. The first tests go through a helper that puts one matcher
 * into an otherwise valid file, so that what is found comes from that matcher. Later tests cover
 * event names that were renamed or are unknown. The last one writes a workspace and an app config
 * to a temporary folder, because labels, connections and models are looked up on disk.
 */
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { validateAutomationsConfig } from './check-automations-config'
import { validateAutomations, validateAutomationsContent } from './validate-automations'

const actions = [{ type: 'prompt', prompt: 'Go' }]
/**
 * Gives a whole matcher, not an action: spread into the file by `check`, its `actions` replace the
 * default prompt.
 */
const webhook = (url: string): object => ({ actions: [{ type: 'webhook', url }] })

/** The findings on a file with this one matcher, without its place in the file. */
const check = (matcher: object, event = 'LabelAdd'): string[] => {
  const result = validateAutomationsContent(
    JSON.stringify({ automations: { [event]: [{ actions, ...matcher }] } }),
  )
  // Errors come before warnings whatever their place in the file. The pattern takes off both `[0]`
  // and `.0`, since findings write an index in either way: `automations.LabelAdd.0.actions.0.url`
  // becomes `e actions.0.url`.
  return [...result.errors, ...result.warnings].map(
    (issue) => `${issue.severity[0]} ${issue.path.replace(/^automations\.\w+(\[0\]|\.0)\.?/, '')}`,
  )
}

/**
 * Wraps one time condition in `depth` layers of `not`, so `nest(2)` is not, not, time: three
 * levels in all.
 */
const nest = (depth: number): object[] => [
  depth === 0 ? { condition: 'time' } : { condition: 'not', conditions: nest(depth - 1) },
]

// A row holds the test's name, the matcher and the findings in order; an empty list means that
// nothing may be found. A path that stands twice, as for the empty address, means that two rules
// object to the same field.
test.each<[string, object, string[]]>([
  ['no action', { actions: [] }, ['e actions']],
  ['an action without a type', { actions: [{}] }, ['e actions.0.type']],
  ['an action that nothing runs', { actions: [{ type: 'command', run: 1 }] }, ['w actions[0].type']],
  ['an empty prompt', { actions: [{ type: 'prompt', prompt: '' }] }, ['e actions.0.prompt']],
  ['an address that is not of the web', webhook('ftp://example.com'), ['e actions.0.url']],
  ['an empty address', webhook(''), ['e actions.0.url', 'e actions.0.url']],
  ['an address to fill in', webhook('$HOOK'), ['w actions[0].url']],
  ['500 characters', { matcher: 'a'.repeat(500) }, []],
  ['501 characters', { matcher: 'a'.repeat(501) }, ['e matcher']],
  ['an expression that does not compile', { matcher: '(' }, ['e matcher']],
  ['an expression that may never end', { matcher: '(a+)+' }, ['e matcher']],
  ['a harmless expression', { matcher: '(ab)+c+.*d.*' }, []],
  ['a schedule on another event', { cron: '0 9 * * 1-5' }, ['w cron']],
  ['an unknown zone', { timezone: 'Mars/Base' }, ['e timezone']],
  ['all allowed', { permissionMode: 'allow-all' }, ['w permissionMode']],
  [
    'one digit for the hour',
    { conditions: [{ condition: 'time', after: '9:00' }] },
    ['e conditions.0.after'],
  ],
  ['24 hours', { conditions: [{ condition: 'time', before: '24:00' }] }, ['e conditions[0].before']],
  ['no operator', { conditions: [{ condition: 'state', field: 'x' }] }, ['e conditions.0.field']],
  [
    'two operators',
    { conditions: [{ condition: 'state', field: 'x', value: null, contains: 'a' }] },
    ['e conditions.0.field'],
  ],
  [
    'a transition that the event lacks',
    { conditions: [{ condition: 'state', field: 'x', from: 1, to: 2 }] },
    ['w conditions[0]'],
  ],
  ['conditions four deep', { conditions: nest(4) }, []],
])('%s', (_case, matcher, expected) => expect(check(matcher)).toEqual(expected))

test('a schedule has five fields', () => {
  // A schedule under `matcher` does not count as one: the warning is about `cron`, which is not
  // there.
  expect(check({ matcher: '0 9 * * *' }, 'SchedulerTick')).toEqual(['w cron'])
  expect(check({ cron: '*/5 * * * *' }, 'SchedulerTick')).toEqual([])
  expect(check({ cron: '0 */5 * * * *' }, 'SchedulerTick')).toEqual(['e cron'])
})

test('conditions may be nested seven deep', () => {
  // Compares severities alone. Seven layers bring warnings but leave the file valid, nine add an
  // error.
  expect(check({ conditions: nest(7) }).map((finding) => finding[0])).toEqual(['w', 'w', 'w'])
  expect(check({ conditions: nest(9) }).map((finding) => finding[0])).toEqual(['e', 'w', 'w', 'w', 'w'])
})

test('matchers of an old event name join those of the new one', () => {
  const matcher = (name: string): object => ({ name, actions })
  const automations = {
    TodoStateChange: [matcher('a')],
    Unheard: [matcher('b')],
    SessionStatusChange: [matcher('c')],
  }
  const { config } = validateAutomationsConfig({ automations })
  // `b` is gone with its unknown event, and `a` stands before `c` under the current name.
  expect(config?.automations).toEqual({ SessionStatusChange: [matcher('a'), matcher('c')] })
  const { warnings } = validateAutomationsContent(JSON.stringify({ automations }))
  // `Unheard` comes first although it is written second, because unknown events are gone through
  // before renamed ones.
  expect(warnings.map((issue) => issue.path)).toEqual(['automations.Unheard', 'automations.TodoStateChange'])

  // An event that sets nothing off is still held to the schema: one matcher without actions there
  // makes the whole config invalid.
  const broken = validateAutomationsConfig({ automations: { ...automations, Unheard: [{}] } })
  expect(broken).toMatchObject({
    valid: false,
    errors: [expect.stringMatching(/^automations\.Unheard\.0\.actions: ./)],
  })
})

test('a workspace file names labels, connections and models that exist', () => {
  const root = mkdtempSync(join(tmpdir(), 'lumet-automations-'))
  process.env.LUMET_CONFIG_DIR = join(root, 'app')
  mkdirSync(join(root, 'app'))
  const connection = { slug: 'main', name: 'Main', providerType: 'orvan', authType: 'none', createdAt: 1 }
  writeFileSync(
    join(root, 'app/config.json'),
    JSON.stringify({
      workspaces: [],
      activeWorkspaceId: null,
      activeSessionId: null,
      llmConnections: [connection],
    }),
  )
  const paths = (): string[] => {
    const { errors, warnings } = validateAutomations(root)
    return [...errors, ...warnings].map((issue) => `${issue.severity[0]} ${issue.path}`)
  }
  // Without an automations file there is a single warning, whose path is empty.
  expect(paths()).toEqual(['w '])

  const prompt = (llmConnection: string, model: string): object => ({
    type: 'prompt',
    prompt: 'Go',
    llmConnection,
    model,
  })
  // `CODER` must bring no finding, which shows that case is ignored. The second matcher has a
  // model that `main` lacks and a connection that doesn't exist; the model beside `gone` is not
  // looked at.
  const matchers = [
    { labels: ['nowhere::1'], actions: [prompt('main', 'CODER')] },
    { actions: [prompt('main', 'tiny'), prompt('gone', 'coder')] },
  ]
  writeFileSync(join(root, 'automations.json'), JSON.stringify({ automations: { FlagChange: matchers } }))
  expect(paths()).toEqual([
    'e automations.FlagChange[1].actions',
    'w automations.FlagChange[0].labels',
    'w automations.FlagChange[1].actions',
  ])
})
