/*
 * Checks that a provider's skill details, when given, make up the whole list, and that otherwise
 * the bare names borrow from the commands.
 */
import { expect, test } from 'vitest'
import { providerSkillsFromAvailableCommands } from './provider-skills'

const availableCommands = [{ name: 'commit', description: 'Create a commit' }]

test('details describe skills alone; bare names take the descriptions of their commands', () => {
  const detail = { name: 'review', body: 'Read.', filePath: '/skills/review/SKILL.md', modelInvocable: false }
  const availableSkills = ['commit', 'tidy']
  // Neither "commit" nor "tidy" comes back, since one detail is enough for the names to be
  // ignored.
  expect(
    providerSkillsFromAvailableCommands({
      availableCommands,
      availableSkills,
      availableSkillDetails: [detail],
    }),
  ).toEqual([
    {
      slug: 'review',
      metadata: { name: 'review', description: 'Orvan Code skill' },
      content: 'Read.',
      path: '/skills/review',
      source: 'provider',
      enabled: false,
    },
  ])
  const bare = providerSkillsFromAvailableCommands({ availableCommands, availableSkills })
  // No command is called "tidy", so it gets the fallback text.
  expect(bare.map(({ metadata, path }) => [metadata.name, metadata.description, path])).toEqual([
    ['commit', 'Create a commit', ''],
    ['tidy', 'Orvan Code skill', ''],
  ])
})
