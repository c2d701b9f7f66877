/*
 * Checks what agents get from outside the conversation: a workspace's extra instructions, and
 * smaller copies of large images. Both tests use a made-up session context instead of a running
 * server.
 */
import { getSessionPath } from '@lumet/shared/sessions/session-folders'
import { writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { dirname, join } from 'node:path'
import sharp from 'sharp'
import { expect, test, vi } from 'vitest'
import { headlessImageProcessor } from '../../runtime/headless-images'
import { setImageProcessor } from '../../services/images/image-utilities'
import { createTestContext, fakeAgent } from '../fixtures/test-context'
import { buildAgentCallbacks } from './agent-callbacks'
import { setWorkspaceExtraSystemPrompt } from './workspace-agent-extras'

test('the agents of a workspace are told more, beside what they know of the warehouse', () => {
  const context = createTestContext()
  const setExtraSystemPrompt = vi.fn()
  const { workspace } = context.addSession('s1', { dadud: fakeAgent({ setExtraSystemPrompt }) })
  context.addSession('s2')
  // Sent to a workspace without sessions here; it must not reach the agent of `s1`, which the
  // single expected call proves.
  setWorkspaceExtraSystemPrompt(context, 'another', 'No')
  setWorkspaceExtraSystemPrompt(context, workspace.id, 'Answer in rhymes.')
  // The text must come last, after a blank line and something before it. The `s` flag lets the dot
  // match the line breaks in that first part.
  expect(setExtraSystemPrompt).toHaveBeenCalledExactlyOnceWith(
    expect.stringMatching(/^.+\n\nAnswer in rhymes\.$/s),
  )
})

test('an agent gets a copy of an image that its model takes, and no path where there is none', async () => {
  // Set for the whole module, before the callback that needs it is used.
  setImageProcessor(headlessImageProcessor)
  const context = createTestContext()
  const managed = context.addSession('s1')
  const { onImageResize } = buildAgentCallbacks(context, managed)
  const path = join(homedir(), 'large.png')
  writeFileSync(
    path,
    await sharp({ create: { width: 3000, height: 20, channels: 3, background: 'teal' } })
      .png()
      .toBuffer(),
  )
  const copy = await onImageResize!(path, 100_000)
  expect(dirname(copy!)).toBe(join(getSessionPath(managed.workspace.rootPath, 's1'), 'tmp'))
  expect((await sharp(copy).metadata()).width).toBeLessThan(3000)
  // A missing file gives nothing instead of a rejected promise.
  expect(await onImageResize!(join(homedir(), 'gone.png'), 100_000)).toBeUndefined()
})
