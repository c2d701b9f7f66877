import type { LabelValueType } from '@lumet/shared/labels/label-types'
import { cn } from '@lumet/ui/lib/cn'
import { Calendar, Hash, Type, type LucideIcon } from 'lucide-react'

/** By a type that workspaces' files name, which may hold anything. */
const VALUE_TYPE_ICONS = new Map<unknown, LucideIcon>([
  ['number', Hash],
  ['date', Calendar],
  ['string', Type],
])

export interface LabelValueTypeIconProps {
  valueType?: LabelValueType
  /** In pixels. */
  size?: number
  className?: string
}

/** What kind of value a label waits for. */
export function LabelValueTypeIcon({ valueType, size = 11, className }: LabelValueTypeIconProps) {
  const Icon = VALUE_TYPE_ICONS.get(valueType)
  return Icon ? <Icon size={size} className={cn('shrink-0 opacity-45', className)} /> : null
}
