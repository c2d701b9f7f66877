/*
 * Draws the two kinds of row in the planner's list: section headings with a menu, and tasks with
 * their state, title and due text. Neither keeps state of its own. A click on a task goes up
 * through onSelect, and the owner sends isSelected back down; the heading's menu entries only call
 * log and leave the plan unchanged.
 */
import { IconButton } from '@lumet/ui/controls/IconButton'
import {
  DropdownMenu,
  DropdownMenuTrigger,
  StyledDropdownMenuContent,
  StyledDropdownMenuItem,
} from '@lumet/ui/controls/StyledDropdown'
import { cn } from '@lumet/ui/lib/cn'
import { Ellipsis } from 'lucide-react'
import { log } from '../../mock-log'
import type { PlannerHeading, PlannerTask } from './plan-types'
import './planner.css'
import { TASK_STATES } from './task-states'

export function HeadingRow({ heading: { title } }: { heading: PlannerHeading }) {
  // The min-w-0 lets the title shrink below the width of its text; otherwise a long one would push
  // the menu out instead of being cut.
  return (
    <div className="flex items-center border-b px-3 pt-4 pb-1 text-sm font-semibold">
      <span className="min-w-0 flex-1 truncate">{title}</span>
      <span data-no-dnd="true">
        <DropdownMenu modal={false}>
          <DropdownMenuTrigger asChild>
            <IconButton icon={Ellipsis} label={`Open ${title} menu`} />
          </DropdownMenuTrigger>
          <StyledDropdownMenuContent align="end">
            {['Rename section', 'Add task below', 'Delete section'].map((name) => (
              <StyledDropdownMenuItem key={name} onSelect={() => log(name, title)}>
                {name}
              </StyledDropdownMenuItem>
            ))}
          </StyledDropdownMenuContent>
        </DropdownMenu>
      </span>
    </div>
  )
}

interface TaskRowProps {
  task: PlannerTask
  isSelected: boolean
  isDragging: boolean
  onSelect: () => void
}

export function TaskRow({ task, isSelected, isDragging, onSelect }: TaskRowProps) {
  // Each state needs an entry in TASK_STATES, or this line throws. Only done strikes the title
  // through, cancelled doesn't.
  const { icon: Icon, tone } = TASK_STATES[task.state]
  // React writes data-dragging as true or false, so the attribute is there in both cases and a
  // style has to match its value.
  return (
    <div
      data-dragging={isDragging}
      onClick={onSelect}
      className={cn(
        'planner-sortable-item flex items-center gap-2 rounded-md bg-background px-3 py-2 text-sm',
        isSelected && 'planner-sortable-item--selected',
      )}
    >
      <Icon className={cn('size-4 shrink-0', tone)} />
      <span
        className={cn(
          'min-w-0 flex-1 truncate',
          task.state === 'done' && 'text-muted-foreground line-through',
        )}
      >
        {task.title}
      </span>
      <span className="text-xs text-muted-foreground">{task.due}</span>
    </div>
  )
}
