/*
 * Joins a chat, a grid of scenario templates and a database choice for one data source. A template
 * opens a dialog, whose finished prompt is sent like a typed message, but with the diagnostics
 * skill. Until there is a session, the chat runs under a fixed draft id and the grid stays open;
 * afterwards the session's messages are loaded and the grid folds away behind a button. The
 * selected database goes to the session hook, the scenario form and the SQL console alike.
 */
import { Button } from '@lumet/ui/controls/Button'
import { Tooltip, TooltipContent, TooltipTrigger } from '@lumet/ui/controls/Tooltip'
import { CHAT_LAYOUT } from '@lumet/ui/chat/chat-layout'
import { cn } from '@lumet/ui/lib/cn'
import { ChevronDown, ChevronUp, Plus } from 'lucide-react'
import { useAtom } from 'jotai'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { chosenDatabasesAtomFamily } from '@/atoms/data-sources'
import { DBA_DRAFT_ID } from '@/atoms/page-cells'
import { ChatDisplay, type ChatDisplayProps } from '@/components/chat/ChatDisplay'
import { SqlConsole } from '@/components/chat/SqlConsole'
import { hasNoMessages } from '@/components/composer/toolbar/has-no-messages'
import { HeaderMenu } from '@/components/ui/HeaderMenu'
import { PanelHeader } from '@/components/ui/PanelHeader'
import { DatabaseSelect } from '@/components/warehouse/DatabaseSelect'
import { useAppShellContext } from '@/contexts/app-shell-context'
import { useSessionField, useSessionValue } from '@/hooks/use-session-field'
import { useDatabases } from '@/hooks/use-databases'
import { useDataSources } from '@/hooks/use-data-sources'
import { LoadingFailure } from '../chat/ChatNotice'
import { useMessageLoading } from '../chat/use-message-loading'
import { useViewingReport } from '../chat/use-viewing-report'
import { DatabaseChooser } from './DatabaseChooser'
import { ScenarioForm } from './ScenarioForm'
import { ScenarioGrid } from './ScenarioGrid'
import { DIAGNOSTICS_SKILL, type ScenarioTemplate } from './scenarios'
import { useAskedDatabase, useDiagnosisSession } from './use-diagnosis-session'

export interface DiagnosisProps {
  workspaceId: string
  dataSourceId: string
  /** Each new value looks for the databases again. */
  refresh: unknown
}

