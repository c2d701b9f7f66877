import { i18n } from '@lumet/shared/i18n/setup'
import { getDefaultStatusConfig } from '@lumet/shared/statuses/default-statuses'
import type { StatusConfig } from '@lumet/shared/statuses/status-types'

const ownLabels = new Map(getDefaultStatusConfig().statuses.map(({ id, label }) => [id, label]))

/** In the user's language, unless somebody gave the status a name of their own. */
export function getSessionStatusDisplayLabel({ id, label }: Pick<StatusConfig, 'id' | 'label'>): string {
  return ownLabels.get(id) === label ? i18n.t(`status.${id}`) : label
}
