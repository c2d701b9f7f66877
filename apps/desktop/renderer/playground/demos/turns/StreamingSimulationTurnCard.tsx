/*
 * Plays a fixed answer into a turn card as if it were being written. The hook returns the text so
 * far and whether it is done, and that one flag sets the streaming and complete props together, so
 * they can't contradict each other.
 */
import { TurnCard } from '@lumet/ui/chat/TurnCard'
import type { ActivityItem } from '@lumet/ui/chat/turn-types'
import authAnswer from '../texts/auth-answer.txt?raw'
import { useStreamingSimulation, type SimulationSpeed } from './use-streaming-simulation'

interface StreamingSimulationTurnCardProps {
  activities: ActivityItem[]
  intent?: string
  simulationSpeed?: SimulationSpeed
}

/**
 * Trimmed once at load, so the simulation doesn't end on blank characters that change nothing
 * visible.
 */
const ANSWER = authAnswer.trimEnd()

/** An answer as it is written. */
export function StreamingSimulationTurnCard(props: StreamingSimulationTurnCardProps) {
  const { activities, intent, simulationSpeed = 'normal' } = props
  const { streamedText, isComplete } = useStreamingSimulation(ANSWER, simulationSpeed)
  return (
    <TurnCard
      sessionId="playground-session"
      turnId="playground-turn"
      activities={activities}
      intent={intent}
      response={{ text: streamedText, isStreaming: !isComplete }}
      isStreaming={!isComplete}
      isComplete={isComplete}
      onOpenFile={(path) => console.log('[Playground] Open file:', path)}
      onOpenUrl={(url) => console.log('[Playground] Open URL:', url)}
    />
  )
}
