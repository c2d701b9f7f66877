/*
 * Shows the option badges between a short made-up conversation and a composer. The tasks are not
 * handed to the badges: they go to ChatStage, which writes them to the store under its session's
 * id. The badges take no props, so what they show depends on standing inside that stage.
 */
import { CHAT_LAYOUT } from '@lumet/ui/chat/chat-layout'
import { UserMessageBubble } from '@lumet/ui/chat/UserMessageBubble'
import { cn } from '@lumet/ui/lib/cn'
import type { BackgroundTask } from '@/atoms/sessions'
import { InputContainer } from '@/components/chat/input-zone/InputContainer'
import { ActiveOptionBadges } from '@/components/session-options/ActiveOptionBadges'
import { mockSources } from '../../mock-records'
import { AssistantMessage } from '../messages/AssistantMessage'
import { sampleBackgroundTasks } from './background-tasks'
import { ChatStage } from './ChatStage'
import { STAGE_SETTINGS } from './PermissionInputToggle'

/** The badges where they stand: between a conversation and its composer. */
export function ActiveTasksBarContext({ tasks = sampleBackgroundTasks }: { tasks?: BackgroundTask[] }) {
  // The conversation may shrink and scrolls by itself, while the band with badges and composer
  // keeps its height. There is no structured request here, and a response would be dropped.
  return (
    <ChatStage
      placeholder="Message Orvan Code..."
      sources={mockSources}
      settings={STAGE_SETTINGS}
      tasks={tasks}
    >
      <div className="mx-auto flex h-full max-w-[960px] flex-col">
        <div className="flex min-h-0 flex-1 flex-col gap-3 overflow-y-auto p-6">
          <UserMessageBubble content="Can you explore the codebase structure and analyze the API endpoints?" />
          <AssistantMessage content="I will explore the codebase and analyze its API endpoints. I start with a background task that searches for route definitions." />
        </div>
        <div className={cn('mx-auto w-full shrink-0 px-4 pb-4', CHAT_LAYOUT.maxWidth)}>
          <ActiveOptionBadges />
          <InputContainer request={undefined} onResponse={() => {}} />
        </div>
      </div>
    </ChatStage>
  )
}
