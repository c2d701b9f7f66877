import type { PermissionMode } from '@lumet/shared/dadud/permission-mode'
import type { Message } from '@lumet/shared/sessions/message-types'
import type { FileAttachment } from '@lumet/shared/utils/file-attachments'
import { TooltipProvider } from '@lumet/ui/controls/Tooltip'
import { useState } from 'react'
import type { FreeFormInputProps } from '@/components/composer/composer-props'
import { FreeFormInput } from '@/components/composer/FreeFormInput'
import { mockSkills, mockSources, sampleImageAttachment, samplePdfAttachment } from '../mock-records'
import { MockShell } from '../MockShell'

const queued: Message[] = [
  { id: 'q1', role: 'user', content: 'And then compare it with last year.', timestamp: 1 },
]

const followUps = [
  {
    id: 'f1',
    messageId: 'm',
    annotationId: 'a',
    selectedText: '1.9 million',
    noteLabel: 'Is that with taxes?',
  },
  { id: 'f2', messageId: 'm', annotationId: 'b', selectedText: 'rose in March', noteLabel: '' },
]

/** Plays a chat around the composer, and shows what it was told. */
export default function ComposerSample() {
  const [text, setText] = useState('Compare [source:github-api] with [file:reports/2026 plan.md] and ')
  return (
    <MockShell context={{ isFocusedPanel: true }}>
      <TooltipProvider>
        <main className="mx-auto flex max-w-[760px] flex-col gap-6 p-6">
          <Chat label="empty" isEmptySession />
          <Chat
            label="full"
            inputValue={text}
            onInputChange={setText}
            attachmentsValue={attachments}
            followUpItems={followUps}
            queuedInputMessages={queued}
            isProcessing
          />
          <div className="grid max-w-[360px] gap-4">
            <Chat label="compact" compactMode />
            <Chat label="compact at work" compactMode isProcessing connectionUnavailable />
          </div>
        </main>
      </TooltipProvider>
    </MockShell>
  )
}

const attachments: FileAttachment[] = [sampleImageAttachment, samplePdfAttachment]

function Chat({ label, ...props }: Partial<FreeFormInputProps> & { label: string }) {
  const [said, setSaid] = useState<string[]>([])
  const [mode, setMode] = useState<PermissionMode>('ask')
  const [model, setModel] = useState('sample-large')
  const say = (name: string, ...args: unknown[]) =>
    setSaid((all) => [...all, `${name} ${args.map((arg) => JSON.stringify(arg)).join(' ')}`])
  return (
    <section aria-label={label}>
      <FreeFormInput
        sessionId={label}
        workspaceId="playground"
        currentModel={model}
        onModelChange={setModel}
        permissionMode={mode}
        onPermissionModeChange={setMode}
        skills={mockSkills}
        sources={mockSources}
        onWorkingDirectoryChange={(path) => say('folder', path)}
        onSourcesChange={(slugs) => say('sources', slugs)}
        onSubmit={(message, files, skills) =>
          say(
            'submit',
            message,
            files?.map(({ name }) => name),
            skills,
          )
        }
        {...props}
      />
      <output className="block px-4 pt-1 text-xs whitespace-pre-wrap text-faint-foreground">
        {said.join('\n')}
      </output>
    </section>
  )
}
