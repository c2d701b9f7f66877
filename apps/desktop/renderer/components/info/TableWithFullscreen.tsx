/*
 * Adds an enlarged view to Info_DataTable. Both tables receive the same data and columns; the flag
 * kept here opens the frame, and the frame's close callback clears it.
 */
import { PreviewFrame } from '@lumet/ui/overlays/PreviewFrame'
import { useState } from 'react'
import { FullscreenButton } from './FullscreenButton'
import { Info_DataTable, type Info_DataTableProps } from './Info_DataTable'

interface TableWithFullscreenProps<T extends object> extends Info_DataTableProps<T> {
  fullscreen?: boolean
  /**
   * Seen in the enlarged view alone, as is the subtitle.
   */
  title: string
  subtitle: string
}

/** The same table twice, each with its own order, search and open rows: in its place, and over the window. */
export function TableWithFullscreen<T extends object>(props: TableWithFullscreenProps<T>) {
  // The height limit is taken out of the shared props so that the enlarged table doesn't inherit
  // it and can use the frame's room.
  const { fullscreen, title, subtitle, maxHeight, ...table } = props
  const [isOpen, setOpen] = useState(false)
  if (!fullscreen) return <Info_DataTable {...table} maxHeight={maxHeight} />
  return (
    <>
      <Info_DataTable
        {...table}
        maxHeight={maxHeight}
        floatingAction={<FullscreenButton onClick={() => setOpen(true)} />}
      />
      <PreviewFrame isOpen={isOpen} onClose={() => setOpen(false)} title={title} subtitle={subtitle}>
        <Info_DataTable {...table} />
      </PreviewFrame>
    </>
  )
}
