import { showHidden } from '@lumet/core/show-hidden'

/** Shown whole: nobody can agree to what is out of sight. */
export function CommandBox({ children }: { children: string }) {
  return (
    <pre className="mt-2.5 rounded-md bg-foreground/5 px-3 py-2 font-mono text-xs wrap-anywhere whitespace-pre-wrap">
      {showHidden(children)}
    </pre>
  )
}
