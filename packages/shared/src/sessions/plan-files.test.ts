/*
 * Checks plans as text and as files. The first two tests turn a plan into Markdown and parse
 * Markdown back, both exact output and loose input; the last one saves, lists, loads and deletes
 * files in a temporary folder. Reading gives back less than was written, and the tests fix which
 * parts.
 */
import { mkdtempSync, utimesSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import {
  deletePlanFile,
  listPlanFiles,
  loadPlanFromFile,
  loadPlanFromPath,
  savePlanToFile,
} from './plan-files'
import { formatPlanAsMarkdown, parsePlanFromMarkdown, type Plan } from './plan-markdown'
import { getSessionPlansPath } from './session-folders'

const plan: Plan = {
  id: 'p',
  title: 'Migrate sales tables',
  state: 'executing',
  context: 'Two lines\nof context',
  steps: [
    { id: 'step-1', description: 'Copy', status: 'completed' },
    { id: 'step-2', description: 'Check', status: 'in_progress', details: 'Read, Bash' },
  ],
  refinementHistory: [{ round: 1, feedback: 'Slower', questions: ['Why?', 'When?'] }],
  refinementRound: 1,
  createdAt: Date.UTC(2026, 0, 5, 9, 30),
  updatedAt: Date.UTC(2026, 0, 5, 9, 31),
}

test('a plan is written as Markdown for people and read back', () => {
  const text = formatPlanAsMarkdown(plan)
  expect(text).toBe(`# Migrate sales tables

**Status:** executing
**Created:** 2026-01-05T09:30:00.000Z
**Updated:** 2026-01-05T09:31:00.000Z

## Summary

Two lines
of context

## Steps

- [x] Copy
- [ ] Check *(in progress)*
  - Tools: Read, Bash

## Refinement History

### Round 1
**Feedback:** Slower
**Questions:** Why?, When?
`)
  const { title, state, context, steps } = parsePlanFromMarkdown(text, 'p')
  expect({ title, state, context }).toEqual({ title: plan.title, state: plan.state, context: plan.context })
  // The tools line is written for people and not read back, so `details` is lost, while "in
  // progress" is recognised from its mark.
  expect(steps).toEqual([plan.steps[0], { ...plan.steps[1], details: undefined }])
})

test('free Markdown reads as a plan with defaults', () => {
  // An unknown status becomes "ready", the list of steps ends before the second box, and a summary
  // after the steps is not taken as context.
  const text =
    'Just do it\n**Status:** someday\n## Steps\n\n- [ ] One\n\n- [ ] Not a step\n## Summary\n\nToo late'
  expect(parsePlanFromMarkdown(text, 'p')).toMatchObject({
    title: 'Untitled Plan',
    state: 'ready',
    context: '',
    steps: [{ id: 'step-1', description: 'One', status: 'pending' }],
  })
})

test('plan files get names of their own and are listed newest first', () => {
  const root = mkdtempSync(join(tmpdir(), 'plans-'))
  const paths = [plan, plan, { ...plan, title: '', context: '' }].map((each) =>
    savePlanToFile(root, 's', each),
  )
  writeFileSync(join(getSessionPlansPath(root, 's'), 'note.txt'), '')
  // Sets the times to 0, 1 and 2 seconds, as files saved this quickly might not differ. The
  // untitled plan, saved last, is therefore listed first.
  paths.forEach((path, index) => utimesSync(path, index, index))
  const names = listPlanFiles(root, 's').map((file) => file.name)
  const day = new Date().toISOString().slice(0, 10)
  expect(names).toEqual([`${day}-untitled`, `${day}-migrate-sales-tables-2`, `${day}-migrate-sales-tables`])
  // The id of a loaded plan is its file name, not the "p" it was saved with.
  expect(loadPlanFromPath(paths[1] ?? '')).toMatchObject({ id: names[1], title: plan.title })
  expect([deletePlanFile(root, 's', names[1] ?? ''), deletePlanFile(root, 's', names[1] ?? '')]).toEqual([
    true,
    false,
  ])
  expect(loadPlanFromFile(root, 's', names[1] ?? '')).toBeNull()
})
