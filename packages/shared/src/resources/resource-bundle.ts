/*
 * Looks over a value of unknown shape and gathers its faults as texts, so that a user learns of
 * them all at once. The outer fields are checked first, then each kind's list goes through
 * checkEntries, which handles what the kinds have in common and calls the check for its own.
 * Messages grow from the inside out: a file's check names the file, and checkEntries puts the
 * entry's place before it. Other modules can treat the value as a bundle only when the list comes
 * back empty.
 */
import { isRecord } from '@lumet/core/is-record'
import { VALID_EVENTS } from '../automations/automation-events'
import { isBuiltinSource } from '../sources/source-slug'
import { MAX_BUNDLE_SIZE_BYTES, validateBundleFile } from '../utils/bundle-files'

/** What is wrong with a bundle from outside; nothing when it can be imported. */
export function validateResourceBundle(bundle: unknown): string[] {
  if (!isRecord(bundle)) return ['Bundle is not an object']
  const errors: string[] = []
  if (bundle.version !== 1) errors.push(`Unsupported bundle version: ${String(bundle.version)}`)
  if (typeof bundle.exportedAt !== 'number') errors.push('Missing or invalid exportedAt')
  const { resources } = bundle
  // Ends here with the errors found so far, because the checks below have to read fields of
  // resources.
  if (!isRecord(resources)) return [...errors, 'Missing or invalid resources']
  errors.push(
    ...checkEntries(resources.sources, 'sources', 'slug', checkSource),
    ...checkEntries(resources.skills, 'skills', 'slug', checkSkill),
    ...checkEntries(resources.automations, 'automations', 'id', checkAutomation),
  )
  // Measured on the JSON text in bytes, as the export does, so both sides come to the same verdict
  // at the limit.
  const size = Buffer.byteLength(JSON.stringify(bundle))
  if (size > MAX_BUNDLE_SIZE_BYTES) errors.push(`Bundle size ${size} exceeds max ${MAX_BUNDLE_SIZE_BYTES}`)
  return errors
}

type Entry = Record<string, unknown>

function checkEntries(
  entries: unknown,
  kind: string,
  key: 'slug' | 'id',
  check: (entry: Entry) => string[],
): string[] {
  // A kind may be left out of the bundle, but null is no list and is reported.
  if (entries === undefined) return []
  if (!Array.isArray(entries)) return [`resources.${kind} must be an array`]
  // Made anew for each kind, so a source and a skill may share a slug.
  const seen = new Set<string>()
  // The place uses the index, as a faulty entry may have no id to name it by: "skills[2]: missing
  // SKILL.md", or "skills[2].files[0]: not an object" for a file in it.
  return entries.flatMap((entry: unknown, i) => {
    const find = (): string[] => {
      if (!isRecord(entry)) return ['not an object']
      const id = entry[key]
      // Stops at a missing id, since the checks that follow take the slug for a string. A repeated
      // id does not stop them, so its entry is checked in full.
      if (typeof id !== 'string' || !id) return [`missing or invalid ${key}`]
      const repeated = seen.has(id) ? [`duplicate ${key} '${id}'`] : []
      seen.add(id)
      return [...repeated, ...check(entry)]
    }
    // A file's error continues the entry's own place.
    return find().map((error) => `${kind}[${i}]${error.startsWith('.files[') ? '' : ': '}${error}`)
  })
}

function checkSource({ slug, config, files }: Entry): string[] {
  const errors: string[] = []
  if (isBuiltinSource(slug as string)) errors.push(`'${slug as string}' is a reserved builtin source slug`)
  if (!isRecord(config)) errors.push('missing or invalid config')
  else if (typeof config.slug === 'string' && config.slug !== slug) {
    // Only a config.slug that is text and differs is reported here; the rest of the config is
    // validated when the source is imported.
    errors.push(`config.slug '${config.slug}' does not match entry slug '${slug as string}'`)
  }
  return [...errors, ...validateFileEntries(files)]
}

function checkSkill({ files }: Entry): string[] {
  const hasText =
    Array.isArray(files) && files.some((file) => isRecord(file) && file.relativePath === 'SKILL.md')
  // If files is no list, only that is reported, as "missing SKILL.md" would add a second error for
  // the same cause.
  return [...(Array.isArray(files) && !hasText ? ['missing SKILL.md'] : []), ...validateFileEntries(files)]
}

/**
 * Looks at the outer shape alone. What the actions contain is judged when the merged automations
 * file is validated.
 */
function checkAutomation({ event, matcher }: Entry): string[] {
  const errors: string[] = []
  if (typeof event !== 'string' || !event) errors.push('missing or invalid event')
  else if (!VALID_EVENTS.includes(event)) errors.push(`unknown event type '${event}'`)
  if (!isRecord(matcher)) errors.push('missing or invalid matcher')
  else if (!Array.isArray(matcher.actions) || matcher.actions.length === 0) {
    errors.push('matcher must have at least one action')
  }
  return errors
}

function validateFileEntries(files: unknown): string[] {
  if (!Array.isArray(files)) return ['files must be an array']
  const seen = new Set<unknown>()
  return files.flatMap((file: unknown, i) => {
    // The cast does not prove that the path is text, so the set takes unknown values. Files
    // without a path are not counted as repeats of each other and go on to validateBundleFile.
    const path = isRecord(file) ? (file.relativePath as string | undefined) : undefined
    const isRepeated = path !== undefined && seen.has(path)
    seen.add(path)
    // Gives at most one error for a file, and the order matters: validateBundleFile sees only
    // objects, and sees a repeated path just the first time.
    const error = !isRecord(file)
      ? 'not an object'
      : isRepeated
        ? `duplicate path '${path}'`
        : validateBundleFile(file)
    return error ? [`.files[${i}]: ${error}`] : []
  })
}
