import { errorText } from '@lumet/core/error-text'
import { useCallback, useEffect, useRef, useState } from 'react'
import { announceSettingsChange, onSettingsChange } from '@/lib/settings-changes'
import { sayWhyNot } from '@/operations/say-why-not'

export interface StoredSettings<Values> {
  /** Nothing until they are read, nor when they cannot be. */
  values?: Values
  /** Why they could not be read. */
  error?: string
  reload: () => void
  /** Shows the value at once and stores it. After a failure it says why and shows what is stored. */
  change: <Key extends keyof Values>(key: Key, value: Values[Key]) => Promise<boolean>
}

/**
 * Settings that are stored one by one. `load` must stay the same function as long as it reads the same. `save` may
 * answer with what is stored by now.
 */
export function useStoredSettings<Values extends object>(
  load: () => Promise<Values>,
  save: <Key extends keyof Values>(key: Key, value: Values[Key]) => Promise<Partial<Values> | void>,
): StoredSettings<Values> {
  const [shown, setShown] = useState<{ values?: Values; error?: string }>({})
  const stored = useRef<Values>(undefined)
  const reads = useRef(0)
  const lastWrites = useRef(new Map<keyof Values, symbol>())
  /** Grows when a change begins, and when it ends. */
  const changes = useRef(0)

  const reload = useCallback(() => {
    const read = ++reads.current
    setShown({})
    load().then(
      (values) => {
        if (read !== reads.current) return
        stored.current = values
        setShown({ values })
      },
      (error: unknown) => read === reads.current && setShown({ error: errorText(error) }),
    )
  }, [load])
  const dropReads = useCallback(() => void reads.current++, [])
  useEffect(() => {
    reload()
    return dropReads
  }, [reload, dropReads])

  // Another page may show the same settings, in this window or another.
  useEffect(
    () =>
      onSettingsChange('page', () => {
        const [read, known] = [reads.current, changes.current]
        load().then(
          (values) => {
            if (read !== reads.current || known !== changes.current) return
            stored.current = values
            setShown({ values })
          },
          () => {},
        )
      }),
    [load],
  )

  const change: StoredSettings<Values>['change'] = async (key, value) => {
    const read = reads.current
    const write = Symbol()
    lastWrites.current.set(key, write)
    changes.current++
    const show = (value: Values[typeof key]) =>
      setShown(({ values }) => (values ? { values: { ...values, [key]: value } } : {}))
    show(value)
    let isSaved = true
    try {
      const answer = await save(key, value)
      if (read === reads.current) stored.current = { ...(stored.current as Values), [key]: value, ...answer }
    } catch (error) {
      isSaved = false
      sayWhyNot(error, 'toast.settingNotSaved')
    }
    const isLast = read === reads.current && lastWrites.current.get(key) === write
    if (isLast && stored.current) show(stored.current[key])
    changes.current++
    if (isSaved) announceSettingsChange('page')
    return isSaved
  }

  return { ...shown, reload, change }
}
