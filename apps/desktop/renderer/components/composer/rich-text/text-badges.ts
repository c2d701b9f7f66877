import type { ContentBadge } from '@lumet/core/text-elements'
import { extractBadges } from '@lumet/shared/mentions/mention-badges'
import type { LoadedSkill } from '@lumet/shared/skills/skill-types'
import type { LoadedSource } from '@lumet/shared/sources/source-types'
import { extractCommandBadges } from '@/lib/composer/slash-command-badges'

/** What a text has to name to get a badge for it. Files and folders always get one. */
export interface KnownNames {
  skills: LoadedSkill[]
  sources: LoadedSource[]
  slashCommandNames: string[]
  workspaceId?: string
}

/** The parts of a text that are shown as badges, in order. They are those that the sent message will show. */
export function findTextBadges(text: string, known: KnownNames): ContentBadge[] {
  const badges = [
    ...extractBadges(text, known.skills, known.sources, known.workspaceId ?? ''),
    ...extractCommandBadges(text, known.slashCommandNames),
  ]
    .sort((a, b) => a.start - b.start)
    // As typed: a sent skill may name another workspace.
    .map((badge) => ({ ...badge, rawText: text.slice(badge.start, badge.end) }))
  // A path can hold what looks like another mention.
  let end = 0
  return badges.filter((badge) => {
    if (badge.start < end) return false
    end = badge.end
    return true
  })
}

/** Equal for texts that show the same badges at the same places. */
export function getBadgeSignature(badges: ContentBadge[]): string {
  return badges.map(({ type, label, start, end }) => [type, label, start, end].join(':')).join('\n')
}
