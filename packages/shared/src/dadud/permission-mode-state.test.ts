import { expect, test } from 'vitest'
import { normalizeCyclablePermissionModes, toStorableCycle } from './permission-mode'
import {
  cleanupModeState,
  cyclePermissionMode,
  formatSessionState,
  getModeState,
  getPermissionModeDiagnostics,
  initializeModeState,
  registerCallbacks,
  setPermissionMode,
  subscribe,
} from './permission-mode-state'

test('a restored mode has no transition; a change by the user is told to the agent once', () => {
  setPermissionMode('s', 'safe', { changedBy: 'restore' })
  expect(getPermissionModeDiagnostics('s')).toMatchObject({ modeVersion: 1, userModeSignalPending: false })
  expect(formatSessionState('s')).toContain('(Unknown -> Plan mode, modeVersion=1)')

  expect(cyclePermissionMode('s', ['safe'])).toBe('ask')
  const first = formatSessionState('s', { plansFolderPath: '/plans', consumeModeChangeUserSignal: true })
  expect(first).toContain('modeTransition: Plan mode -> Ask before edits')
  expect(first).toContain('modeChangeUserSignal: ')
  expect(first).toContain('\nplansFolderPath: /plans\n</session_state>')
  expect(formatSessionState('s')).not.toContain('modeChangeUserSignal')
  expect(setPermissionMode('s', 'ask')).toBe(false)
})

test('whoever listens hears of each change, until it is taken back or the session is gone', () => {
  const heard: string[] = []
  const onStateChange = ({ permissionMode, modeVersion }: ReturnType<typeof getModeState>) =>
    heard.push(`${permissionMode} ${modeVersion}`)
  initializeModeState('l', 'safe', { onStateChange: () => heard.push('first owner') })
  registerCallbacks('l', { onStateChange })
  const stop = subscribe('l', () => heard.push('too'))
  setPermissionMode('l', 'ask')
  setPermissionMode('l', 'ask')
  stop()
  setPermissionMode('l', 'safe')
  cleanupModeState('l')
  setPermissionMode('l', 'auto-edit')
  expect(heard).toEqual(['first owner', 'ask 2', 'too', 'safe 3'])
})

test.each([
  ['safe', ['allow-all', 'ask'], 'allow-all'],
  ['auto-edit', undefined, 'allow-all'],
] as const)('the mode after %s among %j is %s', (mode, enabled, next) => {
  setPermissionMode('c', mode)
  expect(cyclePermissionMode('c', enabled)).toBe(next)
})

test('a list of modes that earlier versions wrote by themselves can still be chosen', () => {
  for (const modes of [
    ['safe', 'allow-all'],
    ['safe', 'ask', 'allow-all'],
  ]) {
    expect(normalizeCyclablePermissionModes(modes)).toHaveLength(4)
    expect(normalizeCyclablePermissionModes(toStorableCycle(modes))).toEqual([
      'allow-all',
      ...modes.slice(0, -1),
    ])
  }
})
