/*
 * Draws the row of actions below an agent's response: copying, the file changes, a menu with more,
 * and accepting a plan. Each action is offered only if the owner passes its handler, so the props
 * decide what is seen. Compact mode takes away the file changes and the menu, while copying and
 * accepting stay.
 */
import { ChevronDown, FileDiff, GitBranch, ListTree, MoreHorizontal, Text } from 'lucide-react'
import { useRef } from 'react'
import { useTranslation } from 'react-i18next'
import { Button } from '../controls/Button'
import { CopyButton } from '../controls/CopyButton'
import { IconButton } from '../controls/IconButton'
import {
  DropdownMenu,
  DropdownMenuTrigger,
  StyledDropdownMenuContent,
  StyledDropdownMenuItem,
} from '../controls/StyledDropdown'
import { copyShown } from '../tables/copy-with-tables'
import type { ResponseContent } from './turn-types'

export interface ResponseActionsProps {
  response: ResponseContent
  compactMode?: boolean
  /** A plan can only be accepted while nothing was said after it. */
  isLastResponse?: boolean
  /** Accepting its plan lets the agent do everything without asking. */
  freesAgent?: boolean
  onAcceptPlan?: () => void
  /**
   * Offered beside the plain way of accepting: without onAcceptPlan, this one is not shown either.
   */
  onAcceptPlanWithCompact?: () => void
  onBranch?: (messageId: string, options?: { newPanel?: boolean }) => void
  onOpenDetails?: () => void
  onOpenMultiFileDiff?: () => void
  onPopOut?: (text: string) => void
}

export function ResponseActions(props: ResponseActionsProps) {
  const { t } = useTranslation()
  const { response, compactMode, onOpenMultiFileDiff } = props
  // The way from here to the response as it is drawn, which this component does not render itself.
  const footer = useRef<HTMLElement>(null)
  // All three must hold: the response is a plan, it is the last one, and there is a handler. The
  // value may be that handler itself, so it serves only as a condition.
  const canAccept = response.isPlan && props.isLastResponse && props.onAcceptPlan
  // Passed on as a function because the footer does not exist yet during the first render, so the
  // shown text can't be looked up then.
  const copy = () => {
    // Relies on the footer standing in the same article as the response, and takes the first
    // .markdown element in there. If either is not found, sheet is undefined and only the Markdown
    // text is handed over.
    const shown = footer.current?.closest('article')?.querySelector('.markdown')
    // Word processors take what is shown: of Markdown, they would show the signs.
    return { text: response.text, sheet: shown ? copyShown(shown) : undefined }
  }
  return (
    <footer
      ref={footer}
      data-search-exclude="true"
      className="flex items-center gap-0.5 px-2 pb-1.5 select-none"
    >
      <CopyButton text={copy} />
      {onOpenMultiFileDiff && !compactMode && (
        <IconButton
          icon={FileDiff}
          label={t('chat.viewFileChanges')}
          onClick={onOpenMultiFileDiff}
          className="text-muted-foreground hover:text-foreground"
        />
      )}
      {!compactMode && <MoreActions {...props} />}
      {canAccept && <AcceptPlan {...props} />}
    </footer>
  )
}

/**
 * Of the two ways to branch, the first passes no options and leaves the choice of panel to the
 * handler, while the second asks for no new panel.
 */
function MoreActions({ response, onBranch, onOpenDetails, onPopOut }: ResponseActionsProps) {
  const { t } = useTranslation()
  const { messageId } = response
  // A response without an id can't be branched from. Folding that into the handler hides both
  // entries at once, and makes sure that messageId is there wherever branch is called.
  const branch = messageId !== undefined ? onBranch : undefined
  // Otherwise the button would open an empty menu.
  if (!branch && !onOpenDetails && !onPopOut) return null
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <Button
          type="button"
          variant="ghost"
          size="icon-sm"
          aria-label={t('common.more')}
          className="text-muted-foreground hover:text-foreground"
        >
          <MoreHorizontal />
        </Button>
      </DropdownMenuTrigger>
      <StyledDropdownMenuContent align="start">
        {branch && (
          <StyledDropdownMenuItem onSelect={() => branch(messageId!)}>
            <GitBranch />
            {t('chat.branchFromThisMessage')}
          </StyledDropdownMenuItem>
        )}
        {branch && (
          <StyledDropdownMenuItem onSelect={() => branch(messageId!, { newPanel: false })}>
            <GitBranch />
            {t('turnCard.branchHere')}
          </StyledDropdownMenuItem>
        )}
        {onOpenDetails && (
          <StyledDropdownMenuItem onSelect={onOpenDetails}>
            <ListTree />
            {t('chat.viewTurnDetails')}
          </StyledDropdownMenuItem>
        )}
        {onPopOut && (
          <StyledDropdownMenuItem onSelect={() => onPopOut(response.text)}>
            <Text />
            {t('turnCard.viewSource')}
          </StyledDropdownMenuItem>
        )}
      </StyledDropdownMenuContent>
    </DropdownMenu>
  )
}

/**
 * One button, or two joined into one shape when the plan can also be accepted with compacting: the
 * main button then loses its right corners and the arrow its left ones. The hint for freesAgent
 * only informs; it does not change what accepting calls.
 */
function AcceptPlan({ freesAgent, onAcceptPlan, onAcceptPlanWithCompact }: ResponseActionsProps) {
  const { t } = useTranslation()
  return (
    <div className="ml-auto flex items-center gap-px py-1 pr-1">
      {freesAgent && (
        <span className="mr-2 text-right text-xs text-muted-foreground">{t('turnCard.acceptPlanHint')}</span>
      )}
      <Button
        type="button"
        size="sm"
        className={onAcceptPlanWithCompact && 'rounded-r-none'}
        onClick={onAcceptPlan}
      >
        {t('turnCard.acceptPlan')}
      </Button>
      {onAcceptPlanWithCompact && (
        // Accepting leads back to the text field, out of a menu that must not hold the focus.
        <DropdownMenu modal={false}>
          <DropdownMenuTrigger asChild>
            <Button
              type="button"
              size="sm"
              className="rounded-l-none px-1.5"
              aria-label={t('turnCard.morePlanOptions')}
            >
              <ChevronDown />
            </Button>
          </DropdownMenuTrigger>
          <StyledDropdownMenuContent align="end">
            <StyledDropdownMenuItem onSelect={onAcceptPlanWithCompact}>
              {t('turnCard.acceptPlanWithCompact')}
            </StyledDropdownMenuItem>
          </StyledDropdownMenuContent>
        </DropdownMenu>
      )}
    </div>
  )
}
