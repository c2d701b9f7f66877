import { useSetAtom } from 'jotai'
import { createElement, useState } from 'react'
import { toast } from 'sonner'
import { kbReloadTickAtom } from '@/atoms/knowledge-base'
import { kb } from '@/lib/warehouse/kb-tools'

/** Changes knowledge bases, one change at a time. */
export function useKbChange() {
  const setReloadTick = useSetAtom(kbReloadTickAtom)
  const [isBusy, setIsBusy] = useState(false)

  /** Tells the user how it went. Gives the tool's answer, or nothing if it failed. */
  const change = async <T extends object>(
    tool: string,
    args: Record<string, unknown>,
    describe: (data: T) => string,
  ): Promise<T | undefined> => {
    setIsBusy(true)
    const answer = await kb<T>(tool, args)
    setIsBusy(false)
    if (answer.error !== undefined) {
      toast.error(answer.error)
      return undefined
    }
    toast.success(createElement('span', { lang: 'zh-CN' }, describe(answer.data)))
    setReloadTick((tick) => tick + 1)
    return answer.data
  }
  return { isBusy, change }
}

export type KbChanges = ReturnType<typeof useKbChange>
