import { errorText } from '@lumet/core/error-text'
import { IconButton } from '@lumet/ui/controls/IconButton'
import { Check, LoaderCircle, Mic, X } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { toast } from 'sonner'
import { addToDraft, useChat } from '@/contexts/chat-context'
import { dictate, type Dictation } from '@/lib/dictation/dictate'
import { dispatchPageEvent } from '@/lib/page-events'
import { callOverCuts } from '../../../../transport/call-over-cuts'

const STATUS_TEXTS = {
  starting: 'common.loading',
  recording: 'voice.listening',
  finishing: 'voice.writing',
}

/** Writes what one says into the chat's field. */
export function DictationButton({ onDictating }: { onDictating: (isDictating: boolean) => void }) {
  const { t } = useTranslation()
  const { sessionId, isDisabled, draft } = useChat()
  const isOffered = useVoiceEnabled()
  const [state, setState] = useState<'off' | 'starting' | 'recording' | 'finishing'>('off')
  useEffect(() => onDictating(state !== 'off'), [onDictating, state])
  const [interim, setInterim] = useState('')
  const running = useRef<Dictation>(undefined)
  const bar = useRef<HTMLDivElement>(null)
  const chat = useRef({ sessionId, draft, isShown: true })
  useEffect(() => {
    chat.current = { sessionId, draft, isShown: true }
  }, [sessionId, draft])
  // The user goes elsewhere, or has to answer the agent first. What was said is in the field when it is shown again.
  useEffect(
    () => () => {
      chat.current.isShown = false
      running.current?.stop()
    },
    [],
  )

  const start = async (saidBefore?: ArrayBuffer[]) => {
    const url = window.desktopApi.getVoiceStreamUrl()
    if (!url) return void toast.error(t('voice.unavailable'))
    let heard = ''
    const show = (text: string) => setInterim((heard = text))
    const insert = (text: string) => {
      const { sessionId, draft, isShown } = chat.current
      if (!text) return
      if (isShown) dispatchPageEvent('lumet:insert-text', { text, sessionId })
      else addToDraft(draft, text)
    }
    show('')
    setState(saidBefore ? 'finishing' : 'starting')
    // What is said before would be lost.
    const noteSound = () => setState((now) => (now === 'starting' ? 'recording' : now))
    const dictation = (running.current = dictate(url, noteSound, show, saidBefore))
    try {
      insert(await dictation.text)
    } catch (error) {
      // Nobody should have to say it all again.
      insert(heard)
      const isRefused = error instanceof DOMException
      const { sound } = dictation
      toast.error(isRefused ? t('voice.noMicrophone') : t('voice.failed'), {
        description: errorText(error),
        ...(!heard && sound.length > 0 && { duration: Infinity, action: offerRetry(sound) }),
      })
    }
    running.current = undefined
    goOnInText()
    setState('off')
  }
  const offerRetry = (sound: ArrayBuffer[]) => ({
    label: t('common.retry'),
    onClick: (event: { preventDefault: () => void }) => {
      // The notice stays until the dictation that runs now has ended.
      if (running.current) event.preventDefault()
      else void start(sound)
    },
  })
  // The buttons of a dictation go with it, and would leave the focus nowhere.
  const goOnInText = () => {
    const { sessionId } = chat.current
    if (bar.current?.contains(document.activeElement)) dispatchPageEvent('lumet:focus-input', { sessionId })
  }
  const stop = () => {
    goOnInText()
    setState('finishing')
    running.current?.stop()
  }

  if (!isOffered) return null
  if (state === 'off') {
    return (
      <IconButton icon={Mic} label={t('voice.start')} disabled={isDisabled} onClick={() => void start()} />
    )
  }
  return (
    <div
      ref={bar}
      data-dictation
      className="absolute inset-y-0 right-12 left-0 z-10 flex items-center gap-2 rounded-bl-[inherit] bg-(--input) pr-1 pl-4 text-sm"
    >
      {state === 'recording' && (
        <span className="size-2 shrink-0 animate-pulse rounded-full bg-destructive" />
      )}
      {/* The newest words stay in sight. */}
      <div role="status" className="flex min-w-0 flex-1 justify-end overflow-hidden whitespace-nowrap">
        <span className="mr-auto text-foreground/70">{interim || t(STATUS_TEXTS[state])}</span>
      </div>
      <IconButton icon={X} label={t('voice.discard')} onClick={() => running.current?.discard()} />
      {state !== 'finishing' ? (
        <IconButton icon={Check} label={t('voice.stop')} onClick={stop} autoFocus />
      ) : (
        <LoaderCircle className="mx-2 size-4 animate-spin text-foreground/60" />
      )}
    </div>
  )
}

function useVoiceEnabled(): boolean {
  const [isEnabled, setIsEnabled] = useState(false)
  useEffect(() => {
    const api = window.desktopApi
    // An app without a server of its own has none that writes down speech.
    if (api.isServerElsewhere()) return
    callOverCuts(api, () => api.getVoiceEnabled()).then(setIsEnabled, () => {
      // Without an answer there is no dictation either.
    })
  }, [])
  return isEnabled
}
