import { useEffect, useState } from 'react'

const TYPING_PAUSE_MS = 300

export interface SlugCheck {
  exists: boolean
  /** Of the folder, among those that the app itself keeps. */
  path: string
}

/** Whether the app keeps a workspace of that name. Nothing until a while after the last change. */
export function useSlugCheck(slug: string, name: string): SlugCheck | undefined {
  const [answer, setAnswer] = useState<SlugCheck & { name: string }>()

  useEffect(() => {
    if (!slug) return
    let isCurrent = true
    const timer = setTimeout(() => {
      window.desktopApi.checkWorkspaceSlug(slug, name).then(
        (check) => isCurrent && setAnswer({ name, ...check }),
        (error: unknown) => console.error('Failed to validate workspace slug:', error),
      )
    }, TYPING_PAUSE_MS)
    return () => {
      isCurrent = false
      clearTimeout(timer)
    }
  }, [slug, name])

  return slug && answer?.name === name ? answer : undefined
}
