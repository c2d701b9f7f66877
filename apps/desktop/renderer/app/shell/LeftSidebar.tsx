import { cn } from '@lumet/ui/lib/cn'
import type { LucideIcon } from 'lucide-react'
import type { ComponentProps, ReactNode } from 'react'
import { useTranslation } from 'react-i18next'

export interface LinkItem {
  id: string
  title: string
  /** At the right end, a count for instance. */
  label?: ReactNode
  icon: LucideIcon
  /** The active entry is drawn highlighted, by `default`. */
  variant: 'default' | 'ghost'
  onClick: () => void
}

export interface LeftSidebarProps {
  items: LinkItem[]
  /** What the keyboard needs of each entry's button. */
  getItemProps: (id: string) => ComponentProps<'button'>
}

export function LeftSidebar({ items, getItemProps }: LeftSidebarProps) {
  const { t } = useTranslation()
  return (
    <nav aria-label={t('sidebar.mainNavigation')} className="flex flex-col gap-px">
      {items.map(({ id, title, label, icon: Icon, variant, onClick }) => (
        <button
          key={id}
          type="button"
          aria-current={variant === 'default' ? 'page' : undefined}
          className={cn(
            'group flex items-center gap-2.5 rounded-md px-2.5 py-[5px] text-left text-sm transition-colors hover:bg-foreground/5 active:bg-foreground/9',
            variant === 'default' && 'bg-foreground/8 hover:bg-foreground/8',
          )}
          onClick={onClick}
          {...getItemProps(id)}
        >
          <Icon className="size-3.5 shrink-0 text-foreground/60" />
          <span className="min-w-0 flex-1 truncate">{title}</span>
          {label !== undefined && (
            <span className="text-xs text-muted-foreground opacity-0 group-hover:opacity-100">{label}</span>
          )}
        </button>
      ))}
    </nav>
  )
}
