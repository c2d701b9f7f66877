/*
 * Turns a flat set of controls into a chat stage with badges and composer. The outer component
 * settles what needs a fresh start: it limits the counts of files and notes, seeds the recent
 * folders and joins these into a key. Zone makes lists from the rest, which ChatStage writes to
 * its atoms, so those controls take effect without a remount. Attachments go another way, as a
 * page event sent after mounting, like files being pasted.
 */
import type { PermissionMode } from '@lumet/shared/dadud/permission-mode'
import { CHAT_LAYOUT } from '@lumet/ui/chat/chat-layout'
import { cn } from '@lumet/ui/lib/cn'
import { useEffect, useMemo } from 'react'
import { InputContainer } from '@/components/chat/input-zone/InputContainer'
import type { StructuredInputState } from '@/components/chat/input-zone/structured-input'
import { ActiveOptionBadges } from '@/components/session-options/ActiveOptionBadges'
import type { FollowUpInputItem } from '@/contexts/chat-context'
import { dispatchPageEvent } from '@/lib/page-events'
import { setRecentWorkingDirs } from '@/lib/composer/working-directory-history'
import { PLAYGROUND_WORKSPACE_ID } from '../../mock-messaging'
import { mockSources } from '../../mock-records'
import { getRecentDirsForScenario, type RecentDirScenario } from '../../recent-folders'
import { SAMPLE_STATUSES } from '../sample-statuses'
import { ATTACHMENT_FILES } from './attachment-files'
import { sampleBackgroundTasks } from './background-tasks'
import { ChatStage, STAGE_SESSION_ID } from './ChatStage'
import { SAMPLE_LABELS } from './sample-labels'
import { REQUESTS, type InputContainerMode } from './sample-requests'

export interface InputContainerPlaygroundProps {
  inputMode: InputContainerMode
  disabled: boolean
  isProcessing: boolean
  compactMode: boolean
  placeholder: string
  currentModel: string
  permissionMode: PermissionMode
  showOptionBadges: boolean
  showTasks: boolean
  showLabels: boolean
  /**
   * Cut to a whole number from one to LABEL_COUNT, so a 9 shows four labels. To see none, the
   * switch above has to be off.
   */
  labelCount: number
  showStatuses: boolean
  showSources: boolean
  sourceCount: number
  showWorkingDirectory: boolean
  workingDirectory: string
  seedRecentDirs: boolean
  recentDirScenario: RecentDirScenario
  showAttachments: boolean
  attachmentCount: number
  showFollowUps: boolean
  followUpCount: number
  /** In place of the mode's own. */
  request?: StructuredInputState
}

/**
 * Without a fourth argument the note doubles as the selected text, as for the last entry below.
 */
const followUp = (
  id: string,
  index: number,
  noteLabel: string,
  selectedText = noteLabel,
): FollowUpInputItem => ({
  id,
  index,
  noteLabel,
  selectedText,
  color: 'info',
})
const FOLLOW_UPS = [
  followUp(
    'annotation-1',
    1,
    'Prevent stale token from discarding draft input.',
    'Include OAuth refresh edge cases',
  ),
  followUp(
    'annotation-2',
    2,
    'Check compact mode and quick mode switching.',
    'Validate animation with permission mode transitions',
  ),
  followUp(
    'annotation-3',
    3,
    'Review spacing and overflow for label/source badge density.',
    'Review label + source badge density on narrow widths',
  ),
  followUp('annotation-4', 4, 'Add chip click affordance for jumping back to annotation'),
]
/**
 * Looked up by label id. A label without an entry here goes into the session by its id alone.
 */
const LABEL_VALUES: Record<string, string> = { priority: '2', 'due-date': '2026-03-15', sprint: 'Q1-S3' }
/** Of those that the composer's labels are taken from. */
const LABEL_COUNT = 4

/** At least one, whatever the field holds. */
const first = <Item,>(items: readonly Item[], count: number) => items.slice(0, Math.max(1, Math.floor(count)))

