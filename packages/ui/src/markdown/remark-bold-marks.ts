import type { Root, RootContent } from 'mdast'

const HAN = /\p{Script=Han}/u
const POWER = /^[\w)]\*\*[-+(\w]/
const LOOSE = /^\*\*[\s、，,；;)\]}）”’」》】]|[\s([{（“‘「《【]\*\*$|^\*{4}/

/**
 * Markdown takes stars between a Latin letter or a digit and a sign for no marks, or for those of what stands behind.
 * Chinese has no blanks there: 开启MySQL**“慢查询”**日志，再**重启**. Then the stars are taken in pairs, as written.
 */
export function remarkBoldMarks() {
  return (tree: Root, file: unknown) => setBold(tree, String(file))
}

function setBold(parent: { children: RootContent[] }, source: string): void {
  for (const node of parent.children) {
    // A bare address still has the sentence behind it.
    if ('children' in node && !['strong', 'link'].includes(node.type)) setBold(node, source)
  }
  const isBold = (node: RootContent) => node.type === 'strong' && source.startsWith('**', startOf(node))
  const taken: number[] = []
  const release = (node: RootContent): RootContent[] => {
    if (!('children' in node) || !isBold(node)) return [node]
    taken.push(startOf(node), endOf(node) - 2)
    return node.children.flatMap(release)
  }
  const nodes = parent.children.flatMap(release)
  const left = nodes.flatMap((node) => starsIn(node, source))
  const isNested = parent.children.some(
    (node) => isBold(node) && 'children' in node && node.children.some(isBold),
  )
  if (left.length === 0 && !isNested) return
  const places = [...left, ...taken].sort((a, b) => a - b)
  const pairs = places.flatMap((place, i) => (i % 2 === 0 ? [[place, places[i + 1] ?? -1] as const] : []))
  const arePairs = pairs.every(([start, end]) => end > 0 && !LOOSE.test(source.slice(start, end + 2)))
  const isPower = (place: number) => POWER.test(source.slice(place - 1, place + 3))
  const isChinese = HAN.test(source.slice(Math.max(0, places[0]! - 20), places.at(-1)! + 22))
  if (!arePairs || !isChinese || (!isNested && left.every(isPower))) return
  parent.children = pairs.reduceRight((all, [start, end]) => {
    const [before, rest] = splitAt(all, start)
    const [children, after] = splitAt(rest, end)
    return [...before, { type: 'strong', children } as RootContent, ...after]
  }, nodes)
}

const startOf = (node: RootContent) => node.position?.start.offset ?? -1
const endOf = (node: RootContent) => node.position?.end.offset ?? -1

/** Where they stand in the source. Nothing of a text that was written with escapes. */
function starsIn(node: RootContent, source: string): number[] {
  if (node.type !== 'text' || source.slice(startOf(node), endOf(node)) !== node.value) return []
  return [...node.value.matchAll(/(?<!\*)\*\*(?!\*)/g)].map(({ index }) => startOf(node) + index)
}

/** The nodes before and behind two stars. */
function splitAt(nodes: RootContent[], place: number): [RootContent[], RootContent[]] {
  const i = nodes.findIndex((node) => endOf(node) > place)
  if (i < 0) return [nodes, []]
  const node = nodes[i]!
  if (node.type !== 'text' || startOf(node) > place) return [nodes.slice(0, i), nodes.slice(i)]
  const { start, end } = node.position!
  const cut = place - startOf(node)
  const before = {
    ...node,
    value: node.value.slice(0, cut),
    position: { start, end: { ...end, offset: place } },
  }
  const after = {
    ...node,
    value: node.value.slice(cut + 2),
    position: { start: { ...start, offset: place + 2 }, end },
  }
  const filled = (part: typeof node) => (part.value ? [part] : [])
  return [
    [...nodes.slice(0, i), ...filled(before)],
    [...filled(after), ...nodes.slice(i + 1)],
  ]
}
