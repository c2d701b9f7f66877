/*
 * Gives each permission mode its icon, translation keys and colour classes, for the components
 * that show modes. The Record type makes the compiler ask for an entry when a mode is added.
 */
import type { PermissionMode } from '@lumet/shared/dadud/permission-mode'
import { ClipboardList, Info, Repeat, SquarePen, type LucideIcon } from 'lucide-react'

interface PermissionModeLook {
  icon: LucideIcon
  /**
   * A key rather than a text, so that it is translated when drawn.
   */
  nameKey: string
  /** For narrow windows. */
  shortNameKey: string
  descriptionKey: string
  /**
   * Class names are written out whole, since Tailwind finds them by scanning the source.
   */
  text: string
  background: string
}

export const PERMISSION_MODE_LOOKS: Record<PermissionMode, PermissionModeLook> = {
  'allow-all': {
    icon: Repeat,
    nameKey: 'mode.allow-all',
    shortNameKey: 'mode.allow-all',
    descriptionKey: 'mode.yoloDesc',
    text: 'text-accent-text',
    background: 'bg-accent/8',
  },
  safe: {
    icon: ClipboardList,
    nameKey: 'mode.safe',
    shortNameKey: 'mode.safe',
    descriptionKey: 'mode.safeDesc',
    text: 'text-muted-foreground',
    background: 'bg-foreground/5',
  },
  ask: {
    icon: Info,
    nameKey: 'mode.ask',
    shortNameKey: 'mode.askShort',
    descriptionKey: 'mode.askDesc',
    text: 'text-info-text',
    background: 'bg-info/10',
  },
  'auto-edit': {
    icon: SquarePen,
    nameKey: 'mode.auto-edit',
    shortNameKey: 'mode.autoEditShort',
    descriptionKey: 'mode.autoEditFullDesc',
    text: 'text-success-text',
    background: 'bg-success/10',
  },
}
