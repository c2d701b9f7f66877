import { Button } from '@lumet/ui/controls/Button'
import { Kbd, KbdGroup } from '@lumet/ui/controls/Kbd'
import {
  DropdownMenu,
  DropdownMenuTrigger,
  StyledDropdownMenuContent,
} from '@lumet/ui/controls/StyledDropdown'
import { Archive, CircleDashed } from 'lucide-react'
import type { ReactNode } from 'react'
import { Trans, useTranslation } from 'react-i18next'
import { PanelHeader } from '@/components/ui/PanelHeader'
import { useAppShellContext } from '@/contexts/app-shell-context'
import { isMac } from '@/lib/platform'
import { StatusMenuItems } from './StatusMenuItems'
import { useSessionBatch } from './use-session-batch'

/** Stands in place of a chat while several sessions are selected. */
export function SessionMultiSelectPanel() {
  const { t } = useTranslation()
  const { leadingAction, rightSidebarButton } = useAppShellContext()
  const { count, commonStatusId, setStatus, archive } = useSessionBatch()
  return (
    <>
      <PanelHeader leadingAction={leadingAction} rightSidebarButton={rightSidebarButton} />
      <div className="m-auto flex max-w-md flex-col items-center gap-3 p-6 text-center text-sm text-balance text-muted-foreground">
        <div className="grid size-16 place-items-center rounded-full bg-foreground/5 text-2xl font-semibold text-foreground tabular-nums">
          {count}
        </div>
        <h2 className="text-base font-medium text-foreground">
          {t('multiSelect.selected.session', { count })}
        </h2>
        <p className="leading-6">
          <Trans
            t={t}
            i18nKey="multiSelect.selectionHint"
            components={{
              cmdClick: <KeyWith name={isMac ? '⌘' : 'Ctrl'} />,
              shiftClick: <KeyWith name="⇧" />,
            }}
          />
        </p>
        <p className="leading-6">
          <Trans t={t} i18nKey="multiSelect.clearSelection" components={{ kbd: <Kbd /> }} />
        </p>
        <div className="mt-2 flex flex-wrap justify-center gap-2">
          <DropdownMenu>
            <DropdownMenuTrigger asChild>
              <Button variant="outline" type="button">
                <CircleDashed /> {t('multiSelect.changeStatus')}
              </Button>
            </DropdownMenuTrigger>
            <StyledDropdownMenuContent>
              <StatusMenuItems activeStatusId={commonStatusId} onSelect={setStatus} />
            </StyledDropdownMenuContent>
          </DropdownMenu>
          <Button variant="outline" type="button" onClick={archive}>
            <Archive /> {t('sessionMenu.archive')}
          </Button>
        </div>
      </div>
    </>
  )
}

function KeyWith({ name, children }: { name: string; children?: ReactNode }) {
  return (
    <KbdGroup>
      <Kbd>{name}</Kbd>
      <Kbd>{children}</Kbd>
    </KbdGroup>
  )
}
