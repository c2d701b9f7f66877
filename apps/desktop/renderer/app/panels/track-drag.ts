/** Follows the pointer over the whole page until it is released. */
export function trackDrag(onMove: (x: number) => void, onEnd?: () => void): void {
  const { style } = document.body
  // Kept so that the end of the drag restores earlier inline values instead of clearing them.
  const [cursor, userSelect] = [style.cursor, style.userSelect]
  style.cursor = 'col-resize'
  style.userSelect = 'none'
  const move = (event: MouseEvent) => onMove(event.clientX)
  const end = () => {
    style.cursor = cursor
    style.userSelect = userSelect
    document.removeEventListener('mousemove', move)
    // The handler removes itself as well, so onEnd runs once for each drag.
    document.removeEventListener('mouseup', end)
    onEnd?.()
  }
  document.addEventListener('mousemove', move)
  document.addEventListener('mouseup', end)
}
