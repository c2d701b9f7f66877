/*
 * Merges the sources of a new session's options into two results: what is sent when the session is
 * made, and what the composer shows. The second adds workspace settings and fixed fallbacks, which
 * stay out of the first. The choices live in this hook's state, while the draft's options come
 * from an atom.
 */
import { resolveEffectiveConnectionSlug } from '@lumet/shared/config/connections/connection-choice'
import { DEFAULT_THINKING_LEVEL } from '@lumet/shared/dadud/thinking-level'
import type { WorkspaceSettings } from '@lumet/shared/protocol/app-requests'
import type { CreateSessionOptions } from '@lumet/shared/protocol/session-requests'
import { useAtomValue } from 'jotai'
import { useEffect, useState } from 'react'
import { newSessionDraftAtom } from '@/atoms/page-cells'
import { useAppShellContext } from '@/contexts/app-shell-context'
import type { SessionFilter } from '@/navigation/navigation-types'
import { resolveDisplayModel } from './display-model'

/**
 * What the new session will be made with. The user's choice comes first, then what the draft was opened with, then
 * what the list is filtered by, then the workspace's defaults. Those are only shown: the server applies them itself.
 */
export function useNewSessionChoices(filter: SessionFilter | undefined) {
  const { llmConnections, workspaceDefaultLlmConnection, globalPermissionMode } = useAppShellContext()
  const { createOptions } = useAtomValue(newSessionDraftAtom)
  const settings = useWorkspaceSettings()
  const [chosen, setChosen] = useState<CreateSessionOptions>({})
  // The later spread wins, key by key. A filter on label "a" gives labels ["a"], which stay unless
  // the draft or the user brings labels too. A key that is present with undefined also overrides.
  const options: CreateSessionOptions = { ...optionsOfFilter(filter), ...createOptions, ...chosen }
  // Both 'user_default' and 'none' are shown as no folder. The workspace's folder steps in only
  // when none is set at all.
  const { llmConnection, workingDirectory: folder } = options
  const slug = resolveEffectiveConnectionSlug(llmConnection, workspaceDefaultLlmConnection, llmConnections)
  return {
    options,
    connectionSlug: slug,
    /** What the composer shows. */
    shown: {
      sessionStatus: 'todo',
      ...options,
      permissionMode: options.permissionMode ?? globalPermissionMode,
      thinkingLevel: options.thinkingLevel ?? settings?.thinkingLevel ?? DEFAULT_THINKING_LEVEL,
      model: resolveDisplayModel(
        options.model,
        llmConnections.find((each) => each.slug === slug),
      ),
      workingDirectory:
        folder === 'user_default' || folder === 'none' ? undefined : (folder ?? settings?.workingDirectory),
      enabledSourceSlugs: options.enabledSourceSlugs ?? settings?.enabledSourceSlugs,
    },
    // Merges into the latest state, so two calls before the next render both count.
    choose: (next: CreateSessionOptions) => setChosen((all) => ({ ...all, ...next })),
  }
}

/**
 * A state filter gives a status, a label filter one label. '__all__' names no single label, so it
 * gives nothing, like the other kinds.
 */
function optionsOfFilter(filter: SessionFilter | undefined): CreateSessionOptions {
  if (filter?.kind === 'state') return { sessionStatus: filter.stateId }
  return filter?.kind === 'label' && filter.labelId !== '__all__' ? { labels: [filter.labelId] } : {}
}

function useWorkspaceSettings(): WorkspaceSettings | null {
  const { activeWorkspaceId } = useAppShellContext()
  const [settings, setSettings] = useState<WorkspaceSettings | null>(null)
  useEffect(() => {
    // Otherwise the former workspace's settings would be shown until the new ones arrive, or for
    // good if the request fails.
    setSettings(null)
    if (!activeWorkspaceId) return
    let isCurrent = true
    window.desktopApi.getWorkspaceSettings(activeWorkspaceId).then(
      (answer) => isCurrent && setSettings(answer),
      (error: unknown) => {
        void window.desktopApi.debugLog('[DraftChatPage] Failed to load workspace settings:', String(error))
      },
    )
    return () => {
      // An answer for a workspace that was left in the meantime must not replace the present one's
      // settings.
      isCurrent = false
    }
  }, [activeWorkspaceId])
  return settings
}
