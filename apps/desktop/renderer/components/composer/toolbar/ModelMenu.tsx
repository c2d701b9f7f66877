/*
 * Shows the model of the current chat and lets the user pick another one or connect a provider.
 * What is current, and whether its connection can be used, comes from useChatModel; a pick goes
 * out through changeSettings and isn't remembered here, so the button shows what the hook reports.
 * If the connection is unavailable, a notice replaces the list, while the entry for a new provider
 * stays. Once a provider is connected, the app shell is asked to refresh its connections.
 */
import type { LlmModel } from '@lumet/shared/config/config-types'
import { getModelDisplayName } from '@lumet/shared/config/connections/model-registry'
import {
  DropdownMenu,
  DropdownMenuTrigger,
  StyledDropdownMenuContent,
  StyledDropdownMenuItem,
  StyledDropdownMenuSeparator,
} from '@lumet/ui/controls/StyledDropdown'
import { Tooltip, TooltipContent, TooltipTrigger } from '@lumet/ui/controls/Tooltip'
import { Check, ChevronDown, Plus, TriangleAlert } from 'lucide-react'
import { memo, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { ProviderConnectDialog } from '@/components/provider-connect/ProviderConnectDialog'
import { useAppShellContext } from '@/contexts/app-shell-context'
import { useChat } from '@/contexts/chat-context'
import { useChatModel } from '@/hooks/use-chat-model'

/**
 * Takes no props, so memo spares it the redraws of its parent; its own state, contexts and hooks
 * still cause them.
 */
export const ModelMenu = memo(function ModelMenu() {
  const { t } = useTranslation()
  // Held here because the tooltip needs it as well: its content is rendered only while the menu is
  // closed.
  const [isOpen, setOpen] = useState(false)
  // The dialog stands beside the menu's content, not inside it, so it doesn't depend on the menu
  // staying open.
  const [isConnecting, setConnecting] = useState(false)
  const { refreshLlmConnections } = useAppShellContext()
  const { sessionId, changeSettings } = useChat()
  const { connection, isUnavailable, model: currentModel } = useChatModel(sessionId)
  // Without a connection the list is empty, and the separator goes too unless the notice stands
  // above it.
  const models = connection?.models ?? []
  // The connection's own name wins. An id that it doesn't list, such as one the chat still has
  // from before, gets its name from the registry.
  const nameOf = (id: string) => models.find((model) => model.id === id)?.name ?? getModelDisplayName(id)
  // A translated description goes before a literal one. If neither is a string the span stays
  // empty, and empty:hidden removes its line.
  const describe = ({ descriptionKey, description }: LlmModel) => {
    if (typeof descriptionKey === 'string') return t(descriptionKey)
    return typeof description === 'string' ? description : undefined
  }

  // A pick sends the slug of the connection along with the model's id, as the id alone wouldn't
  // say which connection it was picked from.
  return (
    <DropdownMenu open={isOpen} onOpenChange={setOpen}>
      <Tooltip>
        <TooltipTrigger>
          <DropdownMenuTrigger
            type="button"
            className="flex h-7 max-w-44 min-w-12 items-center gap-1 rounded-md px-2 text-sm text-foreground/80 hover:bg-foreground/6"
          >
            {isUnavailable ? (
              <span className="flex min-w-0 items-center gap-1.5 text-destructive-text">
                <TriangleAlert className="size-3.5 shrink-0" />
                <span className="truncate">{t('common.unavailable')}</span>
              </span>
            ) : (
              <>
                <span className="truncate">{currentModel ? nameOf(currentModel) : t('common.model')}</span>
                <ChevronDown className="size-3.5 shrink-0 opacity-60" />
              </>
            )}
          </DropdownMenuTrigger>
        </TooltipTrigger>
        {!isOpen && <TooltipContent side="top">{t('common.model')}</TooltipContent>}
      </Tooltip>
      <StyledDropdownMenuContent
        side="top"
        align="end"
        sideOffset={8}
        minWidth="min-w-[260px]"
        className="max-w-[360px]"
      >
        {isUnavailable && <UnavailableNotice />}
        {!isUnavailable &&
          models.map((model) => (
            <StyledDropdownMenuItem
              key={model.id}
              onSelect={() => changeSettings({ model: model.id, llmConnection: connection?.slug })}
            >
              <span className="min-w-0 flex-1">
                <span className="block truncate">{nameOf(model.id)}</span>
                <span className="block truncate text-xs text-muted-foreground empty:hidden">
                  {describe(model)}
                </span>
              </span>
              {model.id === currentModel && <Check className="size-4! text-foreground!" />}
            </StyledDropdownMenuItem>
          ))}
        {(isUnavailable || models.length > 0) && <StyledDropdownMenuSeparator />}
        <StyledDropdownMenuItem onSelect={() => setConnecting(true)}>
          <Plus />
          {t('providerConnect.title')}
        </StyledDropdownMenuItem>
      </StyledDropdownMenuContent>
      <ProviderConnectDialog
        open={isConnecting}
        onOpenChange={setConnecting}
        onConnected={() => void refreshLlmConnections()}
      />
    </DropdownMenu>
  )
})

function UnavailableNotice() {
  const { t } = useTranslation()
  return (
    <div className="flex max-w-[260px] flex-col items-center gap-1 px-4 py-5 text-center whitespace-normal">
      <TriangleAlert className="mb-1 size-6 text-destructive-text" />
      <span className="font-medium">{t('chat.connectionUnavailable')}</span>
      <span className="text-xs text-muted-foreground">{t('chat.connectionUnavailableDescription')}</span>
    </div>
  )
}
