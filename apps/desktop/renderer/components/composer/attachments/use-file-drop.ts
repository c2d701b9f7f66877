import { useRef, useState, type DragEvent } from 'react'

/** Takes files that are dropped on an area. Dragged text is left to the text field. */
export function useFileDrop(onDrop: (files: File[]) => void) {
  const [isDraggingOver, setDraggingOver] = useState(false)
  /** Entering an element inside the area comes before leaving the one around it. */
  const depth = useRef(0)

  const takeFiles = (handle: (event: DragEvent) => void) => (event: DragEvent) => {
    if (!event.dataTransfer.types.includes('Files')) return
    event.preventDefault()
    event.stopPropagation()
    handle(event)
  }
  const setDepth = (number: number) => {
    depth.current = number
    setDraggingOver(number > 0)
  }

  return {
    isDraggingOver,
    handlers: {
      onDragEnter: takeFiles(() => setDepth(depth.current + 1)),
      onDragLeave: takeFiles(() => setDepth(Math.max(0, depth.current - 1))),
      onDragOver: takeFiles(() => {}),
      onDrop: takeFiles((event) => {
        setDepth(0)
        onDrop([...event.dataTransfer.files])
      }),
    },
  }
}
