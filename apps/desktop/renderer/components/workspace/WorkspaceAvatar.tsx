/*
 * A round badge with an image or a letter. It is hidden from screen readers, so the name has to
 * stand beside it as text.
 */
import { cn } from '@lumet/ui/lib/cn'

export interface WorkspaceAvatarProps {
  name: string
  iconUrl?: string
  className?: string
}

/** The workspace's icon, or the first letter of its name. */
export function WorkspaceAvatar({ name, iconUrl, className }: WorkspaceAvatarProps) {
  return (
    <span
      aria-hidden
      className={cn(
        'grid size-4 shrink-0 place-items-center overflow-hidden rounded-full bg-foreground/8 text-2xs font-medium',
        className,
      )}
    >
      {iconUrl ? <img src={iconUrl} alt="" className="size-full object-cover" /> : getWorkspaceInitial(name)}
    </span>
  )
}

function getWorkspaceInitial(name: string): string {
  // Destructuring a string goes by code points, so an emoji at the start stays whole. An empty or
  // blank name yields nothing and becomes 'W'.
  const [first = 'W'] = name.trim()
  return first.toUpperCase()
}
