/*
 * Walks the tree of a text that has right-to-left script and sets the codes in its text nodes
 * apart, so that they run from left to right.
 */
import { hasRightToLeft } from '@lumet/core/right-to-left'
import type { Root, RootContent } from 'mdast'
import { splitCodes } from '../lib/split-codes'

/** Codes and phone numbers read as they are, also in Arabic and Hebrew. */
export function remarkCodesInOrder() {
  return (tree: Root, file: unknown) => {
    if (hasRightToLeft(String(file))) isolateCodes(tree)
  }
}

function isolateCodes(parent: { children: RootContent[] }): void {
  parent.children = parent.children.flatMap((node) => {
    if ('children' in node) isolateCodes(node)
    if (node.type !== 'text') return [node]
    // Parts at odd places are taken for the codes.
    return splitCodes(node.value).map((value, i): RootContent => {
      const text = { type: 'text' as const, value }
      // With hName, the emphasis comes out as a bdi element and not as em.
      const data = { hName: 'bdi', hProperties: { dir: 'ltr' } }
      return i % 2 ? { type: 'emphasis', data, children: [text] } : text
    })
  })
}
