/*
 * Draws a platform's sign as a coloured square with the first letter of its name. Both tables are
 * keyed by the platform type, so a new platform needs an entry in each to compile.
 */
import type { MessagingPlatform } from '@lumet/shared/protocol/messaging-types'
import { cn } from '@lumet/ui/lib/cn'

export const PLATFORM_NAMES: Record<MessagingPlatform, string> = {
  telegram: 'Telegram',
  whatsapp: 'WhatsApp',
}

const COLORS: Record<MessagingPlatform, string> = { telegram: '#229ED9', whatsapp: '#25D366' }

export interface MessagingPlatformIconProps {
  platform: MessagingPlatform
  /** In pixels. */
  size?: number
  className?: string
}

export function MessagingPlatformIcon({ platform, size = 16, className }: MessagingPlatformIconProps) {
  // Hidden from screen readers. The letter scales with the square: 16 pixels give a font size of
  // 10.
  return (
    <span
      aria-hidden
      className={cn('inline-grid shrink-0 place-items-center rounded-sm font-semibold text-white', className)}
      style={{
        width: size,
        height: size,
        fontSize: Math.round(size * 0.6),
        lineHeight: 1,
        backgroundColor: COLORS[platform],
      }}
    >
      {PLATFORM_NAMES[platform].charAt(0)}
    </span>
  )
}
