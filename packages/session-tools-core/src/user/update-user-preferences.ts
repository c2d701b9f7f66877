/*
 * Gives the agent a tool that writes facts about the user into the stored preferences. The handler
 * drops what was not given, names the remaining fields for its answer, reads the old notes and
 * then stores the new values. If the new notes leave out the old ones, the answer quotes the old
 * text, so that the agent can put it back with a second call.
 */
import { loadPreferences, updatePreferences } from '@lumet/shared/config/preferences/preferences'
import * as z from 'zod'
import { sessionTool, successResponse } from '../session-tool'

const text = (description: string) => z.string().optional().describe(description)

export const updateUserPreferences = sessionTool({
  name: 'update_user_preferences',
  description: `Store what you learned about the user for later conversations: name, time zone, location, other notes.

Only store facts that the user confirmed, never guesses. In which language they want their answers, write into the notes: \`language\` is kept, but later conversations don't read it.`,
  inputSchema: z.object({
    name: text('How the user wants to be addressed'),
    timezone: text('Time zone in IANA format (e.g. "America/New_York", "Europe/London")'),
    city: text("The user's city"),
    region: text("The user's state, region or province"),
    country: text("The user's country"),
    language: text("The user's language. A wish for answers in it belongs into the notes"),
    notes: text('Additional notes about the user. Replaces any existing notes.'),
    includeCoAuthoredBy: z
      .boolean()
      .optional()
      .describe("Whether to include 'Co-Authored-By: Orvan Code' trailer on git commits. Defaults to true."),
  }),
  failure: 'Failed to update preferences',
  async handler(_context, { name, timezone, city, region, country, language, notes, includeCoAuthoredBy }) {
    // An empty text stands for no answer: it never clears what is stored.
    const own = keepGiven({ name, timezone, language, notes, includeCoAuthoredBy })
    const location = keepGiven({ city, region, country })
    // These names serve the answer: a given `city` is reported as `location.city`.
    const places = Object.keys(location).map((key) => `location.${key}`)
    const fields = [...Object.keys(own), ...places]
    if (fields.length === 0) {
      return successResponse('No preferences were updated (no valid fields provided)')
    }
    // Has to come before the update, which replaces the notes: read afterwards, the old text would
    // be gone and its loss could not be told.
    const { notes: formerNotes } = loadPreferences()
    // `location` is left out altogether when none of its three parts was given, so no empty object
    // is passed on.
    updatePreferences({ ...own, ...(places.length > 0 && { location }) })
    const updated = `Updated user preferences: ${fields.join(', ')}`
    // The user, or another chat, may have written there since this one began.
    const isLost = own.notes !== undefined && formerNotes && !own.notes.includes(formerNotes.trim())
    // Old notes `Likes tea` within new ones `Likes tea, no milk` count as kept. A reworded text
    // counts as lost, even if it says the same.
    return successResponse(
      isLost
        ? `${updated}\nThe new notes took the place of these: ${JSON.stringify(formerNotes)}\nIf the new ones lack any of that, and the user did not want it gone, call this again with both.`
        : updated,
    )
  },
})

/**
 * Drops `undefined` and the empty text but keeps `false`, so `includeCoAuthoredBy: false` is
 * stored like any other answer.
 */
function keepGiven<Fields extends object>(fields: Fields): Partial<Fields> {
  const given = Object.entries(fields).filter(([, value]) => value !== undefined && value !== '')
  return Object.fromEntries(given) as Partial<Fields>
}
