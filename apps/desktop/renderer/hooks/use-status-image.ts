/*
 * Finds the picture for a status and keeps it in a map outside React, keyed by the status record.
 * The first component that needs one starts the load, and others with the same record wait for
 * that same promise. As the map is no React state, each component redraws itself once the image is
 * there. A new record for a status begins with an empty slot and so loads afresh.
 */
import { isEmoji, isIconUrl } from '@lumet/shared/icons/icon-values'
import { getDefaultIconSvg } from '@lumet/shared/statuses/default-status-icons'
import type { StatusConfig } from '@lumet/shared/statuses/status-types'
import { useEffect, useState } from 'react'
import { hasOneColor, svgToImageUrl } from '@/lib/icons/svg-images'

export interface StatusImage {
  url: string
  /** Takes the colour of the text around it. */
  isColorable: boolean
}

interface Loading {
  image?: StatusImage
  done: Promise<void>
}

/** Statuses come as new records whenever they or their images have changed. */
const loaded = new WeakMap<StatusConfig, Loading>()

/** The image that somebody gave to a status; nothing for those that the app draws itself. */
export function useStatusImage(status: StatusConfig, workspaceId: string | null): StatusImage | undefined {
  const [, redraw] = useState(0)
  const loading = loaded.get(status)
  useEffect(() => {
    if (loaded.get(status)?.image || !workspaceId || isDrawnAsText(status)) return
    let isShown = true
    // A load that found nothing, or failed, stays in the map too, so the same record is not read
    // again.
    const first = loaded.get(status) ?? startLoading(status, workspaceId)
    void first.done.then(() => isShown && first.image && redraw((count) => count + 1))
    return () => {
      isShown = false
    }
  }, [status, workspaceId])
  return loading?.image
}

const isDrawnAsText = ({ icon }: StatusConfig) => !!icon && isEmoji(icon)

function startLoading(status: StatusConfig, workspaceId: string): Loading {
  const loading: Loading = { done: Promise.resolve() }
  // Entered before the reading begins, so that the next component finds it and does not start its
  // own.
  loaded.set(status, loading)
  loading.done = findImage(status, workspaceId).then(
    (image) => void (loading.image = image),
    (error: unknown) => console.error(`Failed to load the icon of the status ${status.id}:`, error),
  )
  return loading
}

async function findImage(
  { id, icon = '' }: StatusConfig,
  workspaceId: string,
): Promise<StatusImage | undefined> {
  if (isIconUrl(icon)) return { url: icon, isColorable: false }
  const isFile = /^[^/\\]+\.(svg|png|jpe?g|webp)$/i.test(icon.trim())
  const names = isFile
    ? [icon.trim()]
    : icon
      ? []
      : ['svg', 'png', 'jpg', 'jpeg'].map((type) => `${id}.${type}`)
  for (const name of names) {
    const content = await window.desktopApi.readWorkspaceImage(workspaceId, `statuses/icons/${name}`)
    // The first file with content decides. One that equals the default drawing counts as no image,
    // since the app draws that itself.
    if (content) return content === getDefaultIconSvg(id) ? undefined : toImage(content)
  }
  return undefined
}

/** Drawings come as their text. */
function toImage(content: string): StatusImage {
  if (content.startsWith('data:')) return { url: content, isColorable: false }
  return { url: svgToImageUrl(content), isColorable: hasOneColor(content) }
}
