/*
 * Checks the bracket mentions, such as [skill:commit], through all that is done with them:
 * finding, removing, replacing by text for the model or the engine, and showing as badges. The
 * at-sign mentions come in where the engine has to find a skill again in the replaced text, and in
 * a test of their own at the end. The skill list and the qualifiers below are shared by the first
 * tests.
 */
import { expect, test } from 'vitest'
import * as atSign from './at-sign-mentions'
import {
  findMentionMatches,
  hasMentions,
  parseMentions,
  removeMention,
  resolveEngineSkillMentions,
  resolveFileMentions,
  resolveSkillMentions,
  resolveSourceMentions,
  stripAllMentions,
} from './bracket-mentions'
import { extractBadges } from './mention-badges'

/**
 * One slug holds a colon and ends like another, so cutting at a colon alone can't tell a qualifier
 * from a slug.
 */
const SKILLS = ['commit', 'review-pr', 'my_skill', 'git:commit']
/**
 * Each one brings its own colon and is put right before the slug; the empty one gives the plain
 * form.
 */
const QUALIFIERS = ['', 'My Cool Workspace:', 'my.workspace:', 'My-Cool_Workspace:']

// A known slug wins over a shorter one: git:commit stays whole, while a:b:commit comes down to
// commit. Spaces around the parts fall away. A capital in the kind, an empty id or a missing
// bracket makes it no mention, so it isn't reported as invalid either.
test.each<[string, string[]]>([
  ['[skill:review-pr] x[skill:my_skill]y [skill:review-pr]', ['review-pr', 'my_skill']],
  ['[skill:git:commit]', ['git:commit']],
  ['[skill: ws : commit ]', ['commit']],
  ['[skill:a:b:commit]', ['commit']],
  ['[Skill:commit] [skill:] [skill:commit', []],
])('%s mentions the skills %j', (text, skills) => {
  expect(parseMentions(text, SKILLS, [])).toMatchObject({ skills, invalidSkills: [] })
})

test('every kind is found once, with its place', () => {
  const text =
    '[file:a b.ts] [skill:nope] [folder:src] [source:github] [source:other] [skill:commit] [skill:commit]'
  // An unknown skill is reported, but an unknown source is dropped without a trace.
  expect(parseMentions(text, SKILLS, ['github'])).toEqual({
    skills: ['commit'],
    invalidSkills: ['nope'],
    sources: ['github'],
    files: ['a b.ts'],
    folders: ['src'],
  })
  const matches = findMentionMatches(text, SKILLS, ['github'])
  // Repeats stay here, unlike above, because each has its own place in the text.
  expect(matches.map((match) => match.id)).toEqual(['a b.ts', 'src', 'github', 'commit', 'commit'])
  for (const { fullMatch, startIndex } of matches) expect(text.startsWith(fullMatch, startIndex)).toBe(true)
  expect(hasMentions('[skill:nope] [source:nope]', SKILLS, [])).toBe(false)
})

test.each(QUALIFIERS)('a skill with the qualifier "%s"', (qualifier) => {
  const text = `[skill:${qualifier}commit] please`
  expect(parseMentions(text, SKILLS, []).skills).toEqual(['commit'])
  expect(removeMention(text, 'skill', 'commit')).toBe('please')
  // The id must match as a whole: "mit" is merely the end of "commit", so nothing goes.
  expect(removeMention(text, 'skill', 'mit')).toBe(text)
  expect(stripAllMentions(text)).toBe('commit please')
  expect(resolveSkillMentions(text, new Map([['commit', 'Git Commit']]))).toBe(
    '[Mentioned skill: Git Commit (slug: commit)] please',
  )
})

test('removing a mention takes its id as it is written', () => {
  // Read as a regular expression, a+(b).ts would match aab.ts and miss its own name. The line
  // breaks around the removed mention shrink to one space.
  expect(removeMention('a\n [file:a+(b).ts]\nb [file:aab.ts]', 'file', 'a+(b).ts')).toBe('a b [file:aab.ts]')
})

