/*
 * Loads the market into a shared atom and installs skills from it. useSkillMarket is for the view
 * that shows the list: it starts the loading, listens for changes and translates the items.
 * useSkillMarketActions gives the bare actions to whoever needs no list. As the state lies in
 * atoms, components that use either one see the same loading and installing.
 */
import type { SkillMarketplaceItem } from '@lumet/shared/skills/skill-market'
import { useAtomValue, useStore } from 'jotai'
import { useCallback, useEffect } from 'react'
import { useTranslation } from 'react-i18next'
import { toast } from 'sonner'
import { installingMarketplaceSkillIdsAtom, skillMarketAtom } from '@/atoms/skill-market'
import { windowWorkspaceIdAtom } from '@/atoms/window-state'
import { useAppShellContext } from '@/contexts/app-shell-context'
import { inUserLanguage } from './market-texts'
import { skillsPlaceAtom } from '@/navigation/shown-folder'
import { describeReason } from '@/operations/say-why-not'

/** What the market offers, and which of it is installed, as long as this is shown. */
export function useSkillMarket() {
  const { reload, install } = useSkillMarketActions()
  const workspaceId = useAtomValue(windowWorkspaceIdAtom)
  // Loads at the start and again for another workspace; the returned function ends the
  // subscription.
  useEffect(() => {
    void reload()
    return window.desktopApi.onSkillsChanged((id) => {
      if (id === workspaceId) void reload()
    })
  }, [reload, workspaceId])
  // Translated while rendering, so the atom keeps the server's texts and a change of language
  // needs no new request.
  const { items, ...market } = useAtomValue(skillMarketAtom)
  const { t } = useTranslation()
  return {
    ...market,
    items: items.map((item) => inUserLanguage(item, t)),
    installing: useAtomValue(installingMarketplaceSkillIdsAtom),
    install,
  }
}

export function useSkillMarketActions() {
  const { t } = useTranslation()
  const store = useStore()
  const { reloadSkills } = useAppShellContext()

  // Must keep its identity between renders: the effect above depends on it, and a new function
  // each time would load, render and load again without end.
  const reload = useCallback(async () => {
    // Marks the latest load. If A starts and then B, A finds B's symbol in the atom and drops its
    // answer, whichever arrives first.
    const request = Symbol()
    // Keeps the items on show and clears an earlier error by leaving it out.
    store.set(skillMarketAtom, ({ items }) => ({ items, isLoading: true, request }))
    const workspaceId = store.get(windowWorkspaceIdAtom)
    // Stays the result if the request fails; without a workspace the list becomes empty.
    let { items } = store.get(skillMarketAtom)
    let error: string | undefined
    try {
      items = workspaceId
        ? await window.desktopApi.listSkillMarketplace(workspaceId, ...store.get(skillsPlaceAtom))
        : []
    } catch (reason) {
      console.error('[SkillMarketplacePanel] Failed to load skill marketplace:', reason)
      error = t('skillMarketplace.loadFailed')
    }
    if (store.get(skillMarketAtom).request === request) {
      store.set(skillMarketAtom, { items, isLoading: false, error })
    }
  }, [store, t])

  const install = async ({ id, name }: SkillMarketplaceItem) => {
    const workspaceId = store.get(windowWorkspaceIdAtom)
    // A second press during an installation is ignored. The id is stored before the first await,
    // so no press can slip in between.
    if (!workspaceId || store.get(installingMarketplaceSkillIdsAtom).has(id)) return
    // A new Set each time, since Jotai would not notice a change inside the old one.
    store.set(installingMarketplaceSkillIdsAtom, (ids) => new Set([...ids, id]))
    try {
      await window.desktopApi.installSkillFromMarketplace(workspaceId, id, ...store.get(skillsPlaceAtom))
      // The row stays busy until both lists have been asked for again.
      await Promise.all([reloadSkills?.(), reload()])
      toast.success(t('skillMarketplace.installedToast', { name }))
    } catch (reason) {
      console.error('[SkillMarketplacePanel] Failed to install marketplace skill:', reason)
      toast.error(t('skillMarketplace.installFailed', { name }), { description: describeReason(reason) })
      void reload()
    } finally {
      // Takes out only this id, so other installations under way stay marked.
      store.set(installingMarketplaceSkillIdsAtom, (ids) => new Set([...ids].filter((each) => each !== id)))
    }
  }
  return { reload, install }
}
