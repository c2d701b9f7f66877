/*
 * Turns the "channels" entry of the user's settings into checked configurations, each with its
 * platform's plugin and the texts that a log must hide. For every entry, variables are put in
 * first, so all later checks see the real values; then come the type, the fixed choices, the
 * plugin's required fields and the defaults. Any of these steps may throw, and that costs only the
 * one channel: its error is printed and the rest are returned.
 */
import { isRecord } from '@lumet/core/is-record'
import type { ChannelConfig } from '@lumet/engine-channels/channel-config'
import { platforms } from '@lumet/engine-channels/platforms'
import type { ChannelPlugin } from '@lumet/engine-channels/plugin'
import { getOrvanConfigDir } from '@lumet/shared/utils/orvan-config-dir'
import { expandPath } from '@lumet/shared/utils/paths'
import { join } from 'node:path'
import { APPROVAL_MODES } from '../sessions/session'
import { asRecord, readSettings } from '../settings/settings-file'
import { variableReader } from '../settings/variables'

export interface ConfiguredChannel {
  name: string
  plugin: ChannelPlugin
  config: ChannelConfig
  /** Values that no log may show. */
  secrets: string[]
}

/** A misspelt policy would let everybody in. */
const CHOICES: Record<string, readonly string[]> = {
  senderPolicy: ['open', 'allowlist', 'pairing'],
  groupPolicy: ['disabled', 'allowlist', 'open'],
  dmPolicy: ['open', 'disabled'],
  sessionScope: ['user', 'thread', 'single'],
  dispatchMode: ['steer', 'collect', 'followup'],
  approvalMode: APPROVAL_MODES,
}

/**
 * Only "key" is bound to the end: "apiKey" matches and "keyboard" does not, while "tokens" matches
 * through "token".
 */
const SECRET_FIELD = /secret|token|password|key$/i

/** Puts the variable's value in place of each text "$NAME". */
function insertVariables(value: unknown, valueOf: (name: string) => string): unknown {
  if (typeof value === 'string') {
    // The whole text must be the reference: "$BOT_TOKEN" is looked up, but "$HOME/bots" stays as
    // written.
    const name = /^\$([A-Za-z_]\w*)$/.exec(value)?.[1]
    return name ? valueOf(name) : value
  }
  if (Array.isArray(value)) return value.map((one) => insertVariables(one, valueOf))
  if (value === null || typeof value !== 'object') return value
  return Object.fromEntries(Object.entries(value).map(([key, one]) => [key, insertVariables(one, valueOf)]))
}

/** Everything under a name that speaks of a secret. */
function findSecrets(value: unknown, isSecret = false): string[] {
  // Texts of five characters or fewer are not collected, even under a secret name.
  if (typeof value === 'string') return isSecret && value.length >= 6 ? [value] : []
  if (value === null || typeof value !== 'object') return []
  // The mark is handed down, so in {"tokens": {"main": "abcdef"}} the inner text counts although
  // "main" says nothing.
  return Object.entries(value).flatMap(([key, one]) => findSecrets(one, isSecret || SECRET_FIELD.test(key)))
}

function checkChoices(fields: Record<string, unknown>) {
  for (const [field, choices] of Object.entries(CHOICES)) {
    const value = fields[field]
    // A field left out passes; null or a number does not, as it equals none of the texts.
    if (value !== undefined && !choices.includes(value as string))
      throw new Error(`"${field}" must be one of: ${choices.join(', ')}`)
  }
  const { allowedUsers, groups } = fields
  if (allowedUsers !== undefined && !Array.isArray(allowedUsers))
    throw new Error('"allowedUsers" must be a list')
  if (groups !== undefined && !isRecord(groups))
    throw new Error('"groups" must be an object with an entry for each chat id')
}

/** Checks what the user wrote, and fills in what they left out. */
async function readChannel(
  name: string,
  written: unknown,
  readVariable: (name: string) => string | undefined,
): Promise<ConfiguredChannel> {
  const secrets: string[] = []
  const fields = asRecord(
    insertVariables(written, (variable) => {
      const value = readVariable(variable)
      // A variable that is set but empty counts as not set.
      if (!value) throw new Error(`the variable ${variable} is not set`)
      secrets.push(value)
      return value
    }),
  )
  const type = String(fields.type)
  // Without the check for an own property, a type such as "constructor" would find what every
  // object inherits.
  const load = Object.hasOwn(platforms, type) ? platforms[type] : undefined
  if (!load) throw new Error(`"type" must be one of: ${Object.keys(platforms).join(', ')}`)
  checkChoices(fields)
  const { plugin } = await load()
  // Any falsy value is missing here: an empty text, 0 and false as well.
  const missing = (plugin.requiredConfigFields ?? []).filter((field) => !fields[field])
  if (missing.length > 0) throw new Error(`these fields are missing: ${missing.join(', ')}`)

  const { cwd, allowedUsers, groups } = fields
  // The order matters: a written senderPolicy replaces 'pairing', while the three entries after
  // the spread replace what was written. An id written as 123 becomes "123".
  const config = {
    senderPolicy: 'pairing',
    ...fields,
    cwd:
      typeof cwd === 'string' && cwd !== ''
        ? expandPath(cwd)
        : join(getOrvanConfigDir(), 'channel-work', encodeURIComponent(name)),
    // Most platforms' ids look like numbers.
    allowedUsers: ((allowedUsers ?? []) as unknown[]).map(String),
    groups: asRecord(groups),
  } as ChannelConfig
  // Values of variables are hidden whatever their field's name or length; those written out in the
  // settings only by findSecrets' rules.
  return { name, plugin, config, secrets: [...secrets, ...findSecrets(fields)] }
}

/** The user's channels. One with a mistake is told of, and the others are given. */
export async function readChannels(): Promise<ConfiguredChannel[]> {
  const readVariable = variableReader()
  const written = Object.entries(asRecord(readSettings('user', '').channels))
  const channels = await Promise.all(
    written.map(([name, fields]) =>
      readChannel(name, fields, readVariable).catch((error: Error) => {
        console.error(`[${name}] This channel is left out: ${error.message}`)
      }),
    ),
  )
  // A channel that failed has become undefined, as its catch returns nothing.
  return channels.filter((channel) => channel !== undefined)
}
