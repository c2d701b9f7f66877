/*
 * Shows an error that screen readers announce at once; its text can be selected and breaks
 * anywhere, so a long word cannot widen the box.
 */
import { CircleAlert } from 'lucide-react'

export function ErrorBox({ text }: { text: string }) {
  return (
    <div
      role="alert"
      className="flex gap-2 rounded-lg bg-destructive/8 px-3 py-2.5 text-sm text-destructive-text select-text"
    >
      <CircleAlert className="mt-0.5 size-4 shrink-0" />
      <span className="min-w-0 wrap-anywhere">{text}</span>
    </div>
  )
}
