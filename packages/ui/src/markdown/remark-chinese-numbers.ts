import type { Root, RootContent } from 'mdast'

/** 1、 · 二、 · （3） · (3)复查 · 4） · ⑤ · 第六， */
const NUMBER =
  /^(?:(?:\d{1,2}|[一二三四五六七八九十]{1,3})[、）]|（(?:\d{1,2}|[一二三四五六七八九十]{1,3})）|\(\d{1,2}\) ?(?=\p{Script=Han})|[①-⑳]|第[一二三四五六七八九十]{1,3}[，、：])/u

/** Markdown knows no such numbers: without line breaks, the entries of the list would run on in one line. */
export function remarkChineseNumbers() {
  return (tree: Root) => keepLines(tree)
}

function keepLines(parent: { children: RootContent[] }): void {
  parent.children = parent.children.flatMap((node, i, nodes) => {
    if ('children' in node) keepLines(node)
    if (node.type !== 'text') return [node]
    const [first = '', ...lines] = node.value.split('\n')
    const parts: RootContent[] = [{ ...node, value: first }]
    for (const line of lines) {
      // The number may be set in bold.
      if (NUMBER.test(line || startOf(nodes[i + 1]))) parts.push({ type: 'break' }, { ...node, value: line })
      else (parts.at(-1) as typeof node).value += `\n${line}`
    }
    return parts
  })
}

function startOf(node: RootContent | undefined): string {
  if (node && 'children' in node) return startOf(node.children[0])
  return node?.type === 'text' ? node.value : ''
}
