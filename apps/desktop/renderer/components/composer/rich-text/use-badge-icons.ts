/*
 * Puts icons on badge elements that already stand in the field. One effect asks the icon cache to
 * load an icon for each listed source and skill; a second one, run after each render, finds the
 * badges of the text again, matches them to the elements by their exact text, and writes the icon
 * into a data attribute and a CSS variable. The cache calls the same drawing again when it has
 * news.
 */
import { isEmoji } from '@lumet/shared/icons/icon-values'
import { extractBadges } from '@lumet/shared/mentions/mention-badges'
import { useAtomValue } from 'jotai'
import { useEffect, useLayoutEffect, type RefObject } from 'react'
import { windowWorkspaceIdAtom } from '@/atoms/window-state'
import { findBadgeIcon, loadEntityIcon, subscribeToEntityIcons } from '@/lib/icons/entity-icon-cache'
import { skillIconRequest, sourceIconRequest } from '@/lib/icons/entity-icons'
import type { KnownNames } from './text-badges'

/** Gives the badges of skills and sources their own icons, as soon as these are there. */
export function useBadgeIcons(
  fieldRef: RefObject<HTMLElement | null>,
  text: string,
  { skills, sources }: KnownNames,
): void {
  const workspaceId = useAtomValue(windowWorkspaceIdAtom)

  useEffect(() => {
    if (!workspaceId) return
    for (const source of sources) void loadEntityIcon(sourceIconRequest(source, workspaceId))
    for (const skill of skills) void loadEntityIcon(skillIconRequest(skill, workspaceId))
  }, [skills, sources, workspaceId])

  // After each drawing: the browser's own editing makes badges, too, when it undoes something.
  useLayoutEffect(() => {
    const draw = () => {
      const nodes = fieldRef.current?.querySelectorAll<HTMLElement>('.mention-badge')
      if (!nodes?.length || !workspaceId) return
      const badges = extractBadges(text, skills, sources, workspaceId, findBadgeIcon)
      // Keyed by the text as typed, so equal mentions share one entry. An element whose text isn't
      // among the badges gets undefined here and loses its icon.
      const icons = new Map(
        badges.map(({ start, end, iconDataUrl }) => [text.slice(start, end), iconDataUrl]),
      )
      nodes.forEach((node) => drawIcon(node, icons.get(node.dataset.text!)))
    }
    draw()
    // Subscribed anew after each render, so that the drawing called later sees the current text,
    // skills and sources.
    return subscribeToEntityIcons(draw)
  })
}

function drawIcon(badge: HTMLElement, icon: string | undefined): void {
  const kind = icon && (isEmoji(icon) ? 'emoji' : 'picture')
  if (!icon || !kind) return void delete badge.dataset.icon
  badge.dataset.icon = kind
  // The quotes and escapes of JSON.stringify keep a quote or a bracket in the address from ending
  // the url() early.
  badge.style.setProperty('--icon', kind === 'emoji' ? `"${icon}"` : `url(${JSON.stringify(icon)})`)
}
