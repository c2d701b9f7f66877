import type { ReactNode } from 'react'

/** The frame of what a window shows instead of the app. It can be moved by its top. */
export function FirstScreen({ children }: { children: ReactNode }) {
  return (
    <div className="flex min-h-dvh flex-col bg-background">
      <div className="titlebar-drag-region fixed inset-x-0 top-0 z-titlebar h-12.5" />
      <main className="grid flex-1 place-items-center px-6 py-16">{children}</main>
    </div>
  )
}
