/*
 * Shows a source's icon without a frame and, if asked, a dot for its connection in the lower right
 * corner. The icon is requested for the source in the window's workspace; until there is one, a
 * drawing chosen by the source's type takes its place.
 */
import type { LoadedSource } from '@lumet/shared/sources/source-types'
import { useAtomValue } from 'jotai'
import { Globe, HardDrive, Mail, Plug } from 'lucide-react'
import type { ComponentType } from 'react'
import { windowWorkspaceIdAtom } from '@/atoms/window-state'
import { useEntityIcon } from '@/hooks/use-entity-icon'
import { sourceIconRequest } from '@/lib/icons/entity-icons'
import { deriveConnectionStatus } from '@/lib/source-connection'
import { EntityIcon, type EntityIconProps } from './EntityIcon'
import { McpIcon } from './line-icons'
import { SourceStatusIndicator } from './SourceStatusIndicator'

/** By the source's type, which outside files may hold any text for. */
const SOURCE_FALLBACKS = new Map<string, ComponentType<{ className?: string }>>([
  ['mcp', McpIcon],
  ['api', Globe],
  ['gmail', Mail],
  ['local', HardDrive],
])

/**
 * A type that is not in the map gets the plug, so an unknown one still draws something.
 */
const getSourceFallbackIcon = (type: string) => SOURCE_FALLBACKS.get(type) ?? Plug

/**
 * The dot grows more slowly than the icon: an sm icon has an xs dot, an xl icon an md one. A new
 * icon size needs an entry here too.
 */
const STATUS_SIZES = { xs: 'xs', sm: 'xs', md: 'sm', lg: 'sm', xl: 'md' } as const

export interface SourceAvatarProps extends Pick<EntityIconProps, 'size' | 'fluid' | 'className'> {
  source: LoadedSource
  /** Adds a dot that says whether the source is connected. */
  showStatus?: boolean
}

/**
 * The size is taken out of the rest because the dot needs it as well, even when the icon is fluid.
 */
export function SourceAvatar({ source, showStatus, size = 'md', ...look }: SourceAvatarProps) {
  const { config } = source
  const workspaceId = useAtomValue(windowWorkspaceIdAtom) ?? ''
  const icon = useEntityIcon(sourceIconRequest(source, workspaceId))
  const avatar = (
    <EntityIcon
      chromeless
      icon={icon}
      fallbackIcon={getSourceFallbackIcon(config.type)}
      alt={config.name}
      size={size}
      {...look}
    />
  )
  // Without the dot there is no wrapper, so the icon itself is the element that the parent lays
  // out.
  if (!showStatus) return avatar
  return (
    <span className="relative inline-flex shrink-0">
      {avatar}
      <SourceStatusIndicator
        status={deriveConnectionStatus(source)}
        errorMessage={config.connectionError}
        size={STATUS_SIZES[size]}
        className="absolute -right-0.5 -bottom-0.5"
      />
    </span>
  )
}
