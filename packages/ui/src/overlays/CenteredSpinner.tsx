/*
 * Centres a spinner in the room its parent gives, with a minimum height.
 */
import { Spinner } from '../controls/Spinner'

export function CenteredSpinner() {
  return (
    <div className="flex size-full min-h-24 items-center justify-center text-xl text-muted-foreground">
      <Spinner />
    </div>
  )
}
