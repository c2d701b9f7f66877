/*
 * Builds an image, a PDF and a code file in memory, with names and MIME types taken from the mock
 * attachments.
 */
import { sampleCodeAttachment, sampleImageAttachment, samplePdfAttachment } from '../../mock-records'

/**
 * atob gives one character for each byte, so each character code is the byte itself.
 */
const bytes = Uint8Array.from(atob(sampleImageAttachment.base64 ?? ''), (sign) => sign.charCodeAt(0))
const SNIPPET = "import { Shop } from './Shop'\n\nexport const App = () => <Shop />"

/** Real files, for a composer to take in. */
export const ATTACHMENT_FILES = [
  new File([bytes], sampleImageAttachment.name, { type: sampleImageAttachment.mimeType }),
  new File(['%PDF-1.4\n% Playground sample\n'], samplePdfAttachment.name, {
    type: samplePdfAttachment.mimeType,
  }),
  new File([SNIPPET], sampleCodeAttachment.name, { type: sampleCodeAttachment.mimeType }),
]
