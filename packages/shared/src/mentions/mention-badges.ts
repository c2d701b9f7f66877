/*
 * Builds the badges that show mentions in a message. findMentionMatches yields the known mentions
 * in text order, and each is joined with its label, its icon where one is found, and its place in
 * the text. Skills are also rewritten into their qualified form, so that a badge tells which skill
 * is meant.
 */
import type { ContentBadge } from '@lumet/core/text-elements'
import type { LoadedSkill } from '../skills/skill-types'
import { AGENTS_PLUGIN_NAME, findMentionMatches, type MentionMatch } from './bracket-mentions'

type MentionedSkill = Pick<LoadedSkill, 'slug' | 'path' | 'source'> & { metadata: { name: string } }
interface MentionedSource {
  config: { slug: string; name: string }
}

/** How a skill is written into a text; `workspaceQualifier` is the workspace's slug. */
function formatSkillMention(
  skill: Pick<LoadedSkill, 'slug' | 'path' | 'source'>,
  workspaceQualifier: string,
): string {
  const qualifier = skillQualifier(skill, workspaceQualifier)
  return qualifier ? `[skill:${qualifier}:${skill.slug}]` : `[skill:${skill.slug}]`
}

function skillQualifier(skill: Pick<LoadedSkill, 'path' | 'source'>, workspaceQualifier: string): string {
  // A skill without a path gets no qualifier, and its mention stays as it was typed.
  if (!skill.path) return ''
  return skill.source === 'workspace' ? workspaceQualifier : AGENTS_PLUGIN_NAME
}

/** A badge for each mention, with all that it needs to be shown without the lists of skills and sources. */
export function extractBadges(
  text: string,
  skills: MentionedSkill[],
  sources: MentionedSource[],
  workspaceId: string,
  findIcon: (type: 'skill' | 'source', workspaceId: string, slug: string) => string | undefined = () =>
    undefined,
): ContentBadge[] {
  // Of two skills with the same slug, the later one in the list wins.
  const skillBySlug = new Map(skills.map((skill) => [skill.slug, skill]))
  const sourceBySlug = new Map(sources.map((source) => [source.config.slug, source]))

  const describe = ({ type, id, fullMatch }: MentionMatch): Partial<ContentBadge> & { label: string } => {
    // `src/a.ts` is labelled `a.ts`; a path that ends in a slash has an empty last part and is
    // shown whole.
    if (type === 'file' || type === 'folder') return { label: id.split('/').at(-1) || id, filePath: id }
    const iconDataUrl = findIcon(type, workspaceId, id)
    const icon = iconDataUrl ? { iconDataUrl } : {}
    if (type === 'source') return { label: sourceBySlug.get(id)?.config.name || id, ...icon }
    // Always found: only slugs that are keys of this map count as known skills.
    const skill = skillBySlug.get(id)!
    // With the workspace `ws`, a workspace skill typed as `[skill:commit]` becomes
    // `[skill:ws:commit]`.
    const rawText = skillQualifier(skill, workspaceId) ? formatSkillMention(skill, workspaceId) : fullMatch
    return { label: skill.metadata.name || id, rawText, ...icon }
  }

  // describe is spread last so that its rawText replaces the typed one. The range still measures
  // the typed text: `[skill:commit]` at 4 ends at 18, exclusive, even when rawText is longer.
  return findMentionMatches(text, [...skillBySlug.keys()], [...sourceBySlug.keys()]).map((match) => ({
    type: match.type,
    rawText: match.fullMatch,
    start: match.startIndex,
    end: match.startIndex + match.fullMatch.length,
    ...describe(match),
  }))
}
