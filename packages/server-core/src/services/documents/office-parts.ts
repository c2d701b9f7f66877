/*
 * Looks up the parts of an unzipped Office file by name, parses them as XML, and turns
 * relationship files into part names for the next lookup.
 */
import { posix } from 'node:path'
import { DOMParser, type Document } from '@xmldom/xmldom'
import { strFromU8 } from 'fflate'
import { elementsOf } from './drawn-text'

export type OfficeParts = Record<string, Uint8Array>

/** Reads the parts of an Office file, and which others each of them is related to. */
export function followParts(parts: OfficeParts) {
  const load = (name: string): Document | undefined => {
    const part = parts[name]
    return part && new DOMParser().parseFromString(strFromU8(part), 'text/xml')
  }
  // A target is resolved from the folder of its part: `../charts/chart1.xml` in `ppt/slides` gives
  // `ppt/charts/chart1.xml`. One with a leading slash starts at the root.
  const relations = (name: string): { id: string; type: string; target: string }[] => {
    const { dir, base } = posix.parse(name)
    return elementsOf(load(`${dir}/_rels/${base}.rels`), 'Relationship').map((relation) => ({
      id: relation.getAttribute('Id') ?? '',
      type: relation.getAttribute('Type') ?? '',
      target: posix.resolve('/', dir, relation.getAttribute('Target') ?? '').slice(1),
    }))
  }
  return { load, relations }
}