/** The band below a conversation, with all that can be set for a chat. */
export function InputContainerPlayground(props: InputContainerPlaygroundProps) {
  const { seedRecentDirs, recentDirScenario, inputMode, compactMode } = props
  // The length of the slice limits the count at both ends: with the four notes below, 0 gives 1,
  // 2.7 gives 2 and 9 gives 4. A switch that is off gives 0.
  const files = props.showAttachments ? first(ATTACHMENT_FILES, props.attachmentCount).length : 0
  const notes = props.showFollowUps ? first(FOLLOW_UPS, props.followUpCount).length : 0
  // Folds switch and scenario into one value, so choosing another scenario while seeding is off
  // neither writes folders nor remounts the Zone.
  const folders = seedRecentDirs ? recentDirScenario : 'unseeded'
  // Used for its effect, not its result. It runs while this component renders, ahead of its
  // children; an effect here would come after their first render. Unseeded leaves the stored
  // folders as they are, even those of an earlier scenario.
  useMemo(() => {
    // Before the composer reads them.
    if (folders !== 'unseeded')
      setRecentWorkingDirs(getRecentDirsForScenario(folders), PLAYGROUND_WORKSPACE_ID)
  }, [folders])
  // The key takes the limited counts, so raising the notes from 5 to 6 stays at 4 and keeps what
  // was typed. The same two counts are passed after the spread, to replace the raw ones.
  return (
    <Zone
      key={['input', inputMode, compactMode, files, notes, folders].join(':')}
      {...props}
      attachmentCount={files}
      followUpCount={notes}
    />
  )
}

/** Begins anew, with nothing written, whenever another kind of input is to be seen. */
function Zone(props: InputContainerPlaygroundProps) {
  // The last two counts arrive limited, and as 0 when switched off, so Zone does not look at their
  // switches.
  const { isProcessing, currentModel, labelCount, sourceCount, attachmentCount, followUpCount } = props
  // This list and those below are memoised because ChatStage writes a list again when it is a new
  // array. Otherwise each render would undo changes made in the composer.
  const labels = useMemo(
    () => (props.showLabels ? first(SAMPLE_LABELS.slice(0, LABEL_COUNT), labelCount) : []),
    [props.showLabels, labelCount],
  )
  // Joins id and value: the id `priority` becomes `priority::2`. For a label without a value the
  // filter drops the undefined, so no separator is left at the end.
  const sessionLabels = useMemo(
    () => labels.map(({ id }) => [id, LABEL_VALUES[id]].filter(Boolean).join('::')),
    [labels],
  )
  const sources = useMemo(
    () => (props.showSources ? first(mockSources, sourceCount) : []),
    [props.showSources, sourceCount],
  )
  // Two at most are enabled. With three sources, the third is known to the chat but not switched
  // on.
  const enabledSourceSlugs = useMemo(() => sources.slice(0, 2).map(({ config }) => config.slug), [sources])
  const statuses = useMemo(() => (props.showStatuses ? SAMPLE_STATUSES : []), [props.showStatuses])
  const followUps = useMemo(
    () => ({ items: FOLLOW_UPS.slice(0, followUpCount), show: () => {} }),
    [followUpCount],
  )
  // The number of files is part of Zone's key, so a new count meets a new composer and the files
  // do not pile up on those pasted before.
  useEffect(() => {
    if (attachmentCount === 0) return
    // Once the composer listens.
    const timer = setTimeout(() =>
      dispatchPageEvent('lumet:paste-files', {
        files: ATTACHMENT_FILES.slice(0, attachmentCount),
        sessionId: STAGE_SESSION_ID,
      }),
    )
    // If the Zone goes before the timer fires, nothing is sent. This also keeps StrictMode, which
    // runs effects twice in development, from pasting the files twice.
    return () => clearTimeout(timer)
  }, [attachmentCount])
  // Undefined has two uses here. For the tasks it lets ChatStage fall back to its own constant
  // empty list. For the working directory the field is still present, so the stored folder is
  // overwritten when the switch goes off.
  return (
    <ChatStage
      permissionMode={props.permissionMode}
      tasks={props.showTasks ? sampleBackgroundTasks : undefined}
      labels={labels}
      statuses={statuses}
      sources={sources}
      settings={{
        isProcessing,
        model: currentModel,
        sessionStatus: 'in-progress',
        workingDirectory: props.showWorkingDirectory ? props.workingDirectory : undefined,
        labels: sessionLabels,
        enabledSourceSlugs,
      }}
      followUps={followUps}
      isCompact={props.compactMode}
      isDisabled={props.disabled}
      placeholder={props.placeholder}
    >
      <div className="flex h-full flex-col justify-end">
        <div className={cn('mx-auto w-full px-4 pb-4', CHAT_LAYOUT.maxWidth)}>
          {props.showOptionBadges && <ActiveOptionBadges />}
          <InputContainer
            request={props.request ?? REQUESTS[props.inputMode]}
            onResponse={(response) => console.log('[Playground] Structured response:', response)}
          />
        </div>
      </div>
    </ChatStage>
  )
}