test('the model reads markers in place of mentions', () => {
  // A skill without a known name is called by its slug; one with two colons that fits nothing
  // stays as written.
  expect(resolveSkillMentions('[skill:x] [skill:a:b:c]', new Map())).toBe(
    '[Mentioned skill: x (slug: x)] [skill:a:b:c]',
  )
  expect(resolveSourceMentions('in [source:gmail]')).toBe('in [Mentioned source: gmail]')
  // The .agents qualifier goes, any other stays, and a blank id leaves only the space before it.
  expect(resolveEngineSkillMentions('[skill:.agents: pdf] [skill:git:commit] [skill: ]')).toBe(
    '@pdf @git:commit ',
  )
})

test('the engine finds a skill that is mentioned right beside other words', () => {
  const sent = resolveEngineSkillMentions('用[skill:ws:pdf]看看, or[skill:pdf]now[skill:a][skill:commit].')
  // Spaces are added only where the mention would otherwise run into its neighbours: before 看 and
  // after "or", but not before the full stop, and just one between two mentions.
  expect(sent).toBe('用@ws:pdf 看看, or @pdf now @a @commit.')
  for (const slug of ['pdf', 'a', 'commit']) expect(sent).toMatch(atSign.skillMentionPattern(slug))
})

// The folder is put before relative paths only, with the folder's own kind of separator and
// without doubling a slash at its end. The last row holds $1, which a replacement string would
// take for a group.
test.each([
  ['src/a.ts', '/work', 'a.ts (at /work/src/a.ts)'],
  ['a.ts', '/work/', 'a.ts (at /work/a.ts)'],
  ['src\\a.ts', 'C:\\work', 'a.ts (at C:\\work\\src\\a.ts)'],
  ['~/a.ts', '/work', 'a.ts (at ~/a.ts)'],
  ['D:/a.ts', '/work', 'a.ts (at D:/a.ts)'],
  ['\\\\host\\a.ts', '/work', 'a.ts (at \\\\host\\a.ts)'],
  ['/$1/', '/work', '/$1/ (at /$1/)'],
])('the path %s in %s', (path, folder, marker) => {
  expect(resolveFileMentions(`[file:${path}][folder:${path}]`, folder)).toBe(
    `[Mentioned file: ${marker}][Mentioned folder: ${marker}]`,
  )
})

test('badges carry what they show', () => {
  const skill = (slug: string, path: string, source: 'workspace' | 'global') => ({
    slug,
    path,
    source,
    metadata: { name: slug.toUpperCase() },
  })
  const skills = [
    skill('own', '/w', 'workspace'),
    skill('shared', '/g', 'global'),
    skill('bare', '', 'global'),
  ]
  const text = '[skill:other:own] [skill:shared] [skill:x:bare] [source:linear] [file:src/a.ts] [folder:src/]'
  const badges = extractBadges(
    text,
    skills,
    [{ config: { slug: 'linear', name: '' } }],
    'ws',
    (type, _ws, slug) => (type === 'source' ? `data:${slug}` : undefined),
  )
  // The place covers the mention as written, while rawText names where the skill was found:
  // "other" becomes "ws". Without a path, the written qualifier stays. An empty source name gives
  // way to the slug.
  expect(badges.map(({ start, end, ...badge }) => ({ ...badge, written: text.slice(start, end) }))).toEqual([
    { type: 'skill', label: 'OWN', rawText: '[skill:ws:own]', written: '[skill:other:own]' },
    { type: 'skill', label: 'SHARED', rawText: '[skill:.agents:shared]', written: '[skill:shared]' },
    { type: 'skill', label: 'BARE', rawText: '[skill:x:bare]', written: '[skill:x:bare]' },
    {
      type: 'source',
      label: 'linear',
      iconDataUrl: 'data:linear',
      rawText: '[source:linear]',
      written: '[source:linear]',
    },
    {
      type: 'file',
      label: 'a.ts',
      filePath: 'src/a.ts',
      rawText: '[file:src/a.ts]',
      written: '[file:src/a.ts]',
    },
    { type: 'folder', label: 'src/', filePath: 'src/', rawText: '[folder:src/]', written: '[folder:src/]' },
  ])
})

test('at-sign mentions stand at the start of a word', () => {
  expect(atSign.parseSkillMentions('@foo @bar me@bar.org\n@bar', ['bar'])).toEqual(['bar'])
  expect(atSign.stripSkillMentions('@bug-reporter help  me@x.org @y')).toBe('help me@x.org')
})
