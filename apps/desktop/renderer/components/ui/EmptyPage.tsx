import type { ReactNode } from 'react'

/** Fills a page on which nothing is chosen yet: a faint icon, and what to do. */
export function EmptyPage({ icon, children }: { icon?: ReactNode; children: ReactNode }) {
  return (
    <div className="grid flex-1 content-center justify-items-center gap-3 px-6 pb-16 text-center text-sm text-balance text-muted-foreground [&>svg]:size-10 [&>svg]:opacity-20">
      {icon}
      {children}
    </div>
  )
}
