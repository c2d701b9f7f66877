import { isRecord } from '@lumet/core/is-record'

export interface PreferencesFormState {
  name: string
  timezone: string
  city: string
  country: string
  notes: string
}

type Stored = Record<string, unknown>

/** Fails for a file that is no JSON: what a person wrote into it by hand must not be lost. */
function readStored(content: string): Stored {
  const stored: unknown = JSON.parse(content)
  return isRecord(stored) ? stored : {}
}

const textOf = (value: unknown) =>
  typeof value === 'string' ? value : typeof value === 'number' && value ? String(value) : ''

export function parsePreferences(content: string): PreferencesFormState {
  const { name, timezone, location, notes } = readStored(content)
  const { city, country } = isRecord(location) ? location : {}
  return {
    name: textOf(name),
    timezone: textOf(timezone),
    city: textOf(city),
    country: textOf(country),
    notes: textOf(notes),
  }
}

/** The content with the edited fields changed. All else in it stays: others write there too. */
export function editPreferences(content: string, edits: Partial<PreferencesFormState>): string {
  const { city, country, ...fields } = edits
  const stored = readStored(content)
  const location = setTexts(isRecord(stored.location) ? stored.location : {}, { city, country })
  const edited: Stored = setTexts({ ...stored, location }, fields)
  if (Object.keys(location).length === 0) delete edited.location
  return JSON.stringify({ ...edited, updatedAt: Date.now() }, null, 2)
}

/** An empty text takes the key away. */
function setTexts(target: Stored, texts: Record<string, string | undefined>): Stored {
  const changed = { ...target }
  for (const [key, text] of Object.entries(texts)) {
    if (text) changed[key] = text
    else if (text === '') delete changed[key]
  }
  return changed
}
