/**
 * Holds the limits for images and judges an image by its byte count and, where known, its width
 * and height. The checks go from fatal to harmless: too many bytes, too long an edge, then an edge
 * that is merely longer than useful. Nothing is resized here; the caller gets a proposal.
 */
const MEBIBYTE = 1024 * 1024

/** What the agent takes, and how images are made to fit. */
export const IMAGE_LIMITS = {
  MAX_SIZE: 5 * MEBIBYTE,
  /** Base64 makes four characters of three bytes. */
  MAX_RAW_SIZE: Math.floor((5 * MEBIBYTE * 3) / 4),
  MAX_DIMENSION: 8000,
  OPTIMAL_EDGE: 1568,
  JPEG_QUALITY_HIGH: 90,
  JPEG_QUALITY_FALLBACK: 75,
}

/**
 * `errorCode` and `error` come only with `valid: false`. An image with `needsResize` is still
 * valid, and carries `warning` and `suggestedSize` too.
 */
export interface ImageCheck {
  valid: boolean
  errorCode?: 'size_exceeded' | 'dimension_exceeded'
  error?: string
  needsResize?: true
  warning?: string
  suggestedSize?: { width: number; height: number }
}

export function validateImageForDadud(size: number, width?: number, height?: number): ImageCheck {
  // Exactly 5,242,880 bytes still pass. `MAX_RAW_SIZE` plays no part here.
  if (size > IMAGE_LIMITS.MAX_SIZE) {
    const megabytes = (size / MEBIBYTE).toFixed(1)
    return {
      valid: false,
      errorCode: 'size_exceeded',
      error: `Image too large (${megabytes}MB). Limit is 5MB. Please resize or compress the image.`,
    }
  }
  if (width === undefined || height === undefined) return { valid: true }
  const longerEdge = Math.max(width, height)
  if (longerEdge > IMAGE_LIMITS.MAX_DIMENSION) {
    return {
      valid: false,
      errorCode: 'dimension_exceeded',
      error: `Image dimensions too large (${width}×${height}). Maximum is 8000×8000 pixels.`,
    }
  }
  if (longerEdge <= IMAGE_LIMITS.OPTIMAL_EDGE) return { valid: true }
  // One factor for both edges keeps the proportions: 4000×3000 gives 0.392, and so 1568×1176.
  const scale = IMAGE_LIMITS.OPTIMAL_EDGE / longerEdge
  return {
    valid: true,
    needsResize: true,
    warning: `Large image (${width}×${height}). Will be resized to optimize tokens and latency.`,
    suggestedSize: { width: Math.round(width * scale), height: Math.round(height * scale) },
  }
}
