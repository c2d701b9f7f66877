import type { AvailableSlashCommand } from '@lumet/shared/dadud/backend-events'
import type {
  AvailableCommandsOptions,
  AvailableCommandsResult,
} from '@lumet/shared/protocol/session-commands'
import { useState } from 'react'
import { rendererLog } from '@/lib/renderer-log'

export interface EngineCommands {
  commands: AvailableSlashCommand[]
  skills: string[]
}

const NONE: EngineCommands = { commands: [], skills: [] }

/** By session, connection and folder, for as long as the page lives: asking may start an engine. */
const requests = new Map<string, Promise<EngineCommands>>()

/**
 * What the engine offers after a slash: as the owner was told, else as the engine answers when it is first asked for.
 */
export function useEngineCommands(
  known: EngineCommands,
  sessionId: string | undefined,
  options: AvailableCommandsOptions,
): EngineCommands & { request: () => void } {
  const [found, setFound] = useState(NONE)
  const isKnown = known.commands.length > 0 || known.skills.length > 0

  const request = () => {
    if (isKnown || !sessionId || !window.desktopApi?.sessionCommand) return
    const key = [sessionId, options.llmConnection, options.workingDirectory].join(':')
    const answer = requests.get(key) ?? requestCommands(sessionId, options)
    requests.set(key, answer)
    void answer.then(setFound)
  }
  return { ...(isKnown ? known : found), request }
}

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
