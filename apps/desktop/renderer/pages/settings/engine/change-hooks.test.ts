/*
 * Tests saving and removing hooks against a small engine held in memory, whose lists differ from
 * what the user was shown. The fake API changes the lists in place, and commandsOf reads them back
 * for comparison.
 */
import type { OrvanHookDefinition, OrvanHookEntry } from '@lumet/shared/dadud/core/engine-settings-types'
import { expect, test } from 'vitest'
import { removeHook, saveHook } from './change-hooks'
import { hookToDraft } from './hook-draft'

const hook = (command: string): OrvanHookDefinition => ({ hooks: [{ type: 'command', command }] })

/** An engine whose hooks of the user changed since they were shown. */
function engineWith(...commands: string[]) {
  const hooks = { Stop: commands.map(hook), Notification: [] as OrvanHookDefinition[] }
  // Indexes are counted anew on each call, so a snapshot reflects all changes made before it.
  const snapshot = () => ({
    user: {
      hooks: Object.entries(hooks).flatMap(([event, list]) =>
        list.map((hook, index) => ({ event, index, scope: 'user', hook })),
      ),
    },
  })
  const listOf = (event: string) => hooks[event as keyof typeof hooks]
  const api = {
    getOrvanCoreSettings: async () => snapshot() as never,
    setOrvanHook: async (_scope: string, event: string, index: number | undefined, hook: object) => {
      const list = listOf(event)
      // Without an index the hook goes to the end of the list.
      list[index ?? list.length] = hook as OrvanHookDefinition
    },
    removeOrvanHook: async (_scope: string, event: string, index: number) => {
      // Later hooks move up by one, which is how an index shown earlier goes stale.
      listOf(event).splice(index, 1)
    },
  }
  const commandsOf = (event: string) => listOf(event).map(({ hooks }) => hooks[0]!.command)
  return { api, commandsOf }
}

/**
 * Claims index 0 for 'b', while both engines below have 'b' at index 1.
 */
const shown: OrvanHookEntry = { event: 'Stop', index: 0, scope: 'user', hook: hook('b') }

test('a hook is found where it stands by now', async () => {
  const { api, commandsOf } = engineWith('a', 'b', 'c')
  await saveHook(api, { ...hookToDraft(shown), commandOrUrl: 'd' }, shown)
  expect(commandsOf('Stop')).toEqual(['a', 'd', 'c'])
  // The list is now a, d, c. The entry says index 0, yet 'c' at index 2 has to go.
  await removeHook(api, { ...shown, hook: hook('c') })
  expect(commandsOf('Stop')).toEqual(['a', 'd'])
  // 'b' was replaced by 'd', so nothing matches. The call must fail instead of removing 'a' at
  // index 0.
  await expect(removeHook(api, shown)).rejects.toThrow('changed meanwhile')
})

test('a hook moves to another event', async () => {
  const { api, commandsOf } = engineWith('a', 'b')
  // The move must take 'b' out of Stop as well as add it to Notification, and leave 'a' alone.
  await saveHook(api, { ...hookToDraft(shown), event: 'Notification' }, shown)
  expect([commandsOf('Stop'), commandsOf('Notification')]).toEqual([['a'], ['b']])
})
