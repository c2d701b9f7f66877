/*
 * Reads the list of instances into shared atoms and tells the caller how the reading stands.
 * `load` gives each attempt a number and `read` asks for the key and the list together; when
 * attempts overlap, only the latest may store its outcome, so a slow early answer can't replace a
 * newer one. The list and the time of its reading are in atoms, while the error, the loading state
 * and `hasKey` belong to each use of the hook.
 */
import { errorText } from '@lumet/core/error-text'
import { useAtom, useAtomValue, useSetAtom } from 'jotai'
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { dataSourceRefreshAtom } from '@/atoms/data-sources'
import {
  cloudInstancesAtom,
  cloudInstancesLoadedAtom,
  selectedMonitoringInstanceAtom,
  type CloudInstance,
} from '@/atoms/monitoring'
import { isOld, useRenewOld } from '@/hooks/use-renew-old'
import { callCloudTool } from '@/lib/warehouse/cloud-tools'

/** The databases that tell about themselves, and the warehouses that the stored access key can see. */
export function useCloudInstances() {
  const [instances, setInstances] = useAtom(cloudInstancesAtom)
  const changes = useAtomValue(dataSourceRefreshAtom)
  const [loaded, setLoaded] = useAtom(cloudInstancesLoadedAtom)
  const setSelected = useSetAtom(selectedMonitoringInstanceAtom)
  /** Undefined until somebody has looked. */
  const [hasKey, setHasKey] = useState<boolean>()
  const [error, setError] = useState<string>()
  const [isLoading, setIsLoading] = useState(false)
  const latest = useRef(0)

  const read = async (isLatest: () => boolean) => {
    const [key, answer] = await Promise.all([
      window.desktopApi.getCloudCredentials(),
      callCloudTool<{ Items?: CloudInstance[] }>('list_instances', {}, 'Failed to parse instance list'),
    ])
    if (!isLatest()) return
    // Comes before the error is thrown, so that the caller learns about the key even when the list
    // fails.
    setHasKey(Boolean(key?.accessKeyId))
    if (answer.error !== undefined) throw new Error(answer.error || 'Failed to list instances')
    if (!answer.data) return
    const listed = Array.isArray(answer.data.Items) ? answer.data.Items : []
    setInstances(listed)
    // Notes which change of the data sources the list followed and when it was read; `begin`
    // compares both.
    setLoaded({ after: changes, at: Date.now() })
    // Its state may have changed since it was selected.
    setSelected(
      (selected) =>
        selected && (listed.find(({ DBInstanceId }) => DBInstanceId === selected.DBInstanceId) ?? selected),
    )
  }
  const load = async () => {
    const number = ++latest.current
    const isLatest = () => number === latest.current
    setIsLoading(true)
    setError(undefined)
    try {
      await read(isLatest)
    } catch (failure) {
      if (isLatest()) setError(errorText(failure))
    } finally {
      // An older attempt must not end the loading state of a newer one.
      if (isLatest()) setIsLoading(false)
    }
  }
  const reload = () => {
    // `isLoaded` is false from here until an answer arrives, though the former list stays in its
    // atom.
    setLoaded(undefined)
    void load()
  }

  // As an effect event it sees the current `loaded` without depending on it, so a stored reading
  // doesn't start the effect again.
  const begin = useEffectEvent(() => {
    if (loaded?.after !== changes || isOld(loaded.at)) void load()
  })
  useEffect(() => begin(), [changes])
  useRenewOld(loaded?.at, reload)
  return { instances, hasKey, error, isLoading, isLoaded: loaded !== undefined, reload }
}
