import { Circle, CircleCheck, CircleDot } from 'lucide-react'
import { memo } from 'react'
import { cn } from '../lib/cn'
import type { TodoItem } from './turn-types'

const ICONS = { pending: Circle, in_progress: CircleDot, completed: CircleCheck }

export const TodoList = memo(function TodoList({ todos }: { todos: TodoItem[] }) {
  return (
    <ul className="py-1">
      {todos.map(({ content, status, activeForm }, i) => {
        // A status without an entry gets the empty circle, as a pending one does; drawing an
        // undefined component would throw.
        const Icon = ICONS[status] ?? Circle
        const isActive = status === 'in_progress'
        // The active item reads `activeForm`. The `||` there, unlike `??`, lets an empty string
        // fall back to `content` too.
        return (
          <li key={i} className="flex gap-2 px-2 py-1 text-sm text-muted-foreground">
            <Icon
              className={cn(
                'mt-[3px] size-3.5 shrink-0',
                isActive && 'text-accent-text',
                status === 'completed' && 'text-success-text',
              )}
            />
            <span
              className={cn(
                '[unicode-bidi:plaintext]',
                isActive && 'text-foreground',
                status === 'completed' && 'line-through opacity-70',
              )}
            >
              {isActive ? activeForm || content : content}
            </span>
          </li>
        )
      })}
    </ul>
  )
})
