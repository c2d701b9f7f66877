import type { SkillMarketplaceItem } from '@lumet/shared/skills/skill-market'
import { useAtom, useAtomValue, useStore } from 'jotai'
import { useCallback, useEffect, useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { toast } from 'sonner'
import { installingSkillsAtom } from '@/atoms/skill-market'
import { windowWorkspaceIdAtom } from '@/atoms/window-state'
import { useAppShellContext } from '@/contexts/app-shell-context'
import { focusedSessionIdAtom } from '@/navigation/panel-stack'
import { shownFolderAtom } from '@/navigation/shown-folder'

/** What the market offers, which of it is installed, and what installs the rest. */
export function useSkillMarket() {
  const { t } = useTranslation()
  const store = useStore()
  const workspaceId = useAtomValue(windowWorkspaceIdAtom)
  const { reloadSkills } = useAppShellContext()
  const [installing, setInstalling] = useAtom(installingSkillsAtom)
  const [items, setItems] = useState<SkillMarketplaceItem[]>([])
  const [isLoading, setLoading] = useState(true)
  const [error, setError] = useState<string>()
  const lastRequest = useRef(0)

  const getPlace = useCallback(
    () => [store.get(shownFolderAtom), store.get(focusedSessionIdAtom) ?? undefined] as const,
    [store],
  )
  const reload = useCallback(async () => {
    const request = ++lastRequest.current
    setLoading(true)
    setError(undefined)
    try {
      const loaded = workspaceId
        ? await window.desktopApi.listSkillMarketplace(workspaceId, ...getPlace())
        : []
      if (request === lastRequest.current) setItems(loaded)
    } catch (reason) {
      console.error('[SkillMarketplacePanel] Failed to load skill marketplace:', reason)
      if (request === lastRequest.current) setError(t('skillMarketplace.loadFailed'))
    }
    if (request === lastRequest.current) setLoading(false)
  }, [workspaceId, getPlace, t])

  useEffect(() => {
    void reload()
    return window.desktopApi.onSkillsChanged((id) => {
      if (id === workspaceId) void reload()
    })
  }, [reload, workspaceId])

  const install = async ({ id, name }: SkillMarketplaceItem) => {
    if (!workspaceId || store.get(installingSkillsAtom).has(id)) return
    setInstalling((ids) => new Set([...ids, id]))
    try {
      await window.desktopApi.installSkillFromMarketplace(workspaceId, id, ...getPlace())
      setItems((known) => known.map((item) => (item.id === id ? { ...item, installed: true } : item)))
      toast.success(t('skillMarketplace.installedToast', { name }))
      await Promise.all([reloadSkills?.(), reload()])
    } catch (reason) {
      console.error('[SkillMarketplacePanel] Failed to install marketplace skill:', reason)
      toast.error(t('skillMarketplace.installFailed', { name }))
    } finally {
      setInstalling((ids) => new Set([...ids].filter((each) => each !== id)))
    }
  }
  return { items, isLoading, error, reload, install, installing }
}
