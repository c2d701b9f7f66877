/** Older browsers can't speak without showing it. */
type SpeakingDocument = Document & { ariaNotify?: (text: string) => void }

/** Lets those who use a screen reader hear what others see. */
export function speak(text: string): void {
  ;(document as SpeakingDocument).ariaNotify?.(text)
}
