import { Button } from '@lumet/ui/controls/Button'
import { toast } from 'sonner'
import { entry } from '../entry'

interface ToastDemoProps {
  title: string
  description: string
  hasAction: boolean
}

const KINDS = ['message', 'success', 'error', 'warning', 'info', 'loading'] as const

/** Shows the kinds of notices, and one that changes while it is shown. */
function ToastDemo({ title, description, hasAction }: ToastDemoProps) {
  const options = {
    description: description || undefined,
    action: hasAction ? { label: 'Undo', onClick: () => toast('Undone') } : undefined,
  }
  const save = () => {
    const id = toast.loading('Saving…')
    setTimeout(() => toast.success('Saved', { id }), 1500)
  }
  return (
    <div className="flex max-w-sm flex-wrap justify-center gap-2">
      {KINDS.map((kind) => (
        <Button key={kind} variant="outline" onClick={() => toast[kind](title, options)}>
          {kind}
        </Button>
      ))}
      <Button variant="outline" onClick={save}>
        loading, then success
      </Button>
      <Button variant="ghost" onClick={() => toast.dismiss()}>
        Dismiss all
      </Button>
    </div>
  )
}

export const toastsComponents = [
  entry({
    id: 'toasts',
    name: 'Toasts',
    category: 'Toast Messages',
    description: 'Short notices at the window’s edge',
    component: ToastDemo,
    props: [
      { name: 'title', control: { type: 'string' }, defaultValue: 'Session archived' },
      { name: 'description', control: { type: 'string' }, defaultValue: 'You find it in the archive.' },
      { name: 'hasAction', control: { type: 'boolean' }, defaultValue: true },
    ],
    variants: [
      { name: 'Title alone', props: { description: '', hasAction: false } },
      {
        name: 'Long address',
        props: {
          title: 'Resource available',
          description: `https://api.example.com/organisations/shop/projects/${'quarterly-revenue-'.repeat(5)}/42`,
        },
      },
    ],
  }),
]
