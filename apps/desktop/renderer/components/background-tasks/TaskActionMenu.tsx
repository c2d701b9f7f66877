/*
 * Draws a running task as a button with its kind, short id and elapsed time, and opens a menu for
 * it. The open state is held here, since viewing output has to keep the menu open while the
 * request is under way. The elapsed time comes from a hook that ticks by itself for shells and
 * passes on the reported number for other tasks. Stopping is offered for shells alone.
 */
import {
  DropdownMenu,
  DropdownMenuTrigger,
  StyledDropdownMenuContent,
  StyledDropdownMenuItem,
  StyledDropdownMenuSeparator,
} from '@lumet/ui/controls/StyledDropdown'
import { Spinner } from '@lumet/ui/controls/Spinner'
import { ArrowUpRight, ChevronDown, Square } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { BackgroundTask } from '@/atoms/sessions'
import { formatElapsed, shortenId } from './task-texts'

export interface TaskActionMenuProps {
  task: BackgroundTask
  /** The menu stays open until this is done, and if it fails. */
  onShowOutput: () => Promise<boolean>
  /**
   * Returns nothing to wait for, so unlike viewing output this item lets the menu close at once.
   */
  onKill: () => void
}

/** One piece of work that runs on, with what can be done about it. */
export function TaskActionMenu({ task, onShowOutput, onKill }: TaskActionMenuProps) {
  const { t } = useTranslation()
  const [isOpen, setIsOpen] = useState(false)
  const seconds = useElapsedSeconds(task)
  return (
    <DropdownMenu open={isOpen} onOpenChange={setIsOpen}>
      <DropdownMenuTrigger
        title={t('chat.clickForTaskActions')}
        className="flex h-[30px] shrink-0 items-center gap-1.5 rounded-lg bg-white px-2.5 text-xs font-medium shadow-minimal dark:bg-white/10"
      >
        <Spinner className="size-3 text-muted-foreground" />
        {t(task.type === 'shell' ? 'chat.taskTypeShell' : 'chat.taskTypeDadud')}
        <span className="font-mono text-muted-foreground">{shortenId(task.id)}</span>
        <span className="text-muted-foreground tabular-nums">{formatElapsed(seconds)}</span>
        <ChevronDown className="size-3 opacity-60" />
      </DropdownMenuTrigger>
      <StyledDropdownMenuContent align="start" sideOffset={4}>
        <StyledDropdownMenuItem
          onSelect={(event) => {
            // Selecting an item closes the menu by default. Preventing that leaves it open until
            // the promise gives `true`; on `false` it stays, with its actions at hand.
            event.preventDefault()
            void onShowOutput().then((isShown) => isShown && setIsOpen(false))
          }}
        >
          <ArrowUpRight />
          {t('chat.viewOutput')}
        </StyledDropdownMenuItem>
        {task.type === 'shell' && (
          <>
            <StyledDropdownMenuSeparator />
            <StyledDropdownMenuItem onSelect={onKill}>
              <Square />
              {t('chat.stopTask')}
            </StyledDropdownMenuItem>
          </>
        )}
      </StyledDropdownMenuContent>
    </DropdownMenu>
  )
}

/**
 * Whole seconds, rounded down: 2500 ms give 2. A start time ahead of this clock gives 0 instead of
 * a negative number.
 */
const secondsSince = (time: number) => Math.max(0, Math.floor((Date.now() - time) / 1000))

/** Agents report how long they have been at work, shells don't. */
function useElapsedSeconds({ type, startTime, elapsedSeconds }: BackgroundTask): number {
  const isShell = type === 'shell'
  // Computed in the initializer so that a shell that has been running for a while shows its true
  // time from the first render, not from the first tick.
  const [seconds, setSeconds] = useState(() => secondsSince(startTime))
  useEffect(() => {
    if (!isShell) return
    // Each tick measures from `startTime` anew instead of adding one, so late or skipped timers
    // don't make the display drift.
    const timer = setInterval(() => setSeconds(secondsSince(startTime)), 1000)
    return () => clearInterval(timer)
  }, [isShell, startTime])
  // For other tasks no timer runs, and the state above is left unused.
  return isShell ? seconds : elapsedSeconds
}
