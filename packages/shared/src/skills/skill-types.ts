/** The front matter of a `SKILL.md`. */
export interface SkillMetadata {
  name: string
  description: string
  globs?: string[]
  alwaysAllow?: string[]
  /** An emoji or the URL of a picture. */
  icon?: string
  /** Slugs of the sources that the skill needs. */
  requiredSources?: string[]
}

/** Where a skill was found; "provider" marks one that the agent engine reported. */
export type SkillSource = 'global' | 'workspace' | 'project' | 'provider'

export interface LoadedSkill {
  /** The name of the skill's folder. */
  slug: string
  metadata: SkillMetadata
  /** The instructions: all that follows the front matter. */
  content: string
  iconPath?: string
  path: string
  source: SkillSource
  /** Of engine skills only, as the next one: whether the engine lets the model invoke it. */
  enabled?: boolean
  providerLevel?: string
}
