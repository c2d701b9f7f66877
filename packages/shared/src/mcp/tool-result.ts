/*
 * Turns the content blocks of an MCP result into one text and a list of pictures. Texts pass as
 * they are, while binary data is written to a file by saveFile and replaced by a note with its
 * path; what only the structured record tells comes last. Saving and showing are decided apart, so
 * one picture can be both a file and an image for the model.
 */
import type { ContentBlock, ImageContent } from '@modelcontextprotocol/sdk/types.js'
import { detectExtensionFromMagic, getMimeExtension } from '../tool-results/binary-content'
import { fileTimestamp, sanitizeFilename, saveBinaryResponse } from '../tool-results/result-files'
import { IMAGE_LIMITS } from '../utils/image-limits'
import type { McpToolResult } from './mcp-requests'
import { tellStructuredContent } from './structured-content'

/** What the agent reads of a tool's result, with the pictures that it can look at. Files go to the session's folder. */
export function readToolResult(
  result: McpToolResult,
  toolName: string,
  sessionPath: string,
): { text: string; images: ImageContent[] } {
  const blocks = result.content ?? []
  const pieces = [
    ...blocks.map((block) => describeBlock(block, toolName, sessionPath)),
    tellStructuredContent(blocks, result.structuredContent),
  ]
  const text = pieces.filter((piece) => piece !== undefined).join('\n')
  // Where the joined text is empty, as with an empty content list, the agent gets the raw result
  // as JSON instead.
  return { text: text || JSON.stringify(result), images: blocks.filter(isShowable) }
}

function isShowable(block: ContentBlock): block is ImageContent {
  // The length is that of the base64 text, four characters for three bytes. A picture above the
  // limit is still saved and named in the text.
  return block.type === 'image' && block.data.length <= IMAGE_LIMITS.MAX_SIZE
}

function describeBlock(block: ContentBlock, toolName: string, sessionPath: string): string | undefined {
  switch (block.type) {
    case 'text':
      return block.text
    case 'image':
    case 'audio':
      return saveFile(block.type, block.data, block.mimeType, toolName, sessionPath)
    case 'resource':
      return 'text' in block.resource
        ? block.resource.text
        : saveFile('file', block.resource.blob, block.resource.mimeType, toolName, sessionPath)
    case 'resource_link':
      return `[${block.title ?? block.name}](${block.uri}) ${block.description ?? ''}`.trim()
    default:
      return undefined
  }
}

function saveFile(
  kind: string,
  data: string,
  mimeType: string | undefined,
  toolName: string,
  sessionPath: string,
): string | undefined {
  // Without data there is no file; the undefined is filtered out by the caller and leaves no blank
  // line.
  if (!data) return undefined
  const bytes = Buffer.from(data, 'base64')
  // What the bytes themselves show goes before the type that the server declares.
  const extension = detectExtensionFromMagic(bytes) || getMimeExtension(mimeType) || '.bin'
  const name = `${sanitizeFilename(toolName)}_${fileTimestamp('second')}${extension}`
  const saved = saveBinaryResponse(sessionPath, name, bytes, mimeType ?? null)
  if (saved.type === 'file_download_error') return undefined
  return `[${kind[0]!.toUpperCase()}${kind.slice(1)} saved: ${saved.path} (${saved.sizeHuman})]`
}
