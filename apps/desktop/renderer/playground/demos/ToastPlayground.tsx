/*
 * Raises sonner toasts from buttons, so that each style can be looked at. The first group is drawn
 * from a table whose entries carry their own label, colour and call; the second has fixed buttons
 * that clear all toasts, show one that changes in place and show several in a row. The component's
 * state is just the id of the table entry clicked last, which gets the ring and is named in the
 * text.
 */
import { Button } from '@lumet/ui/controls/Button'
import { cn } from '@lumet/ui/lib/cn'
import { useState } from 'react'
import { toast } from 'sonner'

/**
 * A long run without spaces, which gives the toast no blank to break the line at.
 */
const LONG_URL =
  'https://api.example.com/v2/organisations/analytical-engines/projects/quarterly-revenue-by-region-2026/resources/842139/details?page=1&all=1'

interface ToastType {
  id: string
  label: string
  /**
   * A whole Tailwind class. Tailwind finds classes by reading the source text, so a name pieced
   * together at run time would get no style.
   */
  swatch: string
  fire: () => void
}

const TOAST_TYPES: ToastType[] = [
  {
    id: 'default',
    label: 'Default',
    swatch: 'bg-foreground',
    fire: () => toast('Default toast', { description: 'This is a basic notification.' }),
  },
  {
    id: 'success',
    label: 'Success',
    swatch: 'bg-green-500',
    fire: () => toast.success('Success!', { description: 'Your action completed successfully.' }),
  },
  {
    id: 'error',
    label: 'Error',
    swatch: 'bg-red-500',
    fire: () => toast.error('Error', { description: 'Something went wrong. Please try again.' }),
  },
  {
    id: 'warning',
    label: 'Warning',
    swatch: 'bg-amber-500',
    fire: () => toast.warning('Warning', { description: 'This action may have consequences.' }),
  },
  {
    id: 'info',
    label: 'Info',
    swatch: 'bg-blue-500',
    fire: () => toast.info('Info', { description: 'Here is some useful information.' }),
  },
  {
    id: 'loading',
    label: 'Loading',
    swatch: 'bg-purple-500',
    // Sonner keeps a loading toast until it is updated or dismissed. Nothing updates this one, so
    // it stays until "Dismiss All" takes it away.
    fire: () => toast.loading('Loading...', { description: 'Please wait while we process.' }),
  },
  {
    id: 'action',
    label: 'With Action',
    swatch: 'bg-foreground',
    fire: () =>
      toast('Session deleted', {
        description: 'Your session has been removed.',
        action: { label: 'Undo', onClick: () => toast.success('Restored!') },
      }),
  },
  {
    id: 'long-url',
    label: 'With Long URL and Action',
    swatch: 'bg-cyan-500',
    fire: () =>
      toast('Resource available', {
        description: LONG_URL,
        action: { label: 'Open', onClick: () => toast.success('Opening URL...') },
      }),
  },
]

/** Turns into its end in place. */
function load() {
  const id = toast.loading('Processing...')
  // Passing the same id makes sonner replace the loading toast. Without it a second toast would
  // appear and the first would go on spinning.
  setTimeout(() => toast.success('Done!', { id }), 2000)
}

/**
 * The timers are all set at once with growing delays: 0, 200 and 400 ms for toasts 1, 2 and 3, so
 * they arrive one after another.
 */
const stack = () =>
  [1, 2, 3].forEach((number) => setTimeout(() => toast(`Toast ${number}`), (number - 1) * 200))

/** Fires notices of each kind. */
export function ToastPlayground() {
  // Starts on an id from the table, so the first button has the ring before anything is clicked.
  const [last, setLast] = useState('default')
  return (
    <div className="flex max-w-lg flex-col gap-6 p-6 text-sm">
      <section className="flex flex-col gap-3">
        <h3 className="font-medium">Toast Types</h3>
        <p className="text-muted-foreground">
          Click to trigger different toast styles. Last triggered: <code>{last}</code>
        </p>
        <div className="flex flex-wrap gap-2">
          {TOAST_TYPES.map(({ id, label, swatch, fire }) => (
            <Button
              key={id}
              variant="outline"
              className={cn(id === last && 'ring-2 ring-ring')}
              onClick={() => {
                // Table buttons alone set this; the quick actions leave the ring where it is.
                setLast(id)
                fire()
              }}
            >
              <span className={cn('size-2.5 rounded-full', swatch)} />
              {label}
            </Button>
          ))}
        </div>
      </section>
      <section className="flex flex-col gap-3">
        <h3 className="font-medium">Quick Actions</h3>
        <div className="flex flex-wrap gap-2">
          <Button variant="destructive" onClick={() => toast.dismiss()}>
            Dismiss All
          </Button>
          <Button variant="outline" onClick={load}>
            Loading → Success
          </Button>
          <Button variant="outline" onClick={stack}>
            Stack 3 Toasts
          </Button>
        </div>
      </section>
    </div>
  )
}
