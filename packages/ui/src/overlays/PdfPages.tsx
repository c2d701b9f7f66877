/*
 * Opens PDF bytes with pdfjs-dist and stacks one canvas for each page. PdfPages owns the document:
 * it opens one for each new data and destroys it on cleanup. PdfPage waits until an observer
 * reports its canvas, then gets its page, sizes the canvas and renders into it.
 */
import { errorText } from '@lumet/core/error-text'
import { getDocument, GlobalWorkerOptions, type PDFDocumentProxy } from 'pdfjs-dist'
import workerUrl from 'pdfjs-dist/build/pdf.worker.min.mjs?url'
import { useEffect, useRef, useState } from 'react'
import { PdfData } from './pdf-data'
import { PreviewError } from './PreviewFrame'

// Set on import, since the reader needs the worker's address before an effect first calls
// getDocument.
GlobalWorkerOptions.workerSrc = workerUrl

/** The pages of a PDF below each other, each drawn when it comes near the view. */
export default function PdfPages({ data }: { data: Uint8Array }) {
  const [pdf, setPdf] = useState<PDFDocumentProxy>()
  const [ratio, setRatio] = useState(Math.SQRT2)
  const [error, setError] = useState<string>()

  useEffect(() => {
    // The reader takes the bytes for itself, and this may run twice.
    const task = getDocument({ data: data.slice(), BinaryDataFactory: PdfData })
    const open = async () => {
      const pdf = await task.promise
      const { width, height } = (await pdf.getPage(1)).getViewport({ scale: 1 })
      // Page 1 speaks for all pages until each is drawn: 600 by 800 gives 1.33, and the canvas
      // takes the inverse, 0.75, as its aspect ratio. That gives the canvases a height before
      // their pages are read.
      setRatio(height / width)
      setPdf(pdf)
      setError(undefined)
    }
    open().catch((error: unknown) => {
      // Destroying the task also rejects what is still loading; that is a cleanup and no error to
      // show.
      if (!task.destroyed) setError(errorText(error))
    })
    return () => void task.destroy()
  }, [data])

  if (error) return <PreviewError text={error} />
  return (
    <div className="mx-auto flex w-full max-w-4xl flex-col gap-4 p-4">
      {pdf &&
        Array.from({ length: pdf.numPages }, (_, index) => (
          <PdfPage key={index} pdf={pdf} number={index + 1} ratio={ratio} />
        ))}
    </div>
  )
}

function PdfPage({ pdf, number, ratio }: { pdf: PDFDocumentProxy; number: number; ratio: number }) {
  const canvas = useRef<HTMLCanvasElement>(null)

  useEffect(() => {
    const element = canvas.current
    if (!element) return
    let stop = () => {}
    const draw = async () => {
      const page = await pdf.getPage(number)
      // The bitmap gets as many pixels as the screen has for it: 800 CSS pixels at a device ratio
      // of 2, for a page 600 wide, give a scale of 1600 / 600, about 2.67.
      const scale = (element.clientWidth * devicePixelRatio) / page.getViewport({ scale: 1 }).width
      const viewport = page.getViewport({ scale })
      element.width = viewport.width
      element.height = viewport.height
      // The page's own proportions take the place of those of page 1, or a page of another shape
      // would look stretched.
      element.style.aspectRatio = `${viewport.width} / ${viewport.height}`
      const task = page.render({ canvas: element, viewport })
      stop = () => task.cancel()
      await task.promise
    }
    const observer = new IntersectionObserver(
      ([entry]) => {
        if (!entry?.isIntersecting) return
        // One sighting is enough; without this, scrolling back would draw the page again.
        observer.disconnect()
        draw().catch((error: unknown) => console.debug(`Page ${number} was not drawn:`, error))
      },
      { rootMargin: '100%' },
    )
    observer.observe(element)
    return () => {
      observer.disconnect()
      stop()
    }
  }, [pdf, number])

  return (
    <canvas
      ref={canvas}
      role="img"
      aria-label={String(number)}
      className="w-full rounded-sm bg-white shadow-middle"
      style={{ aspectRatio: 1 / ratio }}
    />
  )
}
