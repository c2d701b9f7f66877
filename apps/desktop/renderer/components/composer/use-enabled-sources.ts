import { parseMentions } from '@lumet/shared/mentions/bracket-mentions'
import type { LoadedSource } from '@lumet/shared/sources/source-types'
import { useLayoutEffect, useRef } from 'react'

interface EnabledSources {
  /** Each source that the text mentions becomes one of the session's. */
  enableMentioned(text: string): void
  /** A mention that is taken out of the text takes its source along. */
  disableRemoved(before: string, after: string): void
}

/** Keeps a list of its own, so that changes in a row build on each other before the owner's list arrives. */
export function useEnabledSources(
  sources: LoadedSource[],
  enabledSlugs: string[],
  onChange: ((slugs: string[]) => void) | undefined,
): EnabledSources {
  const enabled = useRef(enabledSlugs)
  const key = enabledSlugs.join()
  useLayoutEffect(() => {
    enabled.current = key ? key.split(',') : []
  }, [key])

  const mentionedIn = (text: string) =>
    text.includes('[source:')
      ? parseMentions(
          text,
          [],
          sources.map((source) => source.config.slug),
        ).sources
      : []
  const change = (slugs: string[]) => {
    enabled.current = slugs
    onChange?.(slugs)
  }

  return {
    enableMentioned(text) {
      const added = mentionedIn(text).filter((slug) => !enabled.current.includes(slug))
      if (onChange && added.length > 0) change([...enabled.current, ...added])
    },
    disableRemoved(before, after) {
      if (!onChange) return
      const left = mentionedIn(after)
      const removed = mentionedIn(before).filter((slug) => !left.includes(slug))
      if (removed.length > 0) change(enabled.current.filter((slug) => !removed.includes(slug)))
    },
  }
}
