/*
 * Asks for a Telegram bot token, lets the user test it and saves it once the test has succeeded.
 * The text, the last test result and the saving flag live in TokenForm, inside the dialog's
 * content, while the outer component handles opening and closing. Testing and saving go through
 * window.desktopApi with the same trimmed token. A successful save reports to the parent first and
 * then closes the dialog.
 */
import { errorText } from '@lumet/core/error-text'
import { Button } from '@lumet/ui/controls/Button'
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@lumet/ui/controls/Dialog'
import { Spinner } from '@lumet/ui/controls/Spinner'
import { CircleCheck, CircleX } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { toast } from 'sonner'
import { SettingsSecretInput } from '@/components/settings/SettingsInput'

/**
 * The kinds carry different data: a success has the name to show, an error its reason. Idle also
 * stands for a token that has not been tested yet.
 */
type TestResult =
  { kind: 'idle' | 'testing' } | { kind: 'success'; name: string } | { kind: 'error'; reason: string }

export interface TelegramConnectDialogProps {
  open: boolean
  onOpenChange: (isOpen: boolean) => void
  /** Replaces the token of a connected bot. */
  reconfigure?: boolean
  /**
   * Runs after the token has been stored and before the dialog is closed. Cancelling doesn't call
   * it.
   */
  onSaved?: () => void
}

export function TelegramConnectDialog({ open, onOpenChange, ...form }: TelegramConnectDialogProps) {
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent>
        <TokenForm {...form} onClose={() => onOpenChange(false)} />
      </DialogContent>
    </Dialog>
  )
}

/** Starts empty whenever the dialog opens. */
function TokenForm({
  reconfigure = false,
  onSaved,
  onClose,
}: Pick<TelegramConnectDialogProps, 'reconfigure' | 'onSaved'> & { onClose: () => void }) {
  const { t } = useTranslation()
  const [text, setText] = useState('')
  // The result is kept with the token it belongs to, so editing needs no reset. If "A" has passed
  // and the text becomes "AB", the result reads as idle and Save is disabled; back at "A", the
  // success counts again without another request.
  const [tested, setTested] = useState<{ token: string; result: TestResult }>()
  const [isSaving, setSaving] = useState(false)
  // Testing, saving and the comparison below all use this trimmed value. A space pasted along with
  // the token therefore doesn't undo a result, and a text of nothing but spaces disables both
  // buttons.
  const token = text.trim()
  // Of another token, the answer says nothing.
  const result: TestResult = tested?.token === token ? tested.result : { kind: 'idle' }

  const test = async () => {
    // Bound to the token of this call: an answer that arrives after the text was edited is filed
    // under the old token and is not shown for the new one.
    const setResult = (result: TestResult) => setTested({ token, result })
    setResult({ kind: 'testing' })
    try {
      // This can fail in two ways, by an answer without success or by a rejected call. Both become
      // an error result, which ends the testing state and enables the button again.
      const answer = await window.desktopApi.testTelegramToken(token)
      setResult(
        answer.success
          ? { kind: 'success', name: answer.botUsername ?? answer.botName ?? 'bot' }
          : { kind: 'error', reason: answer.error || t('common.error') },
      )
    } catch (error) {
      // With || an empty error text also falls back to the general message, which ?? would let
      // through as a blank.
      setResult({ kind: 'error', reason: errorText(error) || t('common.error') })
    }
  }
  const save = async () => {
    setSaving(true)
    try {
      await window.desktopApi.saveTelegramToken(token)
      toast.success(t('settings.messaging.telegram.saved'))
      onSaved?.()
      onClose()
    } catch (error) {
      toast.error(errorText(error) || t('settings.messaging.telegram.saveFailed'))
      // Reset on failure alone, so the user can try again with the tested token still in place.
      // After a success the form has been told to close and stays locked until it is gone.
      setSaving(false)
    }
  }

  return (
    <>
      <DialogHeader>
        <DialogTitle>
          {t(`settings.messaging.telegram.${reconfigure ? 'reconfigureTitle' : 'connectTitle'}`)}
        </DialogTitle>
        <DialogDescription className="whitespace-pre-line">
          {t('settings.messaging.telegram.instructions')}
        </DialogDescription>
      </DialogHeader>
      <SettingsSecretInput
        value={text}
        onChange={setText}
        placeholder={t('settings.messaging.telegram.tokenPlaceholder')}
        disabled={isSaving}
      />
      <div className="flex min-h-8 items-center gap-3">
        <Button
          variant="outline"
          disabled={!token || isSaving || result.kind === 'testing'}
          onClick={() => void test()}
        >
          {result.kind === 'testing' && <Spinner />}
          {t('settings.messaging.telegram.testConnection')}
        </Button>
        <TestOutcome result={result} />
      </div>
      <DialogFooter>
        <Button variant="secondary" disabled={isSaving} onClick={onClose}>
          {t('common.cancel')}
        </Button>
        <Button disabled={!token || isSaving || result.kind !== 'success'} onClick={() => void save()}>
          {isSaving && <Spinner />}
          {t('settings.messaging.telegram.save')}
        </Button>
      </DialogFooter>
    </>
  )
}

function TestOutcome({ result }: { result: TestResult }) {
  const { t } = useTranslation()
  if (result.kind !== 'success' && result.kind !== 'error') return null
  // TypeScript follows this constant back to the check on result.kind, which is why result.name
  // and result.reason can be read below without a cast.
  const isGood = result.kind === 'success'
  const Icon = isGood ? CircleCheck : CircleX
  return (
    <span role="status" className="flex min-w-0 items-center gap-1.5">
      <Icon
        className={isGood ? 'size-4 shrink-0 text-success-text' : 'size-4 shrink-0 text-destructive-text'}
      />
      <span className="wrap-anywhere">
        {isGood ? t('settings.messaging.telegram.tokenWorks', { username: result.name }) : result.reason}
      </span>
    </span>
  )
}
