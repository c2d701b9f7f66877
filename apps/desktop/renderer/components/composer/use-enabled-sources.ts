import { parseMentions } from '@lumet/shared/mentions/bracket-mentions'
import { useAtomValue } from 'jotai'
import { useLayoutEffect, useRef } from 'react'
import { sourcesAtom } from '@/atoms/page-cells'
import { useChat } from '@/contexts/chat-context'
import { useSessionField } from '@/hooks/use-session-field'

interface EnabledSources {
  /** Each source that the text mentions becomes one of the session's. */
  enableMentioned(text: string): void
  /** A mention that is taken out of the text takes its source along. */
  disableRemoved(before: string, after: string): void
}

/** Keeps a list of its own, so that changes in a row build on each other before the session has them. */
export function useEnabledSources(): EnabledSources {
  const { sessionId, changeSettings } = useChat()
  const sources = useAtomValue(sourcesAtom)
  const enabledSlugs = useSessionField(sessionId, 'enabledSourceSlugs')
  const enabled = useRef<string[]>([])
  const key = enabledSlugs?.join()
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
    changeSettings({ enabledSourceSlugs: slugs })
  }

  return {
    enableMentioned(text) {
      const added = mentionedIn(text).filter((slug) => !enabled.current.includes(slug))
      if (added.length > 0) change([...enabled.current, ...added])
    },
    disableRemoved(before, after) {
      const left = mentionedIn(after)
      const removed = mentionedIn(before).filter((slug) => !left.includes(slug))
      if (removed.length > 0) change(enabled.current.filter((slug) => !removed.includes(slug)))
    },
  }
}
