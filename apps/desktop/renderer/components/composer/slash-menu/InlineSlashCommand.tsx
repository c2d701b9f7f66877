import { cn } from '@lumet/ui/lib/cn'
import { Folder, Sparkles, SquareTerminal, type LucideIcon } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { useTranslation } from 'react-i18next'
import { placeInlineMenu } from '../inline-menu-place'
import { findFirstPick, type SlashItem } from './slash-items'
import type { InlineSlashCommandState } from './use-inline-slash-command'

export interface InlineSlashCommandProps {
  menu: InlineSlashCommandState
  onPick: (item: SlashItem) => void
}

export function InlineSlashCommand({ menu, onPick }: InlineSlashCommandProps) {
  // Typing on begins at the first row again.
  return menu.isOpen && <OpenMenu key={menu.filter} menu={menu} onPick={onPick} />
}

function OpenMenu({ menu, onPick }: InlineSlashCommandProps) {
  const { t } = useTranslation()
  const { sections, filter, point, close } = menu
  const items = sections.flatMap((section) => section.items)
  const panelRef = useRef<HTMLDivElement>(null)
  const [selectedId, select] = useState(items[findFirstPick(items, filter)]!.id)
  const selected = Math.max(
    0,
    items.findIndex(({ id }) => id === selectedId),
  )

  useEffect(() => {
    panelRef.current?.querySelector('[aria-selected=true]')?.scrollIntoView({ block: 'nearest' })
  }, [selected])

  useEffect(() => {
    // The focus stays in the text field, which leaves these keys alone.
    const press = (event: KeyboardEvent) => {
      if (event.isComposing) return
      const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
      if (step) select(items[(selected + step + items.length) % items.length]!.id)
      else if (event.key === 'Enter' || event.key === 'Tab') onPick(items[selected]!)
      else return
      event.preventDefault()
    }
    const pressOutside = ({ target }: PointerEvent) => {
      if (!panelRef.current?.contains(target as Node)) close()
    }
    document.addEventListener('keydown', press)
    document.addEventListener('pointerdown', pressOutside)
    return () => {
      document.removeEventListener('keydown', press)
      document.removeEventListener('pointerdown', pressOutside)
    }
  })

  return createPortal(
    <div
      ref={panelRef}
      data-inline-menu
      role="listbox"
      aria-label={t('commands.title')}
      className="fixed z-dropdown max-h-[300px] animate-fade-in overflow-y-auto popover-styled p-1 text-sm"
      style={placeInlineMenu(point)}
      // A click must not take the focus from the text field.
      onMouseDown={(event) => event.preventDefault()}
    >
      {sections.map((section) => (
        <div key={section.id} role="group" aria-label={t(section.labelKey)}>
          <div className="px-2 pt-1.5 pb-1 text-xs text-muted-foreground">{t(section.labelKey)}</div>
          {section.items.map((item) => (
            <Row
              key={item.id}
              item={item}
              isSelected={item === items[selected]}
              onHover={() => select(item.id)}
              onPick={() => onPick(item)}
            />
          ))}
        </div>
      ))}
    </div>,
    document.body,
  )
}

const ICONS: Record<string, LucideIcon> = { orvan: SquareTerminal, 'orvan-skill': Sparkles, folder: Folder }

interface RowProps {
  item: SlashItem
  isSelected: boolean
  onHover: () => void
  onPick: () => void
}

function Row({ item, isSelected, onHover, onPick }: RowProps) {
  const Icon = ICONS[item.type === 'folder' ? 'folder' : item.source]!
  return (
    <div
      role="option"
      aria-selected={isSelected}
      onPointerMove={onHover}
      onClick={onPick}
      className={cn(
        'flex h-8 cursor-default items-center gap-2.5 rounded-md px-2 select-none',
        isSelected && 'bg-foreground/7',
      )}
    >
      <Icon className="size-4 shrink-0 text-muted-foreground" />
      <span className="shrink-0 truncate">{item.label}</span>
      <span
        className={cn(
          'min-w-0 flex-1 truncate text-xs text-muted-foreground',
          item.type === 'command' && 'text-right',
        )}
      >
        {item.description}
      </span>
    </div>
  )
}
