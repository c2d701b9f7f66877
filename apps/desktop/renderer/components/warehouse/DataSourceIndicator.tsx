/*
 * Shows which data source a chat asks, as a small labelled button that opens a menu of the others,
 * or as plain text where the source is fixed. The list of records and the chat's own choice come
 * from separate hooks and may arrive at different times, so the name passes through a loading
 * state. Choosing an entry goes through the session's hook, and nothing is stored here.
 */
import {
  DropdownMenu,
  DropdownMenuTrigger,
  StyledDropdownMenuContent,
  StyledDropdownMenuItem,
} from '@lumet/ui/controls/StyledDropdown'
import { wholeCharacters } from '@lumet/core/cut-text'
import { cn } from '@lumet/ui/lib/cn'
import type { TavrelDataSourceRecord } from '@lumet/shared/warehouse/data-source-types'
import { useAtomValue } from 'jotai'
import { Database } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { windowWorkspaceIdAtom } from '@/atoms/window-state'
import { useChat } from '@/contexts/chat-context'
import { useDataSources } from '@/hooks/use-data-sources'
import { useSessionField } from '@/hooks/use-session-field'
import { clearName } from '@lumet/shared/warehouse/short-place'
import { useAddDataSource } from './use-add-data-source'
import { useSessionDataSource } from './use-session-data-source'

/**
 * Shared by the menu's trigger and the button that adds a first source, so the two look alike in
 * the composer.
 */
const LOOK =
  'flex h-7 shrink-0 items-center gap-1.5 rounded-md px-2 text-xs text-muted-foreground transition-colors @max-xl:gap-1 @max-xl:px-1 hover:bg-foreground/6 hover:text-foreground data-[state=open]:bg-foreground/8'

const PART = 'overflow-hidden text-ellipsis'

/**
 * In a narrow panel, too: chats side by side may ask two databases that look alike. Where there is no room for a name, its
 * end stays: that is where warehouse-production and warehouse-test differ.
 */
function DataSourceName({ name }: { name: string }) {
  // The cut is asked for 8 places before the end: 'warehouse-production' has 20, so at 12, ahead
  // of 'oduction'. A name of up to 8 gives 0 and lies wholly in the second part. The first part
  // shrinks and gets the ellipsis, while the second keeps its width. Screen readers get the name
  // in one piece from the hidden span.
  const end = wholeCharacters(name, Math.max(0, name.length - 8))
  return (
    <>
      <Database className="size-3.5 shrink-0" />
      <span className="sr-only">{name}</span>
      <span
        aria-hidden
        dir="auto"
        className="flex max-w-[120px] whitespace-pre @max-xl:max-w-[88px] @max-sm:hidden"
      >
        <span className={PART}>{name.slice(0, end)}</span>
        <span className={cn('max-w-full shrink-0', PART)}>{name.slice(end)}</span>
      </span>
    </>
  )
}

/** A distant server takes a moment to say which one it is. */
function useName(records: TavrelDataSourceRecord[] | undefined, id: string | undefined, isAwaited: boolean) {
  const { t } = useTranslation()
  const record = records?.find((each) => each.id === id)
  // The list can't be undefined here, since the record was found in it.
  if (record) return clearName(record, records!)
  // 'Not connected' is said only once the list is there and no answer is awaited; before that, a
  // missing record proves nothing.
  return t(!records || isAwaited ? 'common.loading' : 'dataSources.notConnected')
}

/**
 * Split from the indicator so that its hooks run only with a workspace at hand and no fixed
 * source.
 */
function SessionDataSource({ workspaceId, sessionId }: { workspaceId: string; sessionId: string }) {
  const { t } = useTranslation()
  const records = useDataSources()
  const { effectiveId, isAwaited, usual, choose } = useSessionDataSource(workspaceId, sessionId)
  const sourceName = useName(records, effectiveId, isAwaited)
  // Needed to tell whether the session's database is worth naming. If the source 'prod' uses
  // 'sales' and the session 'audit', the name is 'prod / audit'; if they agree or one is unknown,
  // it is just 'prod'.
  const usualDatabase = records?.find(({ id }) => id === effectiveId)?.database
  const database = useSessionField(sessionId, 'database')
  // A diagnosis may have chosen another one than the data source has for everybody.
  const name =
    database && usualDatabase && database !== usualDatabase ? `${sourceName} / ${database}` : sourceName
  // Called ahead of the early return below, as hooks must run in the same order on each render.
  const add = useAddDataSource()
  // True only for a loaded, empty list. While it is still loading, the length is undefined and the
  // menu is drawn, without entries.
  if (records?.length === 0) {
    return (
      <button type="button" title={t('dataSources.add')} onClick={add} className={LOOK}>
        <DataSourceName name={t('dataSources.notConnected')} />
      </button>
    )
  }
  // The dot appears when the session's hook reports a `usual` source, and its title names that
  // one. It is hidden from screen readers.
  return (
    <DropdownMenu>
      <DropdownMenuTrigger title={name} className={LOOK}>
        <DataSourceName name={name} />
        {usual && (
          <span
            aria-hidden
            title={t('dataSources.differsFromDefault', { name: clearName(usual, records ?? []) })}
            className="text-warning-text"
          >
            ●
          </span>
        )}
      </DropdownMenuTrigger>
      <StyledDropdownMenuContent align="start">
        {records?.map((record) => (
          <StyledDropdownMenuItem key={record.id} onClick={() => void choose(record.id)}>
            {clearName(record, records)}
            {record.id === effectiveId && <span className="ml-auto pl-4">✓</span>}
          </StyledDropdownMenuItem>
        ))}
      </StyledDropdownMenuContent>
    </DropdownMenu>
  )
}

/**
 * The id is known from the start, so nothing is awaited: if the loaded list lacks it, the name
 * reads 'not connected' at once.
 */
function FixedDataSource({ id }: { id: string }) {
  const name = useName(useDataSources(), id, false)
  return (
    <span className="flex h-7 shrink-0 items-center gap-1.5 px-2 text-xs text-muted-foreground">
      <DataSourceName name={name} />
    </span>
  )
}

/** Shows the data source of a chat in its composer, and lets the user choose another one, unless it is fixed. */
export function DataSourceIndicator() {
  const { sessionId, fixedDataSourceId } = useChat()
  const workspaceId = useAtomValue(windowWorkspaceIdAtom)
  // Without a workspace there is nothing to look the session's source up in, so even a fixed
  // source isn't shown.
  if (!workspaceId) return null
  if (fixedDataSourceId) return <FixedDataSource id={fixedDataSourceId} />
  return <SessionDataSource workspaceId={workspaceId} sessionId={sessionId} />
}
