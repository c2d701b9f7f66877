import { Accessibility, defaultPreset, type DragDropManager, type Draggable } from '@dnd-kit/dom'
import { isSortable } from '@dnd-kit/react/sortable'
import { useMemo } from 'react'
import { useTranslation } from 'react-i18next'

/** What an item of a sortable list carries for those who hear where it goes. */
export type MovedItem = { name: string; total: number }

interface Move {
  operation: DragDropManager['dragOperation']
  canceled?: boolean
}

/** The library's own words are English, and call items by their ids. */
export function useSpokenMoves() {
  const { t } = useTranslation()
  return useMemo(() => {
    const say = ({ data }: Draggable, index: number) => {
      const { name, total } = data as MovedItem
      return t('common.movedTo', { name, place: index + 1, total })
    }
    const speaking = Accessibility.configure({
      screenReaderInstructions: { draggable: t('common.moveKeys') },
      announcements: {
        dragstart: ({ operation: { source } }: Move) => isSortable(source) && say(source, source.index),
        // It takes the place of the item that it is over.
        dragover: ({ operation: { source, target } }: Move) =>
          source && isSortable(target) && say(source, target.index),
        dragend: ({ operation: { source }, canceled }: Move) =>
          isSortable(source) && say(source, canceled ? source.initialIndex : source.index),
      },
    })
    return defaultPreset.plugins.map((plugin) => (plugin === Accessibility ? speaking : plugin))
  }, [t])
}
