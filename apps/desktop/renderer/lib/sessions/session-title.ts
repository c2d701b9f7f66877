import { cutText } from '@lumet/core/cut-text'
import { withoutTags } from '@lumet/core/without-tags'
import { truncateTitle } from '@lumet/shared/dadud/core/title-text'
import { i18n } from '@lumet/shared/i18n/setup'
import type { Session } from '@lumet/shared/sessions/session-projection'

/** A session, or its list record, which has no messages. */
type Described = Pick<Session, 'name' | 'preview'> & Partial<Pick<Session, 'messages'>>

const MAX_PREVIEW_LENGTH = 88
/** Where there is less room, the line is cut where it ends. */
const MAX_TITLE_LENGTH = 200

export function getSessionTitle(session: Described): string {
  const { name, preview } = session
  return (
    truncateTitle(name || clean(findQuestion(session)) || clean(preview), MAX_TITLE_LENGTH) ||
    i18n.t('session.defaultTitle')
  )
}

/** The line under the title; nothing when it would only say the same. */
export function getSessionPreviewText(
  session: Described,
  maxLength = MAX_PREVIEW_LENGTH,
): string | undefined {
  const text = clean(session.preview || findQuestion(session))
  const title = clean(getSessionTitle(session).replace(/…$/, ''))
  if (!text || title.toLowerCase() === text.toLowerCase()) return undefined
  return text.length > maxLength ? `${cutText(text, maxLength).trimEnd()}…` : text
}

const findQuestion = ({ messages }: Described) =>
  messages?.find(({ role, isHidden }) => role === 'user' && !isHidden)?.content

/** Without the marks that the app itself puts into messages. */
const clean = (text = '') =>
  withoutTags(text.replace(/<edit_request>[\s\S]*?<\/edit_request>/g, ''))
    .replace(/\s+/g, ' ')
    .trim()
