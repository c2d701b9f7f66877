/*
 * Reads a source's guide.md and splits it into the sections the app knows, with the whole text
 * kept as raw.
 */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { debug } from '@lumet/core/scoped-logger'
import { readRegularFileSync } from '../utils/regular-files'
import { getSourcePath } from './source-paths'
import type { SourceGuide } from './source-types'

/**
 * A section ends before the next level-two heading, known or not. The m flag lets $ match at each
 * line end, so the lookahead is needed to pin it to the end of the text.
 */
const SECTION = /^## (Scope|Guidelines|Context|API Notes|Cache)\n([\s\S]*?)(?=^## |$(?![\s\S]))/gim

export function parseGuideMarkdown(text: string): SourceGuide {
  const guide: SourceGuide = { raw: text }
  for (const [, heading = '', content = ''] of text.matchAll(SECTION)) {
    const body = content.trim()
    switch (heading.toLowerCase()) {
      case 'scope':
        guide.scope = body
        break
      case 'guidelines':
        guide.guidelines = body
        break
      case 'context':
        guide.context = body
        break
      case 'api notes':
        guide.apiNotes = body
        break
      case 'cache':
        guide.cache = parseCache(body)
    }
  }
  return guide
}

/**
 * Undefined both without a json fence and for broken JSON.
 */
function parseCache(section: string): unknown {
  const json = /^```json\n([\s\S]*?)^```$/m.exec(section)?.[1]
  try {
    return json === undefined ? undefined : JSON.parse(json)
  } catch {
    return undefined
  }
}

export function loadSourceGuide(workspaceRoot: string, slug: string): SourceGuide | null {
  // getSourcePath throws for an invalid slug, so it belongs inside the try.
  try {
    const path = join(getSourcePath(workspaceRoot, slug), 'guide.md')
    return existsSync(path) ? parseGuideMarkdown(readRegularFileSync(path).toString()) : null
  } catch (error) {
    debug(`[loadSourceGuide] Cannot read the guide of ${slug}:`, error)
    return null
  }
}
