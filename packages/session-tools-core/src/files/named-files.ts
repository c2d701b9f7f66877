/*
 * Checks the shape of an optional file list; whether a path exists isn't looked up here.
 */
import * as z from 'zod'

export const namedFiles = z
  .array(
    z.object({
      path: z.string().describe('Absolute path of an existing file'),
      name: z.string().optional().describe("Display name (default: the file's base name)"),
    }),
  )
  .optional()
  .describe('Existing files on disk to send along')
