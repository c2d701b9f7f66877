import { splitCommand } from '@lumet/core/command-words'
import { hasRightToLeft } from '@lumet/core/right-to-left'
import { showHidden } from '@lumet/core/show-hidden'
import { CodesInOrder } from '@lumet/ui/lib/CodesInOrder'
import { Fragment } from 'react'

export interface CommandBoxProps {
  children: string
  /** Its words belong together, unlike those of a command. */
  isFile?: boolean
}

/** Shown whole: nobody can agree to what is out of sight. */
export function CommandBox({ children, isFile = false }: CommandBoxProps) {
  const text = showHidden(children)
  return (
    <pre className="mt-2.5 rounded-md bg-foreground/5 px-3 py-2 font-mono text-xs wrap-anywhere whitespace-pre-wrap">
      {isFile || !hasRightToLeft(text) ? <CodesInOrder>{text}</CodesInOrder> : keepWordsInOrder(text)}
    </pre>
  )
}

/** With two Arabic or Hebrew names, "copy A to B" would read as "copy B to A". */
const keepWordsInOrder = (text: string) =>
  splitCommand(text).map((part, i) =>
    i % 2 ? (
      <bdi key={i}>
        <CodesInOrder>{part}</CodesInOrder>
      </bdi>
    ) : (
      <Fragment key={i}>{part}</Fragment>
    ),
  )
