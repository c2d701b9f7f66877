import { Fragment } from 'react'
import { splitCodes } from './split-codes'

/** A plain text in which codes and phone numbers read as they are, also in Arabic and Hebrew. */
export function CodesInOrder({ children }: { children: string }) {
  return splitCodes(children).map((part, i) =>
    i % 2 ? (
      <bdi key={i} dir="ltr">
        {part}
      </bdi>
    ) : (
      <Fragment key={i}>{part}</Fragment>
    ),
  )
}
