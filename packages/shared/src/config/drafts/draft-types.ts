import * as z from 'zod'
import { isAbsoluteDraftPath } from './draft-paths'

const DraftAttachmentContentSchema = z.object({
  type: z.enum(['image', 'pdf', 'text', 'office', 'unknown']),
  mimeType: z.string(),
  size: z.number(),
  base64: z.string().optional(),
  text: z.string().optional(),
  thumbnailBase64: z.string().optional(),
})

/** A file on the user's disk by its absolute path, or, with `content`, one that has no path there. */
export const DraftAttachmentRefSchema = z
  .object({
    path: z.string(),
    name: z.string(),
    content: DraftAttachmentContentSchema.optional().catch(undefined),
  })
  .refine(({ path, content }) => content !== undefined || isAbsoluteDraftPath(path))

export type DraftAttachmentRef = z.infer<typeof DraftAttachmentRefSchema>

/** A message that stands at a draft's beginning as long as nobody knows whether the server has it. */
export interface LeavingMessage {
  id: string
  text: string
  fileCount: number
}

export interface SessionDraft {
  text: string
  attachments?: DraftAttachmentRef[]
}
