import { debug } from '@lumet/core/scoped-logger'

/** In the order in which an entity's icon file is looked up. */
export const ICON_EXTENSIONS = ['.svg', '.png', '.jpg', '.jpeg', '.ico', '.webp', '.gif']

const EMOJI_ELEMENT = String.raw`(?:\p{Emoji_Presentation}|\p{Emoji}\uFE0F)`
const EMOJI_REGEX = new RegExp(`^${EMOJI_ELEMENT}(?:\\u200D${EMOJI_ELEMENT})*$`, 'u')

export function isEmoji(text: string): boolean {
  return text.length <= 20 && EMOJI_REGEX.test(text)
}

/** For sources and skills, which may have an emoji in place of an icon file. */
export function getEmojiIcon(icon: string | undefined): string | undefined {
  return icon && isEmoji(icon) ? icon : undefined
}

export function isIconUrl(text: string): boolean {
  return /^https?:\/\//i.test(text)
}

/** Inline SVG and file paths, which people try and which are not supported. */
function isInvalidIconValue(text: string): boolean {
  return /^[<./]/.test(text)
}

export type ResolvedIcon = { type: 'emoji' | 'url' | 'file'; value: string } | { type: 'none' }

export function resolveIcon(icon: string | undefined, localPath: string | undefined): ResolvedIcon {
  if (icon && isEmoji(icon)) return { type: 'emoji', value: icon }
  if (icon && isIconUrl(icon)) return { type: 'url', value: icon }
  return localPath ? { type: 'file', value: localPath } : { type: 'none' }
}

export function needsIconDownload(icon: string | undefined, localPath: string | undefined): boolean {
  return !!icon && isIconUrl(icon) && !localPath
}

/** The trimmed value when it is an emoji or a URL. */
export function validateIconValue(value: unknown, context = 'Icon'): string | undefined {
  const icon = typeof value === 'string' ? value.trim() : ''
  if (!icon) return undefined
  if (isInvalidIconValue(icon)) {
    debug(`[${context}] Invalid icon value (inline SVG or relative path not supported):`, icon.slice(0, 50))
    return undefined
  }
  if (isEmoji(icon) || isIconUrl(icon)) return icon
  debug(`[${context}] Unknown icon format, must be emoji or URL:`, icon)
  return undefined
}
