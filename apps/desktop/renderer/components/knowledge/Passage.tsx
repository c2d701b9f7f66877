/** A piece of a document as it was written. */
export function Passage({ text }: { text: string }) {
  return <p className="mt-1.5 max-h-48 overflow-y-auto wrap-anywhere whitespace-pre-wrap">{text}</p>
}
