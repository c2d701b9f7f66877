/*
 * Shows the sessions as one flat column of buttons in the order of the id atom, and opens the
 * clicked one through navigation.
 */
import { Button } from '@lumet/ui/controls/Button'
import { useAtomValue } from 'jotai'
import { sessionIdsAtom, sessionMetaMapAtom } from '@/atoms/sessions'
import { useNavigation } from '@/navigation/navigation-context'

export function PlainSessionList() {
  const ids = useAtomValue(sessionIdsAtom)
  const metas = useAtomValue(sessionMetaMapAtom)
  const { navigationState, navigateToSession } = useNavigation()
  // While another navigator is on show, no session counts as selected and no button stands out.
  const selected = navigationState.navigator === 'sessions' ? navigationState.details?.sessionId : undefined
  // An empty name falls through to the preview, and an empty preview or a missing record to the
  // id, so no button is blank.
  return (
    <div className="flex flex-1 flex-col gap-0.5 overflow-y-auto px-2 pb-2">
      {ids.map((id) => (
        <Button
          key={id}
          className="justify-start font-normal"
          variant={id === selected ? 'secondary' : 'ghost'}
          onClick={() => navigateToSession(id)}
        >
          <span className="truncate">{metas.get(id)?.name || metas.get(id)?.preview || id}</span>
        </Button>
      ))}
    </div>
  )
}
