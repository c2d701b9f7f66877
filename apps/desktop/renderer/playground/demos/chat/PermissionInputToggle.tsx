/*
 * Shows a chat stage whose composer switches between plain input and a permission request, by two
 * buttons or by a timer. One boolean drives it all: it marks the matching button, fills the status
 * text and decides whether InputContainer gets a request. Any response is logged and brings the
 * plain input back.
 */
import { Button } from '@lumet/ui/controls/Button'
import { Sparkles } from 'lucide-react'
import { useEffect, useState } from 'react'
import { InputContainer } from '@/components/chat/input-zone/InputContainer'
import { ActiveOptionBadges } from '@/components/session-options/ActiveOptionBadges'
import { mockSources } from '../../mock-records'
import { ChatStage } from './ChatStage'
import { samplePermissionRequest, veryLongPermissionRequest } from './sample-requests'

export interface PermissionInputToggleProps {
  useLongCommand?: boolean
  autoToggle?: boolean
  /** In milliseconds. */
  autoToggleInterval?: number
}

export const STAGE_SETTINGS = {
  workingDirectory: '/Users/demo/projects/lumet-agent',
  enabledSourceSlugs: ['github-api', 'local-files'],
}

/** To watch how the composer becomes a request for permission, and back. */
export function PermissionInputToggle(props: PermissionInputToggleProps) {
  const { useLongCommand = false, autoToggle = false, autoToggleInterval = 3000 } = props
  const [isAsked, setAsked] = useState(false)
  // The updater form flips the current value, so the effect need not depend on isAsked and the
  // timer runs on between flips. It restarts only when a dependency changes. An interval of 20 is
  // raised to 100 ms, while 3000 stays as it is.
  useEffect(() => {
    if (!autoToggle) return
    // A field in which a number is still being typed may hold any.
    const timer = setInterval(() => setAsked((was) => !was), Math.max(100, autoToggleInterval))
    return () => clearInterval(timer)
  }, [autoToggle, autoToggleInterval])
  const data = useLongCommand ? veryLongPermissionRequest : samplePermissionRequest
  return (
    <ChatStage placeholder="Message Orvan Code..." sources={mockSources} settings={STAGE_SETTINGS}>
      <div className="flex size-full max-w-[960px] flex-col justify-end gap-4 p-4">
        <div className="flex items-center gap-2 text-sm">
          <Button size="sm" variant={isAsked ? 'default' : 'outline'} onClick={() => setAsked(true)}>
            <Sparkles /> Show Permission
          </Button>
          <Button size="sm" variant={isAsked ? 'outline' : 'default'} onClick={() => setAsked(false)}>
            Show Input
          </Button>
          <span className="ml-auto text-muted-foreground">
            Current: {isAsked ? 'Permission Banner' : 'Input View'}
          </span>
        </div>
        <div>
          <ActiveOptionBadges />
          <InputContainer
            request={isAsked ? { type: 'permission', data } : undefined}
            onResponse={(response) => {
              // The answer goes no further than the console. Clearing the flag takes the request
              // out of the props; with autoToggle on, the timer may bring it back later.
              console.log('[Playground] Structured response:', response)
              setAsked(false)
            }}
          />
        </div>
      </div>
    </ChatStage>
  )
}
