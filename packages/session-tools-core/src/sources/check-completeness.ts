import { isEmoji, isIconUrl } from '@lumet/shared/icons/icon-values'
import { deriveServiceUrl } from '@lumet/shared/sources/service-from-url'
import type { LoadedSource } from '@lumet/shared/sources/source-types'
import { formatByteSize } from '@lumet/shared/tool-results/result-files'
import { extname } from 'node:path'

const SHORT_GUIDE_WORDS = 50
const LONG_TAGLINE = 100

/** What the user would see of the source. */
export function checkIcon({ config, iconPath }: LoadedSource): string[] {
  if (iconPath) return [`✓ Icon file exists (${extname(iconPath).slice(1).toUpperCase()})`]
  const { icon } = config
  if (icon && isEmoji(icon)) return [`✓ Emoji icon configured: ${icon}`]
  if (icon && isIconUrl(icon)) return [`ℹ Icon URL configured: ${icon}`]
  const service = deriveServiceUrl(config)
  return [
    '⚠ No icon configured',
    '  Options:',
    '  - Add icon.png or icon.svg to source folder',
    '  - Set "icon" field to a URL or emoji in config.json',
    ...(service ? [`  - Icon may be auto-fetched from ${new URL(service).hostname}`] : []),
  ]
}

/** What the agent will know of the source in later chats. */
export function checkCompleteness({ config, guide }: LoadedSource): string[] {
  return [...describeGuide(guide?.raw), ...describeTagline(config), `✓ Name: "${config.name}"`]
}

function describeGuide(text: string | undefined): string[] {
  if (text === undefined) {
    return ['⚠ No guide.md file', '  Recommended: Add guide.md with usage instructions for the agent']
  }
  const words = text.split(/\s+/).filter(Boolean).length
  return [
    `✓ guide.md exists (${words} words, ${formatByteSize(Buffer.byteLength(text))})`,
    ...(words < SHORT_GUIDE_WORDS ? ['  ℹ Guide is short - consider adding more context'] : []),
  ]
}

function describeTagline(config: LoadedSource['config']): string[] {
  const { tagline } = config
  if (tagline) {
    const isLong = tagline.length > LONG_TAGLINE
    return [
      `✓ Tagline: "${tagline}"`,
      ...(isLong ? [`  ℹ Tagline is long - consider shortening to < ${LONG_TAGLINE} chars`] : []),
    ]
  }
  return 'description' in config && config.description
    ? [
        '⚠ Found "description" field instead of "tagline"',
        '  Rename "description" to "tagline" in config.json',
      ]
    : ['⚠ No tagline configured', '  Add "tagline": "Brief description" to config.json']
}
