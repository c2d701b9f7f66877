/*
 * Shows the permission mode of the current chat as a small button that opens a drawer with one row
 * for each mode. The mode comes from the session's options and its look from
 * PERMISSION_MODE_LOOKS; a tap hands the new mode to changeSettings, and the button changes once
 * the options do. Nothing here keeps a copy of the chosen mode.
 */
import { PERMISSION_MODE_ORDER } from '@lumet/shared/dadud/permission-mode'
import { Drawer, DrawerContent, DrawerHeader, DrawerTitle, DrawerTrigger } from '@lumet/ui/controls/Drawer'
import { Spinner } from '@lumet/ui/controls/Spinner'
import { cn } from '@lumet/ui/lib/cn'
import { nameWith } from '@lumet/ui/lib/name-with'
import { useAtomValue } from 'jotai'
import { Check } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { unansweredModeAtom } from '@/atoms/window-state'
import { useChat } from '@/contexts/chat-context'
import { useSessionOptionsFor } from '@/hooks/use-session-options'
import { PERMISSION_MODE_LOOKS } from './permission-mode-looks'

/** The choice of `PermissionModeDropdown` for narrow windows: a short name, and rows that a thumb can't miss. */
export function CompactPermissionModeSelector() {
  const { t } = useTranslation()
  const { sessionId, changeSettings } = useChat()
  const { permissionMode } = useSessionOptionsFor(sessionId)
  // While the atom holds a value, a spinner takes the place of the icon; the name beside it still
  // comes from the session's options.
  const isUnanswered = useAtomValue(unansweredModeAtom) !== undefined
  // Held here and not left to the drawer, because a tap on a row must close it too.
  const [isOpen, setOpen] = useState(false)
  // A mode without an entry in the table would break the render, here and in the rows below.
  const { icon: Icon, nameKey, shortNameKey, text, background } = PERMISSION_MODE_LOOKS[permissionMode]
  // The button shows just the short name, so its aria-label gives assistive technology the title
  // with the full name.
  return (
    <Drawer open={isOpen} onOpenChange={setOpen}>
      <DrawerTrigger
        type="button"
        aria-label={nameWith(t('mode.title'), t(nameKey))}
        className={cn(
          'flex h-7 shrink-0 items-center gap-1.5 rounded-md px-2 text-xs font-medium',
          text,
          background,
        )}
      >
        {isUnanswered ? <Spinner className="size-3.5" /> : <Icon className="size-3.5 shrink-0" />}
        {t(shortNameKey)}
      </DrawerTrigger>
      <DrawerContent aria-describedby={undefined}>
        <DrawerHeader>
          <DrawerTitle>{t('mode.title')}</DrawerTitle>
        </DrawerHeader>
        <div className="p-1.5">
          {PERMISSION_MODE_ORDER.map((mode) => {
            const look = PERMISSION_MODE_LOOKS[mode]
            return (
              <button
                key={mode}
                type="button"
                aria-pressed={mode === permissionMode}
                onClick={() => {
                  // The drawer closes at once, without waiting for an answer. A tap on the mode
                  // that is already set takes the same path.
                  changeSettings({ permissionMode: mode })
                  setOpen(false)
                }}
                className="flex w-full items-center gap-3 rounded-lg px-3 py-2.5 text-left hover:bg-foreground/5 aria-pressed:bg-foreground/5"
              >
                <look.icon className={cn('size-5 shrink-0', look.text)} />
                <span className="min-w-0 flex-1">
                  <span className="block font-medium">{t(look.nameKey)}</span>
                  <span className="block text-xs text-muted-foreground">{t(look.descriptionKey)}</span>
                </span>
                {mode === permissionMode && <Check className="size-4 shrink-0" />}
              </button>
            )
          })}
          <p className="px-3 py-2 text-xs text-muted-foreground">
            {t('settings.orvan.general.toolApprovalModeDesc')}
          </p>
        </div>
      </DrawerContent>
    </Drawer>
  )
}
