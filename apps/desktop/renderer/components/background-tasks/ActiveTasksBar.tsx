/*
 * Draws one menu for each background task of the current chat and carries out what the menus ask
 * for. Showing output fetches the text, puts it in `shown` and thereby opens a terminal overlay;
 * closing the overlay clears `shown` again. Stopping a task sends the request and reports a
 * failure, but doesn't touch the task list. The menu learns from the boolean of `showOutput`
 * whether it may close.
 */
import { useAtomValue } from 'jotai'
import { lazy, Suspense, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { backgroundTasksAtomFamily, type BackgroundTask } from '@/atoms/sessions'
import { useChat } from '@/contexts/chat-context'
import { useTheme } from '@/contexts/theme/theme-context'
import { requireSuccess } from '@/lib/require-success'
import { orSayWhyNot, sayWhyNot } from '@/operations/say-why-not'
import { TaskActionMenu } from './TaskActionMenu'

/**
 * `lazy` wants a module with a default export, so the named one is wrapped. The overlay's code is
 * loaded when an output is first shown.
 */
const TerminalPreviewOverlay = lazy(async () => ({
  default: (await import('@lumet/ui/overlays/TerminalPreviewOverlay')).TerminalPreviewOverlay,
}))

interface TaskOutput {
  command: string
  output: string
  description?: string
}

/** What a chat's agent has left running. A badge goes only when the server says that its work has ended. */
export function ActiveTasksBar() {
  const { t } = useTranslation()
  const { sessionId } = useChat()
  const tasks = useAtomValue(backgroundTasksAtomFamily(sessionId))
  const [shown, setShown] = useState<TaskOutput>()
  const theme = useTheme().isDark ? 'dark' : 'light'

  // Doesn't reject when the fetch fails: the failure is told to the user and becomes `false`,
  // which keeps the menu open for another try.
  async function showOutput({ id, type, intent }: BackgroundTask): Promise<boolean> {
    try {
      // Only null or undefined brings the placeholder text. An empty output is shown as empty.
      const output = (await window.desktopApi.getTaskOutput(id)) ?? t('chat.noOutputYet')
      // Without an intent the heading is made from the type, such as `shell task`.
      setShown({ command: intent ?? `${type} task`, output, description: intent })
      return true
    } catch (error) {
      sayWhyNot(error, 'toast.failedToLoadTaskOutput')
      return false
    }
  }
  // The badge remains after this call until the task leaves the atom.
  const killTask = ({ id }: BackgroundTask) =>
    orSayWhyNot(requireSuccess(window.desktopApi.killShell(sessionId, id)), 'toast.failedToStopTask')

  return (
    <>
      {tasks.map((task) => (
        <TaskActionMenu
          key={task.toolUseId}
          task={task}
          onShowOutput={() => showOutput(task)}
          onKill={() => void killTask(task)}
        />
      ))}
      {shown && (
        <Suspense>
          <TerminalPreviewOverlay
            {...shown}
            isOpen
            onClose={() => setShown(undefined)}
            toolType="bash"
            theme={theme}
          />
        </Suspense>
      )}
    </>
  )
}
