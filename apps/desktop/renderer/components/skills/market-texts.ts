import type { SkillMarketplaceItem } from '@lumet/shared/skills/skill-market'
import type { TFunction } from 'i18next'

/** A skill of the market in the user's language; one that the catalogues don't know, as the server tells it. */
export function inUserLanguage(item: SkillMarketplaceItem, t: TFunction): SkillMarketplaceItem {
  const text = (field: string, known: string) =>
    t(`marketSkills.${item.id}.${field}`, { defaultValue: known })
  return {
    ...item,
    name: text('name', item.name),
    tagline: text('tagline', item.tagline),
    description: text('description', item.description),
    examples: item.examples.map(({ title, prompt }) => ({ title, prompt: text(title, prompt) })),
  }
}
