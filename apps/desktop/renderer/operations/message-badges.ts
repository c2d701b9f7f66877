import { contentBadgesToTextElements, type ContentBadge } from '@lumet/core/text-elements'
import { extractBadges } from '@lumet/shared/mentions/mention-badges'
import type { Message } from '@lumet/shared/sessions/message-types'
import type { LoadedSkill } from '@lumet/shared/skills/skill-types'
import { skillsAtom, sourcesAtom } from '@/atoms/page-cells'
import { windowWorkspaceAtom } from '@/atoms/window-state'
import { extractCommandBadges } from '@/lib/composer/slash-command-badges'
import { findBadgeIcon } from '@/lib/icons/entity-icon-cache'
import type { Store } from './root'

/** What the text holds beside words, as its bubble shows it: with what its composer has found, if it was written in one. */
export function findTextElements(
  store: Store,
  text: string,
  skillSlugs?: string[],
  externalBadges: ContentBadge[] = [],
): Message['textElements'] {
  const workspace = store.get(windowWorkspaceAtom)
  const skills = skillsForBadgeExtraction(store.get(skillsAtom), skillSlugs)
  const mentions = workspace
    ? extractBadges(text, skills, store.get(sourcesAtom), workspace.slug, (type, _workspace, slug) =>
        findBadgeIcon(type, workspace.id, slug),
      )
    : []
  const badges = [...extractCommandBadges(text), ...externalBadges, ...mentions, ...findPlanBadge(text)]
  return contentBadgesToTextElements(text, badges)
}

/** A skill that was asked for gets its badge even while the list lacks it. */
function skillsForBadgeExtraction(skills: LoadedSkill[], skillSlugs: string[] = []): LoadedSkill[] {
  const known = new Set(skills.map(({ slug }) => slug))
  const added = [...new Set(skillSlugs)].filter((slug) => !known.has(slug))
  return [
    ...skills,
    ...added.map((slug): LoadedSkill => {
      const metadata = { name: slug, description: '' }
      return { slug, metadata, content: '', path: '', source: 'provider' }
    }),
  ]
}

/** The message with which the composer lets an accepted plan run shows the plan as a file. */
function findPlanBadge(text: string): ContentBadge[] {
  const match = /^(Read the plan at )(.+?) and execute it\.?$/i.exec(text)
  if (!match) return []
  const [, start, path] = match as unknown as [string, string, string]
  return [
    {
      type: 'file',
      label: path.split('/').at(-1) || 'plan.md',
      rawText: path,
      filePath: path,
      start: start.length,
      end: start.length + path.length,
    },
  ]
}
