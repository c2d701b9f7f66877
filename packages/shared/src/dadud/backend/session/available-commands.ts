/*
 * Turns the engine's loosely typed `available_commands_update` records into typed snapshots of
 * slash commands and skills. Commands come from the update itself, skills from its `_meta`, and
 * both go through the same name cleaning and deduplication. An optional field of the wrong type is
 * left out while its entry stays. A single live update and a stored history share one parser, so
 * both follow the same rule for what counts as empty.
 */
import { isRecord } from '@lumet/core/is-record'
import type { AvailableSkillDetail, AvailableSlashCommand } from '../../backend-events'
import type { AvailableCommandsSnapshot } from '../../core/agent-types'
import { asRecord, asRecords, type LooseRecord } from '../lenient-record'

/**
 * Trims first, then drops all leading slashes: " //plan " gives "plan". Anything but a string
 * gives "", which the callers discard.
 */
function cleanName(value: unknown): string {
  return typeof value === 'string' ? value.trim().replace(/^\/+/, '') : ''
}

/** Records by their cleaned names; nameless ones are left out, of equal names the first stays. */
function byName(value: unknown): [string, LooseRecord][] {
  const found = new Map<string, LooseRecord>()
  for (const entry of asRecords(value)) {
    const name = cleanName(entry.name)
    if (name !== '' && !found.has(name)) found.set(name, entry)
  }
  return [...found]
}

export function toAvailableSlashCommands(value: unknown): AvailableSlashCommand[] {
  // An `input` of null is passed on as null, while a missing one leaves the key out, so the two
  // stay distinguishable.
  return byName(value).map(([name, { description, input }]) => ({
    name,
    ...(typeof description === 'string' && { description }),
    ...((isRecord(input) || input === null) && { input }),
  }))
}

function toAvailableSkills(value: unknown): string[] | undefined {
  // For example, ["/a", "a", 3] gives ["a"]; a list with no usable name gives undefined, which
  // lets the caller fall back to the details.
  const names = Array.isArray(value) ? value.map(cleanName).filter((name) => name !== '') : []
  return names.length > 0 ? [...new Set(names)] : undefined
}

function toAvailableSkillDetails(value: unknown): AvailableSkillDetail[] | undefined {
  const details = byName(value).map(([name, entry]) => {
    const detail: AvailableSkillDetail = { name }
    for (const field of ['description', 'body', 'filePath', 'level'] as const) {
      const text = entry[field]
      if (typeof text === 'string') detail[field] = text
    }
    if (typeof entry.modelInvocable === 'boolean') detail.modelInvocable = entry.modelInvocable
    return detail
  })
  return details.length > 0 ? details : undefined
}

/** What an `available_commands_update` says, or nothing when it names neither commands nor skills. */
export function parseAvailableCommandsUpdate(update: LooseRecord): AvailableCommandsSnapshot | undefined {
  const meta = asRecord(update._meta)
  const availableCommands = toAvailableSlashCommands(update.availableCommands)
  const availableSkillDetails = toAvailableSkillDetails(meta.availableSkillDetails)
  const availableSkills =
    toAvailableSkills(meta.availableSkills) ?? availableSkillDetails?.map((detail) => detail.name)
  // Details need no check of their own: when there are any, their names have already filled
  // `availableSkills`.
  if (availableCommands.length === 0 && !availableSkills) return undefined
  return {
    availableCommands,
    ...(availableSkills && { availableSkills }),
    ...(availableSkillDetails && { availableSkillDetails }),
  }
}

/** The newest commands and skills among a session's stored updates. */
export function extractAvailableCommandsSnapshot(
  updates: LooseRecord[],
): AvailableCommandsSnapshot | undefined {
  // An update that parses to nothing is passed over, so an empty last one does not hide an earlier
  // snapshot.
  return updates
    .filter((update) => update.sessionUpdate === 'available_commands_update')
    .map(parseAvailableCommandsUpdate)
    .findLast((snapshot) => snapshot !== undefined)
}
