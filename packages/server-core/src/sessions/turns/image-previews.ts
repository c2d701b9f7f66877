/**
 * Finds, lists and strips fenced `image-preview` blocks; a fence that is never closed counts as
 * present, yet is neither listed nor stripped.
 */
const IMAGE_PREVIEW_BLOCK = /```image-preview[\s\S]*?```/g

export function hasImagePreview(content: string): boolean {
  return content.includes('```image-preview')
}

export function extractImagePreviews(content: string): string[] {
  return content.match(IMAGE_PREVIEW_BLOCK) ?? []
}

export function removeImagePreviews(content: string): string {
  return content.replace(IMAGE_PREVIEW_BLOCK, '')
}