/** A chat about one data source, with templates for what is asked most. Made anew for another data source. */
export function Diagnosis({ workspaceId, dataSourceId, refresh }: DiagnosisProps) {
  const { t } = useTranslation()
  const { isCompactMode, onInputChange, onAttachmentsChange } = useAppShellContext()
  // Stays undefined while the data sources are not there or none has this id.
  const usual = useDataSources()?.find(({ id }) => id === dataSourceId)?.database
  const asked = useAskedDatabase(workspaceId, dataSourceId)
  const [chosenDatabases, setChosenDatabases] = useAtom(chosenDatabasesAtomFamily('dbaDiagnostics'))
  // The database that was asked for goes before the one chosen earlier for this data source.
  const former = asked ?? chosenDatabases.get(dataSourceId)
  const databases = useDatabases({ id: dataSourceId, database: usual }, refresh, former)
  // The hook's selection changes what is used now, the atom what is found as the former choice
  // later. The Map is copied because jotai tells a change by reference, and the entries of other
  // data sources are kept.
  const selectDatabase = (name: string) => {
    databases.select(name)
    setChosenDatabases((chosen) => new Map(chosen).set(dataSourceId, name))
  }
  // An empty selection is handed on as undefined, so that it doesn't pass for a database name.
  const { sessionId, send, forget } = useDiagnosisSession(
    workspaceId,
    dataSourceId,
    databases.selected || undefined,
  )
  const isSending = useSessionField(DBA_DRAFT_ID, 'isProcessing')
  // Sending counts too: while the session is being made the draft id is still in use, and the chat
  // should take up its full height without waiting for the session's id.
  const isBegun = sessionId !== undefined || isSending
  // Matters only once there is a session, since without one the grid is drawn regardless.
  const [isGridOpen, setIsGridOpen] = useState(false)
  const [opened, setOpened] = useState<ScenarioTemplate>()

  // Dialog and grid close before the prompt is sent, so the chat has the room. What is typed in
  // the composer goes through send directly, without the skill being added here.
  const start = (prompt: string) => {
    setOpened(undefined)
    setIsGridOpen(false)
    send(prompt, undefined, [DIAGNOSTICS_SKILL])
  }
  // Forgetting the session brings the draft id back into use. Its text and attachments are emptied
  // as well, or leftovers would turn up in the new diagnosis.
  const beginAnew = () => {
    forget()
    onInputChange(DBA_DRAFT_ID, '')
    onAttachmentsChange(DBA_DRAFT_ID, [])
  }
  const chat: ChatDisplayProps = {
    sessionId: sessionId ?? DBA_DRAFT_ID,
    sendMessage: send,
    isCompact: isCompactMode,
    emptyStateTitle: null,
    emptyStateLabel: t('chat.emptyTitle'),
    fixedDataSourceId: dataSourceId,
  }
  // Shared by both dialogs. Which of them opens depends on the template: one with fields gets the
  // form, any other the database chooser.
  const dialog = {
    databases: databases.names,
    onStart: start,
    onClose: () => setOpened(undefined),
  }
  const Chevron = isGridOpen ? ChevronUp : ChevronDown
  return (
    <div className="@container/panel flex h-full flex-col">
      <PanelHeader
        title="DBA 诊断"
        titleLang="zh-CN"
        actions={
          <>
            <DatabaseState {...databases} select={selectDatabase} />
            <HeaderMenu route="dbaDiagnostics" />
          </>
        }
      />
      <div className={cn('flex min-h-0 flex-col', isBegun ? 'flex-1' : 'mt-auto')}>
        {sessionId ? <SessionChat {...chat} /> : <ChatDisplay {...chat} />}
      </div>
      <div
        lang="zh-CN"
        className={cn(
          'mx-auto flex w-full flex-col gap-2 px-4 pb-4',
          CHAT_LAYOUT.maxWidth,
          !isBegun && 'mb-auto pb-[12vh]',
        )}
      >
        <div className="flex items-center justify-between text-xs text-muted-foreground">
          {sessionId ? (
            <Button
              variant="ghost"
              size="sm"
              aria-expanded={isGridOpen}
              onClick={() => setIsGridOpen(!isGridOpen)}
            >
              场景模板
              <Chevron />
            </Button>
          ) : (
            '场景模板'
          )}
          {sessionId && (
            <Button variant="ghost" size="sm" onClick={beginAnew}>
              <Plus />
              新诊断
            </Button>
          )}
        </div>
        {(isGridOpen || !sessionId) && <ScenarioGrid onOpen={setOpened} />}
      </div>
      {opened &&
        (opened.fields ? (
          <ScenarioForm template={opened} database={databases.selected} {...dialog} />
        ) : (
          <DatabaseChooser template={opened} {...dialog} />
        ))}
      <SqlConsole sessionId={chat.sessionId} dataSourceId={dataSourceId} database={databases.selected} />
    </div>
  )
}

/**
 * A component of its own because its hooks need a real session: they would otherwise run for the
 * draft id too, as hooks can't be called conditionally.
 */
function SessionChat(props: ChatDisplayProps) {
  const { error, retry } = useMessageLoading(props.sessionId)
  const isEmpty = useSessionValue(props.sessionId, hasNoMessages)
  useViewingReport(props.sessionId)
  // Messages that are already there stay on the screen when a later load fails. The failure takes
  // the chat's place only if there is nothing to show.
  if (error && isEmpty) return <LoadingFailure error={error} retry={retry} />
  return <ChatDisplay {...props} />
}

/**
 * Loading goes before failure, so an earlier error isn't shown during a new try. Failure is
 * compared with undefined, so even an empty text counts as one. With neither, and no names,
 * nothing is drawn.
 */
function DatabaseState({ isLoading, failure, ...databases }: ReturnType<typeof useDatabases>) {
  if (isLoading)
    return (
      <span lang="zh-CN" className="text-xs text-muted-foreground">
        加载数据库...
      </span>
    )
  if (failure !== undefined)
    return (
      <Tooltip>
        <TooltipTrigger>
          <span lang="zh-CN" tabIndex={0} className="text-xs text-destructive-text">
            数据源不可用
          </span>
        </TooltipTrigger>
        <TooltipContent side="bottom">{failure}</TooltipContent>
      </Tooltip>
    )
  return databases.names.length > 0 && <DatabaseSelect {...databases} />
}
