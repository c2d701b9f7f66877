import { atom } from 'jotai'
import type { AutomationListItem } from '@/lib/automations/automation-item'
import type { TestResult } from '@/lib/automations/execution-entries'

// Of the window's workspace.
export const automationsAtom = atom<AutomationListItem[]>([])
/** Why the list is not up to date. */
export const automationsErrorAtom = atom<string | null>(null)
/** By id: how the last try went. */
export const automationTestsAtom = atom<Record<string, TestResult | undefined>>({})
/** Whose page is open: when none was chosen, it stays though others run and stand first in the list. */
export const openAutomationIdAtom = atom<string>()
/** While there are some, the window asks whether they shall go. */
export const automationsToDeleteAtom = atom<string[]>([])
