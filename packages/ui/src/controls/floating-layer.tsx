import { createContext, use, type CSSProperties, type ReactNode } from 'react'

type HostLayer = 'dropdown' | 'modal' | 'overlay' | 'fullscreen' | 'floating-menu' | 'island' | 'splash'
type FloatingKind = 'tooltip' | 'modal' | 'dropdown'

const HostContext = createContext<HostLayer | null>(null)

/** Tells tooltips, menus and dialogs opened from its children which layer they must stand above. */
export function FloatingLayer({ above, children }: { above: HostLayer; children: ReactNode }) {
  return <HostContext value={above}>{children}</HostContext>
}

/** The same for a popover, which itself stands above whatever layer it was opened from. */
export function PopoverLayer({ children }: { children: ReactNode }) {
  return <HostContext value={use(HostContext) ?? 'dropdown'}>{children}</HostContext>
}

export function useLayerStyle(kind: FloatingKind): CSSProperties | undefined {
  const host = use(HostContext)
  return host ? { zIndex: `max(var(--z-${kind}), var(--z-${host}) + 10)` } : undefined
}
