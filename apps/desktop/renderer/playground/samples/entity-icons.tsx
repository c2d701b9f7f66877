/*
 * Draws source avatars in a range of sizes, then a skill avatar in the same sizes and a row of
 * status indicators. Each source stands for one way to come by an icon: an emoji, an SVG drawing,
 * a web address, or nothing but the type of the source. The drawings come from a replaced
 * window.desktopApi call.
 */
import type { LoadedSource } from '@lumet/shared/sources/source-types'
import { SkillAvatar } from '@/components/icons/SkillAvatar'
import { SourceAvatar } from '@/components/icons/SourceAvatar'
import { SourceStatusIndicator } from '@/components/icons/SourceStatusIndicator'
import { mockSkills, mockSources } from '../mock-records'

const SIZES = ['xs', 'sm', 'md', 'lg', 'xl'] as const
const STATUSES = ['connected', 'needs_auth', 'failed', 'untested', 'local_disabled'] as const
const DRAWINGS: Record<string, string> = {
  'one-colour':
    '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 24 24" fill="none" stroke="currentColor" stroke-width="3"><circle cx="12" cy="12" r="9"/></svg>',
  'two-colours':
    '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 24 24"><circle cx="12" cy="12" r="11"/><circle cx="12" cy="12" r="5" fill="#e33"/></svg>',
}

// Read when the avatars are drawn.
Object.assign(window.desktopApi, {
  // The second segment of the path picks the drawing: 'sources/one-colour/icon.svg' gives
  // 'one-colour'. A slug without a drawing, such as 'mcp', gives null.
  readWorkspaceImage: async (_workspace: string, path: string) => DRAWINGS[path.split('/')[1]!] ?? null,
})

/**
 * Copies a mock source under a new slug. The template's icon is cleared before config is spread,
 * so an icon passed in wins and otherwise there is none.
 */
const sourceWith = (slug: string, config: Partial<LoadedSource['config']> = {}): LoadedSource => {
  // The mock records must hold at least three sources, as the third is the template.
  const source = mockSources[2]!
  return {
    ...source,
    config: { ...source.config, slug, icon: undefined, ...config },
    iconPath: `/mock/sources/${slug}/icon.svg`,
  }
}

const SOURCES = [
  sourceWith('emoji', { icon: '🧭' }),
  sourceWith('one-colour'),
  sourceWith('two-colours'),
  sourceWith('broken', { icon: 'https://127.0.0.1:9/none.png' }),
  ...(['mcp', 'api', 'local'] as const).map((type) => sourceWith(type, { type })),
]

export default function EntityIcons() {
  return (
    <main className="flex flex-col gap-5 p-8 text-accent-text">
      {SOURCES.map((source) => (
        <div key={source.config.slug} className="flex items-center gap-5 text-sm">
          <span className="w-28 text-muted-foreground">{source.config.slug}</span>
          {SIZES.map((size) => (
            <SourceAvatar key={size} source={source} size={size} showStatus={size !== 'xs'} />
          ))}
        </div>
      ))}
      <div className="flex items-center gap-5">
        {SIZES.map((size) => (
          <SkillAvatar key={size} skill={mockSkills[0]!} size={size} />
        ))}
        {STATUSES.map((status) => (
          <SourceStatusIndicator key={status} status={status} errorMessage="No route" size="md" />
        ))}
      </div>
    </main>
  )
}
