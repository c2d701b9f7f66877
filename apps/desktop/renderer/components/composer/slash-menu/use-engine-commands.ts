/*
 * Supplies the commands and skills for a chat's "/" menu. What is already known wins; otherwise
 * the caller's request asks the engine over the desktop bridge and the answer lands in state.
 * Answers are kept as promises in a map shared by all users of the hook, so the same place is
 * asked once unless the asking fails.
 */
import type { AvailableSlashCommand } from '@lumet/shared/dadud/backend-events'
import type {
  AvailableCommandsOptions,
  AvailableCommandsResult,
} from '@lumet/shared/protocol/session-commands'
import { useStore } from 'jotai'
import { useState } from 'react'
import { sessionAtomFamily } from '@/atoms/sessions'
import { windowServerUrlAtom } from '@/atoms/window-state'
import { useChat } from '@/contexts/chat-context'
import { useChatModel } from '@/hooks/use-chat-model'
import { useSessionOptionsFor } from '@/hooks/use-session-options'
import { rendererLog } from '@/lib/logging/renderer-log'
import { useKnownCommands } from './use-known-commands'

export interface EngineCommands {
  commands: AvailableSlashCommand[]
  skills: string[]
}

/**
 * Compared by identity: this very object means that asking failed. A successful answer with empty
 * lists is another object, and so stays in the map.
 */
const NONE: EngineCommands = { commands: [], skills: [] }

/** By server, session, workspace, connection and folder, for as long as the page lives: asking may start an engine. */
const requests = new Map<string, Promise<EngineCommands>>()

/** What the engine offers after a slash: as it has said before, else as it answers when it is first asked for. */
export function useEngineCommands(): EngineCommands & { request: () => void } {
  const { sessionId } = useChat()
  const known = useKnownCommands()
  const [found, setFound] = useState(NONE)
  // Commands alone decide this. Known skills without commands don't keep the engine from being
  // asked.
  const isKnown = known.commands.length > 0
  const store = useStore()
  const { model } = useChatModel(sessionId)
  const { permissionMode, thinkingLevel } = useSessionOptionsFor(sessionId)

  const request = () => {
    const session = store.get(sessionAtomFamily(sessionId))
    if (isKnown || !session) return
    const { workspaceId, workingDirectory, llmConnection, enabledSourceSlugs } = session
    const server = store.get(windowServerUrlAtom)
    // Model, permission mode, thinking level and enabled sources are sent along but aren't part of
    // the key: a change of these alone gets the earlier answer.
    const key = [server, sessionId, workspaceId, llmConnection, workingDirectory].join(':')
    const place = { workspaceId, workingDirectory, llmConnection, enabledSourceSlugs }
    const answer =
      requests.get(key) ?? requestCommands(sessionId, { ...place, model, permissionMode, thinkingLevel })
    // Stored before it settles, so that keys typed while the engine is still answering join the
    // same request.
    requests.set(key, answer)
    void answer.then((found) => {
      // The engine may only have been starting: the next key asks again.
      if (found === NONE) requests.delete(key)
      setFound(found)
    })
  }
  // Known skills go before found ones even when the commands come from the answer.
  return {
    ...(isKnown ? known : { ...found, skills: known.skills.length > 0 ? known.skills : found.skills }),
    request,
  }
}

/**
 * A thrown error and an answer without success both end as NONE, so the caller needs no error
 * handling of its own and can tell from the value that it may retry.
 */
async function requestCommands(
  sessionId: string,
  options: AvailableCommandsOptions,
): Promise<EngineCommands> {
  try {
    const result = await window.desktopApi.sessionCommand<AvailableCommandsResult>(sessionId, {
      type: 'refreshAvailableCommands',
      ...options,
    })
    const { success, availableCommands = [], availableSkills = [], error } = result
    rendererLog.debug('[orvan] Slash commands:', {
      sessionId,
      success,
      count: availableCommands.length,
      error,
    })
    return success ? { commands: availableCommands, skills: availableSkills } : NONE
  } catch (error) {
    rendererLog.warn('[orvan] Failed to refresh slash commands:', String(error))
    return NONE
  }
}
