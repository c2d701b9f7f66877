/*
 * Turns what the agent engine announces into the same skill records that are read from folders,
 * and joins such lists without doubles. Details win over bare names, and a bare name passes
 * through the same conversion as a detail with most fields absent. Merging compares normalized
 * slugs and names, and keeps what stands first.
 */
import type { AvailableSkillDetail, AvailableSlashCommand } from '../dadud/backend-events'
import type { LoadedSkill } from './skill-types'

export interface AdvertisedSkills {
  availableCommands: AvailableSlashCommand[]
  availableSkills?: string[]
  availableSkillDetails?: AvailableSkillDetail[]
}

/** The skills of which the agent engine tells. Without their details, a command of the same name describes a skill. */
export function providerSkillsFromAvailableCommands(advertised: AdvertisedSkills): LoadedSkill[] {
  const { availableCommands, availableSkills = [], availableSkillDetails = [] } = advertised
  // An empty list of details counts as none, and the names are used.
  if (availableSkillDetails.length > 0) return availableSkillDetails.map(providerSkillFromDetail)
  const descriptions = new Map(availableCommands.map(({ name, description }) => [name, description]))
  return availableSkills.map((name) => providerSkillFromDetail({ name, description: descriptions.get(name) }))
}

export function providerSkillFromDetail(detail: AvailableSkillDetail): LoadedSkill {
  const { name, description, body = '', filePath = '', level, modelInvocable } = detail
  // Only an explicit false disables a skill. The path loses its last part, so
  // "/skills/review/SKILL.md" gives "/skills/review".
  return {
    slug: name,
    metadata: { name, description: description || 'Orvan Code skill' },
    content: body,
    path: filePath.replace(/[/\\][^/\\]*$/, ''),
    source: 'provider',
    enabled: modelInvocable !== false,
    ...(level !== undefined && { providerLevel: level }),
  }
}

/** Adds the skills that the list lacks, by slug and by name. */
export function mergeLoadedSkills(
  skills: readonly LoadedSkill[],
  additional: readonly LoadedSkill[],
): LoadedSkill[] {
  const merged = [...skills]
  // Grows with each skill added below, so doubles within the additional list are dropped too.
  // Doubles already within the first list stay.
  const known = new Set(skills.flatMap(identifiersOf))
  for (const skill of additional) {
    const identifiers = identifiersOf(skill)
    if (identifiers.some((identifier) => known.has(identifier))) continue
    merged.push(skill)
    for (const identifier of identifiers) known.add(identifier)
  }
  return merged
}

/**
 * " Metric_Report " and "metric report" both become "metric-report".
 */
const identifiersOf = ({ slug, metadata }: LoadedSkill): string[] =>
  [slug, metadata.name].map((name) =>
    name
      .trim()
      .toLowerCase()
      .replace(/[\s_]+/g, '-'),
  )
