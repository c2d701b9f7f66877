import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { toast } from 'sonner'

/** Sends one answer. Another can only be given when that one did not get through. */
export function useAnswer<Response>(onResponse: (response: Response) => unknown) {
  const { t } = useTranslation()
  const [isSending, setIsSending] = useState(false)
  const answer = async (response: Response) => {
    setIsSending(true)
    try {
      await onResponse(response)
    } catch {
      setIsSending(false)
      toast.error(t('permission.notSent'))
    }
  }
  return { isSending, answer }
}
