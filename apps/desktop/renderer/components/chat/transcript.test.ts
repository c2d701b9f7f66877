/*
 * Drives a chat of thousands of messages in a real browser and checks what its reader notices:
 * where the view stands, what is drawn and what is copied. The tests share one page, reload it
 * before each run and change its messages through the global `longChat`. Helpers stream text, turn
 * the wheel and record where a line stands from frame to frame. Most checks rest on measured
 * places, so a test first waits until the page has come to rest.
 */
import type { Message } from '@lumet/shared/sessions/message-types'
import { writeFileSync } from 'node:fs'
import type { Page } from 'playwright-core'
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { openGalleryPage } from '../../../../../tests/browser/app-page'
import type { LongChat } from '../../playground/samples/long-chat'

/**
 * Exists in the browser alone, so it can be used only inside functions that are handed to
 * `page.evaluate`.
 */
declare const longChat: LongChat

/**
 * Shared by the tests, which therefore have to run one after another.
 */
let page: Page

beforeAll(async () => {
  ;({ page } = await openGalleryPage({ sample: 'long-chat' }))
})

beforeEach(async () => {
  // A reload brings back the messages, but neither the address nor the window's size. A search
  // that one test puts into the address is still there in the next.
  await page.reload()
  // The last answer must be there before a test measures or scrolls.
  await isShown('Answer 4999')
})

/**
 * Fails by running into the timeout. The text may stand in several places, of which the first is
 * taken.
 */
const isShown = (text: string) => page.getByText(text, { exact: true }).first().waitFor()
/** Where a text stands in the window, frame by frame, until `during` is done. */
async function watch(text: string, during: () => Promise<unknown>): Promise<number[]> {
  // Not awaited here, because the recording has to run while `during` does. The caller gets its
  // promise at the end.
  const places = page.evaluate(
    (text) =>
      new Promise<number[]>((resolve) => {
        // Takes the innermost element whose whole text is the wanted one. A parent with the same
        // text could move differently.
        const element = [...document.querySelectorAll('[data-turn] *')].find(
          (each) => each.textContent === text && each.childElementCount === 0,
        )!
        // A set of rounded places: a length of 1 means that the line stood at the same pixel in
        // every frame.
        const seen = new Set<number>()
        const look = () => {
          seen.add(Math.round(element.getBoundingClientRect().top))
          if ('isWatched' in window) requestAnimationFrame(look)
          else resolve([...seen])
        }
        // Has to be set before the first look, which would otherwise end the recording at once.
        Object.assign(window, { isWatched: true })
        look()
      }),
    text,
  )
  await during()
  // Leaves time for shifts that come only after `during` has ended.
  await page.waitForTimeout(300)
  // Taking the flag away makes the next frame resolve the promise.
  await page.evaluate(() => Reflect.deleteProperty(window, 'isWatched'))
  return places
}
/** Says a piece more of the agent's current answer, or begins one. */
const say = (piece: string) =>
  page.evaluate((piece) => {
    // The message is replaced and not changed in place. An answer that no longer streams is left
    // alone, and a new one begins after it.
    longChat.change((messages) => {
      const last = messages.at(-1)!
      if (last.isStreaming) return messages.with(-1, { ...last, content: last.content + piece })
      const begun: Message = {
        id: 'streamed',
        role: 'assistant',
        turnId: 's',
        content: piece,
        timestamp: Date.now() - 1000,
        isStreaming: true,
      }
      return [...messages, begun]
    })
  }, piece)
/**
 * 0 is the very end, and larger values lie further up. It is rounded, as scroll places can have
 * fractions.
 */
const distanceFromEnd = () =>
  page.evaluate(() => {
    const view = document.querySelector('[data-turn]')!.closest('.overflow-y-auto')!
    return Math.round(view.scrollHeight - view.scrollTop - view.clientHeight)
  })
const wheel = async (y: number) => {
  // The wheel acts on what lies under the pointer, so that has to be over the conversation first.
  // A negative `y` goes up.
  await page.mouse.move(700, 400)
  await page.mouse.wheel(0, y)
  // In frames, and not in time: a busy machine scrolls a little later, and in steps.
  await page.evaluate(async () => {
    const view = document.querySelector('[data-transcript]')!
    // NaN equals nothing, so the first pass always counts as a movement. Each change sets the
    // count back to 0, and the loop ends after ten frames at the same place.
    for (let last = NaN, frames = 0; frames < 10; frames++) {
      if (view.scrollTop !== last) frames = 0
      last = view.scrollTop
      await new Promise(requestAnimationFrame)
    }
  })
}

test('a long chat opens at its end, and the line that is read stays while earlier ones come', async () => {
  expect(await distanceFromEnd()).toBe(0)
  await wheel(-300)
  // The third question from the end, which is near the view after a short way up.
  const [line] = await page
    .locator('[data-turn^=user]')
    .allInnerTexts()
    .then((texts) => texts.slice(-3))
  // The earlier turns come in while the line is being watched, which is when it could jump.
  const places = await watch(line!.split('\n')[0]!, () => page.getByText(/earlier messages: 4980/).waitFor())
  expect(places).toHaveLength(1)

  // All the way up to what is not drawn yet, page after page.
  for (let i = 0; i < 4; i++) await wheel(-20_000)
  const top = await page.locator('[data-turn^=user]').first().innerText()
  // The first question in the page must have a number below 4940, which shows that scrolling up
  // has brought in earlier ones.
  expect(Number(/\d+/.exec(top)![0])).toBeLessThan(4940)
})

test('the line that is read stays while the window changes its width', async () => {
  // Long paragraphs break differently at each width, so the height of everything above the line
  // changes as well.
  await page.evaluate(() =>
    longChat.change((messages) =>
      messages.map((each) => ({ ...each, content: `Begin ${each.id}\n\n${'Some words. '.repeat(60)}` })),
    ),
  )
  for (let i = 0; i < 3; i++) await wheel(-2000)
  const line = await page.evaluate(() => {
    const lines = [...document.querySelectorAll('[data-turn] p')]
    // The first such line below the upper edge is brought to the top, and its text is then used to
    // find it again.
    const first = lines.find(
      (each) => /^Begin/.test(each.textContent) && each.getBoundingClientRect().top > 0,
    )!
    first.scrollIntoView()
    return first.textContent
  })
  await page.waitForTimeout(300)
  const places = await watch(line, async () => {
    for (const width of [1000, 700, 500, 1400]) {
      // The last width stays for the tests that follow.
      await page.setViewportSize({ width, height: 900 })
      await page.waitForTimeout(200)
    }
  })
  expect(Math.max(...places) - Math.min(...places)).toBeLessThanOrEqual(2)
})

test('of hundreds of turns, those far from the view are not drawn until they come into view or are copied', async () => {
  // The first child is asked, as a turn that skips its content still counts as visible itself.
  const countSkipped = () =>
    page.evaluate(() => {
      const turns = [...document.querySelectorAll('[data-turn]')]
      return {
        all: turns.length,
        skipped: turns.filter((turn) => !turn.firstElementChild!.checkVisibility()).length,
      }
    })
  for (let i = 0; i < 6; i++) await wheel(-20_000)
  // There are over a hundred turns by now, but still too few for any to be skipped.
  const ofFew = await countSkipped()
  expect(ofFew.all).toBeGreaterThan(100)
  expect(ofFew.skipped).toBe(0)
  // Goes on past the 300 turns up to which all are drawn.
  while ((await countSkipped()).all < 320) await wheel(-20_000)
  const seen = await page.evaluate(async () => {
    // Scroll events and size observers report with the frames, so a change needs a few of them to
    // take effect.
    const frames = async () => {
      for (let i = 0; i < 3; i++) await new Promise(requestAnimationFrame)
    }
    const view = document.querySelector('[data-transcript]')!
    const turns = [...document.querySelectorAll<HTMLElement>('[data-turn]')]
    const isDrawn = (turn: HTMLElement) => turn.firstElementChild!.checkVisibility()
    const isInView = (turn: HTMLElement) => {
      const { top, bottom } = turn.getBoundingClientRect()
      return bottom > 0 && top < innerHeight
    }
    const skipped = turns.filter((turn) => !isDrawn(turn)).length
    const height = view.scrollHeight
    // A jump in one step, unlike the wheel, lands among turns that were far away a moment ago.
    view.scrollTop = height / 2
    await frames()
    const afterJump = turns.filter(isInView).map(isDrawn)

    // Something long is opened and closed again.
    const opened = document.createElement('div')
    opened.style.height = '30000px'
    turns.find(isInView)!.append(opened)
    await frames()
    const openedSkipped = turns.filter((turn) => !isDrawn(turn)).length
    // Closing it lowers the height of the conversation and brings other turns into view, even if
    // nobody scrolls.
    opened.remove()
    await frames()
    const afterClosing = turns.filter(isInView).map(isDrawn)

    // The listener on the window comes after the one that draws the skipped turns in the capture
    // phase, so it reads the selection when they are already there.
    const copied = new Promise<string>((resolve) =>
      addEventListener('copy', () => resolve(String(getSelection())), { once: true }),
    )
    // Reaches from the start of the first turn into the last, and so touches every turn between
    // them.
    getSelection()!.setBaseAndExtent(turns[0]!, 0, turns.at(-1)!, 1)
    document.execCommand('copy')
    // Counted right after the copy and without waiting for a frame: the drawing has to happen
    // within the copy event.
    const uncopied = turns.filter((turn) => !isDrawn(turn)).length
    // Each turn has a text with a number of its own, so as many different texts as turns means
    // that none is missing.
    const texts = (await copied).match(/(Question|Answer) \d+/g)
    return {
      skipped,
      openedSkipped,
      uncopied,
      growth: view.scrollHeight - height,
      isViewDrawn: [...afterJump, ...afterClosing].every(Boolean) && afterClosing.length > 2,
      areAllCopied: new Set(texts).size === turns.length,
    }
  })
  // No growth means that skipped turns have kept exactly the room that they had when they were
  // drawn.
  expect(seen).toMatchObject({ isViewDrawn: true, areAllCopied: true, uncopied: 0, growth: 0 })
  // Without this the test would also pass if no turn were ever skipped.
  expect(Math.min(seen.skipped, seen.openedSkipped)).toBeGreaterThan(10)
})

test('answers that are drawn late are shown from their end at once', async () => {
  const places = await page.evaluate(async () => {
    const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))
    const view = document.querySelector('[data-transcript]')!
    const late = document.head.appendChild(document.createElement('style'))
    // Hiding the turns by a style stands in for slow drawing. Taking the style away brings them
    // all back in one step.
    late.textContent = '[data-turn] { display: none }'
    await wait(700)
    late.remove()
    // At most two different places in 50 looks leave room for one correction, but not for a
    // visible glide to the end.
    const seen = new Set<number>()
    for (let i = 0; i < 50; i++) {
      await wait(16)
      seen.add(view.scrollTop)
    }
    return seen.size
  })
  expect(places).toBeLessThanOrEqual(2)
  expect(await distanceFromEnd()).toBe(0)
})

test('of long messages fewer are drawn at once', async () => {
  // Waits for the earlier turns first, so that their arrival does not mix with the new messages.
  await page.getByText(/earlier messages: 4980/).waitFor()
  await page.evaluate(() =>
    longChat.change((messages) =>
      messages.slice(-20).map((each) => ({ ...each, content: 'Long '.repeat(900) })),
    ),
  )
  // There are 20 messages of 4500 characters, of which fewer than 15 may be in the page.
  await vi.waitFor(async () => expect(await page.locator('[data-turn]').count()).toBeLessThan(15))
})

test('an answer that streams is followed, but never moves the view of one who reads above', async () => {
  for (let i = 0; i < 12; i++) await say(`Line ${i}\n\n`)
  await vi.waitFor(async () => expect(await distanceFromEnd()).toBeLessThan(5))
  // Leaves the end, after which the 30 further pieces must not move the line above.
  await wheel(-400)
  const places = await watch('Answer 4997', async () => {
    for (let i = 0; i < 30; i++) await say(`More ${i}\n\n`)
  })
  expect(places).toHaveLength(1)
})

test('a long answer is followed also where the chat is lower than its last lines', async () => {
  // Kept to be put back, since the window's size outlasts the reload.
  const size = page.viewportSize()!
  await page.setViewportSize({ ...size, height: 440 })
  for (let i = 0; i < 30; i++) await say(`Line ${i}\n\n`)
  await page.waitForTimeout(500)
  for (let i = 0; i < 30; i++) await say(`More ${i}\n\n`)
  await page.waitForTimeout(500)
  const distance = await distanceFromEnd()
  // Comes before the check, so that a failure does not leave the later tests with a low window.
  await page.setViewportSize(size)
  expect(distance).toBeLessThan(5)
})

test('one who reads above goes to the end for a message of their own, and not for that of another window', async () => {
  // The two messages differ in `isPending` and in their id. The pending one stands for a message
  // sent from here.
  const send = (isPending: boolean) =>
    page.evaluate((isPending) => {
      const sent = { id: `sent-${isPending}`, role: 'user', content: 'Sent', timestamp: Date.now() } as const
      longChat.change((messages) => [...messages, { ...sent, isPending }])
    }, isPending)
  await wheel(-600)
  const places = await watch('Answer 4997', () => send(false))
  // Watched before the own message is sent, as that one takes the view to the end.
  expect(places).toHaveLength(1)
  await send(true)
  await vi.waitFor(async () => expect(await distanceFromEnd()).toBeLessThan(5))
})

test('who turns the wheel in the moment in which an answer grows or ends goes up', async () => {
  await say('Begun')
  await page.mouse.move(700, 400)
  // The piece and the turn of the wheel come in one frame.
  await page.evaluate(() => {
    const view = document.querySelector('[data-turn]')!.closest('.overflow-y-auto')!
    view.addEventListener(
      'wheel',
      () =>
        longChat.change((messages) => {
          const last = messages.at(-1)!
          // The first read of the content blocks the page for half a second, like a slow drawing.
          // The loop then sets the time to 0, so later reads return at once.
          let drawingMs = 500
          return messages.with(-1, {
            ...last,
            isStreaming: false,
            get content() {
              for (const end = performance.now() + drawingMs; performance.now() < end; drawingMs = 0);
              return `${last.content}\n\nMore`
            },
          })
        }),
      { once: true },
    )
  })
  await wheel(-400)
  await page.waitForTimeout(500)
  // Most of the 400 pixels must be left: being pulled back to the end would bring the distance
  // near 0.
  expect(await distanceFromEnd()).toBeGreaterThan(300)
})

test('the turns that a long answer pushes out when it ends do not come back on the way down', async () => {
  await say('Begun')
  // 900 paragraphs make the answer far taller than the window.
  await say('\n\nLong line'.repeat(900))
  await isShown('Begun')
  await page.waitForTimeout(500)
  const added = page.evaluate(
    () =>
      new Promise<number>((resolve) => {
        const list = document.querySelector('[data-turn]')!.parentElement!
        let count = 0
        // Watches the list itself and counts the turns added to it. It has to be in place before
        // the answer ends.
        new MutationObserver((changes) => {
          for (const { addedNodes } of changes) count += addedNodes.length
        }).observe(list, { childList: true })
        // Changes nothing but the end of the streaming, so any added turn would come from that.
        longChat.change((messages) => messages.with(-1, { ...messages.at(-1)!, isStreaming: false }))
        setTimeout(() => resolve(count), 1500)
      }),
  )
  // A turn that was taken out and put back would be counted here.
  expect(await added).toBe(0)
  await vi.waitFor(async () => expect(await distanceFromEnd()).toBeLessThan(5), 5000)
})

test('neither typing nor a streamed piece draws another message again', async () => {
  await page.getByText(/earlier messages: 4980/).waitFor()
  await say('Begun')
  await isShown('Begun')
  await page.getByRole('textbox').last().click()
  // The sample counts how often its messages are read, which tells whether they were drawn again.
  const reads = () => page.evaluate(() => longChat.reads)
  const before = await reads()
  await page.keyboard.type('typing a longer text')
  await page.waitForTimeout(400)
  expect(await reads()).toBe(before)
  for (let i = 0; i < 5; i++) await say(` and ${i}`)
  // The whole text must be there before the count is compared, or the pieces might not have been
  // drawn yet.
  await isShown('Begun and 0 and 1 and 2 and 3 and 4')
  expect(await reads()).toBe(before)
  // Drawing messages does count.
  await wheel(-20_000)
  expect(await reads()).toBeGreaterThan(before)
})

test('a flowchart shows its conditions in full, and readable on colours of its own', async () => {
  const steps = [
    'A{金额>100？} -->|x > 1<br>y| B["a[0]>3"]',
    'A -- 余额 >= 5 --> C>是]',
    'B-->C',
    'style B fill:#0d47a1',
  ]
  // The label of the first arrow holds a greater-than sign and a line break, and that of the
  // second has signs of comparison and no bars.
  await say(`\`\`\`mermaid\nflowchart TD\n${steps.join('\n')}\n\`\`\``)
  const texts = page.locator('.markdown-diagram').last().locator('text')
  await texts.first().waitFor()
  // The line break leaves no character, so two lines read as 'x > 1y'. The empty text belongs to
  // the arrow that has no label.
  expect(await texts.allTextContents()).toEqual(['x > 1y', '余额 >= 5', '', '金额>100？', 'a[0]>3', '是'])
  const color = texts.filter({ hasText: 'a[0]>3' }).evaluate((text) => getComputedStyle(text).fill)
  // The box has a dark blue of its own, on which the text has to turn white.
  expect(await color).toBe('rgb(255, 255, 255)')
})

test('of many diagrams those are drawn that the reader comes near to, and the line that is read stays', async () => {
  // Each diagram has its number in its first node, so that a certain one can be looked for later.
  const parts = Array.from(
    { length: 40 },
    (_, i) => `Part ${i}\n\n\`\`\`mermaid\nflowchart TD\nA${i}-->B-->C\n\`\`\``,
  )
  await say([...parts, 'The end'].join('\n\n'))
  await page.evaluate(() =>
    longChat.change((messages) => messages.with(-1, { ...messages.at(-1)!, isStreaming: false })),
  )
  const drawn = page.locator('.markdown-diagram')
  await isShown('The end')
  await drawn.last().waitFor()
  // Gives time in which further diagrams could be drawn, as the count below is an upper limit.
  await page.waitForTimeout(1500)
  // A busy machine also draws some that one passes slowly on the way to the end.
  expect(await drawn.count()).toBeLessThan(30)

  // After such a leap what is in view moves once, when it is drawn. From then on it stays.
  await wheel(-2500)
  // Counts the placeholders in the window and up to 500 pixels around it. At 0, no drawing nearby
  // can still change a height.
  const undrawnAround = () =>
    page.getByText('Drawing…').evaluateAll((all) => {
      const places = all.map((each) => each.getBoundingClientRect())
      return places.filter(({ top, bottom }) => bottom > -500 && top < innerHeight + 500).length
    })
  await expect.poll(undrawnAround).toBe(0)
  await wheel(-400)
  const line = await page.evaluate(() => {
    const lines = [...document.querySelectorAll('[data-turn] p')]
    // A line at least 100 pixels down, so that there is content above it that could push it.
    return lines.find((each) => /^Part/.test(each.textContent) && each.getBoundingClientRect().top > 100)!
      .textContent
  })
  const places = await watch(line, () => page.waitForTimeout(1000))
  // Diagrams have heights with fractions.
  expect(Math.max(...places) - Math.min(...places)).toBeLessThanOrEqual(1)
  await page.getByText('Part 0', { exact: true }).scrollIntoViewIfNeeded()
  // The first diagram lies far above the end, and is waited for only once it has been scrolled to.
  await drawn.filter({ hasText: 'A0' }).waitFor()
})

test('a search marks its text, and goes to places that were not drawn yet', async () => {
  // The search is added to the address, where it stays for the tests that follow.
  await page.goto(`${page.url()}&search=question 48`)
  await page.getByText(/earlier messages: \d/).waitFor()
  // Reads the number of matches, the texts of the ranges in the browser's highlight registry and
  // the text of the ringed element.
  const state = () =>
    page.evaluate(() => ({
      count: longChat.search.current!.matchCount,
      marked: [...CSS.highlights.get('search-active')!].map(String),
      current: document.querySelector('.ring-2')?.textContent,
    }))
  // 48 itself, 480 to 488, and 4800 to 4898, every other one.
  await vi.waitFor(async () => expect((await state()).count).toBe(56))
  // The total is 1 + 5 + 50. Only the searched part is marked, so the range reads 'Question 48'
  // although the message goes on with 98.
  await vi.waitFor(async () => expect(await state()).toMatchObject({ marked: ['Question 48'] }))
  // A search starts at the last match, which is nearest to the end where the chat opens.
  expect((await state()).current).toContain('Question 4898')
  const found = page.getByText('Question 4898', { exact: true })
  await found.waitFor()
  // It stays in view.
  await page.waitForTimeout(800)
  const place = await found.evaluate((element) => element.getBoundingClientRect().top)
  expect(place > 0 && place < 900).toBe(true)
  // Only the even numbers are questions, so the match before 4898 is 4896.
  await page.evaluate(() => longChat.search.current!.goToPrevMatch())
  await vi.waitFor(async () => expect((await state()).current).toContain('Question 4896'))
  expect(
    await page.getByText('Question 4896').evaluate((element) => element.getBoundingClientRect().top),
  ).toBeGreaterThan(0)

  // Far up, only what one sees is drawn, and more as one goes on from there.
  await page.evaluate(() => longChat.search.current!.goToNextMatch())
  await vi.waitFor(async () => expect((await state()).current).toContain('Question 4898'))
  // The step after the last match leads round to the first, thousands of messages further up.
  await page.evaluate(() => longChat.search.current!.goToNextMatch())
  // Digits with a colon may follow the text directly, so 'Question 4810:' still counts as 48,
  // while 'Question 4898' does not.
  await vi.waitFor(async () => expect((await state()).current).toMatch(/^Question 48(\d?\d:|$)/))
  // The turns between the two places must not be put into the page for such a jump.
  expect(await page.locator('[data-turn]').count()).toBeLessThan(50)
  // Scrolls by one step and looks for 300 ms, over and over, until the text is in the page. It
  // need not be in view.
  const goTo = (text: string, step: number) =>
    vi.waitFor(
      async () => {
        await wheel(step)
        await page.getByText(text, { exact: true }).waitFor({ state: 'attached', timeout: 300 })
      },
      { timeout: 30_000 },
    )
  await goTo('Question 84', 1000)
  // Also on the way back up from the end.
  await page.getByText('Answer 4999', { exact: true }).scrollIntoViewIfNeeded()
  await goTo('Question 4970', -1000)
  // Going both ways has added turns, but the page must not keep everything that was passed.
  expect(await page.locator('[data-turn]').count()).toBeLessThan(250)
})

test('the key for the end leads there from a place far up that was searched', async () => {
  // Replaces a search that is in the address already, or else adds one at its end, so the test
  // does not depend on those before it.
  await page.goto(page.url().replace(/&search=.*|$/, '&search=question 48'))
  await isShown('Answer 4999')
  await expect.poll(() => page.evaluate(() => longChat.search.current!.matchCount)).toBe(56)
  await page.evaluate(() => longChat.search.current!.goToNextMatch())
  // Far up now, so the End key has a long way to go through turns that are not drawn.
  await isShown('Question 48')
  await page.locator('[data-transcript]').press('End')
  await expect.poll(distanceFromEnd).toBeLessThan(5)
  // A late correction could still move the view away again, so the distance is measured a second
  // time.
  await page.waitForTimeout(500)
  expect(await distanceFromEnd()).toBeLessThan(5)
})

test('a search leads to the word itself, also in an answer longer than the window', async () => {
  await page.goto(page.url().replace(/&search=.*|$/, '&search=needle'))
  await isShown('Answer 4999')
  const lines = Array.from({ length: 120 }, (_, i) => (i % 100 === 5 ? `Needle ${i}` : `Line ${i}`))
  // Nobody is led to a word that a picture shows.
  await say([...lines, '```mermaid\ngraph LR\n  A[Needle]\n```'].join('\n\n'))
  await page.evaluate(() =>
    longChat.change((messages) => messages.with(-1, { ...messages.at(-1)!, isStreaming: false })),
  )
  await isShown('Needle 105')
  // Who reads on is not taken to each new place.
  await wheel(-2000)
  // Taken after scrolling up, as the measure for whether the new match pulls the reader down.
  const before = await distanceFromEnd()
  await page.evaluate(() =>
    longChat.change((messages) => {
      const last = messages.at(-1)!
      return messages.with(-1, { ...last, content: `${last.content}\n\nOne more needle` })
    }),
  )
  await page.getByText('One more needle').waitFor({ state: 'attached' })
  await page.waitForTimeout(300)
  // The new line makes the distance larger or leaves it. Going to it would make it smaller.
  expect(await distanceFromEnd()).toBeGreaterThanOrEqual(before)

  // The order matters: from 'Needle 105' one step back leads to 'Needle 5', and the next goes
  // round to the last match, which is the line just added.
  for (const text of ['Needle 5', 'One more needle']) {
    await page.evaluate(() => longChat.search.current!.goToPrevMatch())
    await vi.waitFor(async () => {
      const { y } = (await page.getByText(text, { exact: true }).boundingBox())!
      // The word itself has to be in the window: the start of the answer would not do.
      expect(y > 50 && y < 700).toBe(true)
    })
  }
})

test('a chart shows the names of its axes in full, and each one below them', async () => {
  // Wraps the canvas method that draws text, before the chart comes, and notes the texts that lie
  // wholly within the canvas from left to right.
  await page.evaluate(() => {
    const canvas = CanvasRenderingContext2D.prototype
    // The original is kept, since the replacement still has to draw.
    const fillText = Reflect.get(canvas, 'fillText') as (...args: unknown[]) => void
    const whole = ((window as unknown as { wholeTexts: string[] }).wholeTexts = [])
    canvas.fillText = function (this: CanvasRenderingContext2D, text, x, ...more) {
      const { width } = this.measureText(text)
      // Finds the left edge from the alignment. With x = 100 and a width of 40 it is 80 for
      // centred text, 60 for right and 100 for left.
      const start = x - ({ center: width / 2, right: width }[this.textAlign as string] ?? 0)
      // The horizontal scale and shift turn this into the canvas's own pixels, in which its width
      // is given: from 80 to 120 at scale 2 becomes 160 to 240.
      const { a: scale, e: left } = this.getTransform()
      const isWhole = left + start * scale >= 0 && left + (start + width) * scale <= this.canvas.width
      if (isWhole) whole.push(text as never)
      Reflect.apply(fillText, this, [text, x, ...more])
    }
  })
  const chart = {
    xAxis: { type: 'category', name: '销售部门', data: ['一月', '二月'] },
    yAxis: { type: 'value', name: '销售额（万元，含税）' },
    series: [{ type: 'bar', data: [1, 2] }],
  }
  await say(`\`\`\`chart\n${JSON.stringify(chart)}\n\`\`\``)
  const { xAxis, yAxis } = chart
  // The chart may draw several times, so it is enough that each name was whole in one of them.
  await expect
    .poll(() => page.evaluate(() => (window as unknown as { wholeTexts: string[] }).wholeTexts))
    .toEqual(expect.arrayContaining([...xAxis.data, xAxis.name, yAxis.name]))
})

test('what an answer draws reaches no other machine, and what it nests too deep ends no window', async () => {
  const asked: string[] = []
  // Notes and stops each request over https. A reload does not remove the route, so it also holds
  // for the tests that follow.
  await page.route('https://*/**', (route) => {
    asked.push(route.request().url())
    return route.abort()
  })
  // Each place gets a name of its own in the address, so a failure shows which one has led to a
  // request.
  const leak = (name: string) => `url(https://elsewhere.example/${name})`
  const init = {
    themeCSS: `svg, g { background: ${leak('css')} }`,
    fontFamily: `x; background: ${leak('font')}`,
  }
  // Three ways in which a diagram can name an address: its settings, the style of a class and a
  // property of a node.
  const diagrams = [
    `%%{init: ${JSON.stringify(init)}}%%\nflowchart TD\n  A[Drawn]`,
    `stateDiagram-v2\n  classDef a background:${leak('class')}\n  B:::a`,
    `flowchart TD\n  C@{ "\\x69mg": "https://elsewhere.example/node", label: "D" }`,
  ]
  const chart = {
    xAxis: { type: 'category', data: ['a'] },
    yAxis: {},
    tooltip: { trigger: 'axis' },
    series: [{ type: 'bar', data: [5], itemStyle: { color: `red;background-image:${leak('chart')}` } }],
  }
  const blocks = [...diagrams.map((code) => ['mermaid', code]), ['chart', JSON.stringify(chart)]]
  const drawn = blocks.map(([language, code]) => `\`\`\`${language}\n${code}\n\`\`\``)
  // The 4000 nested quotes come first. That the text after them appears shows that the page has
  // survived them.
  await say([`${'>'.repeat(4000)} deep`, ...drawn, 'The end'].join('\n\n'))
  await isShown('The end')
  await page.getByText('Drawn').first().waitFor()
  const bars = page.locator('canvas').last()
  // Brings up the tooltip without waiting for the canvas to pass the usual checks.
  await bars.hover({ force: true })
  // The tooltip must be open before the list is checked, so that a request it causes is counted,
  // too.
  await page.getByText('5', { exact: true }).last().waitFor()
  expect(asked).toEqual([])
})

test('an Arabic sentence goes on to the left of a foreign name in it', async () => {
  await say('قال **Elsa** *نعم*')
  // In text that runs to the left, what comes later has the smaller x.
  const leftOf = async (text: string) => (await page.getByText(text, { exact: true }).boundingBox())!.x
  expect(await leftOf('نعم')).toBeLessThan(await leftOf('Elsa'))
})

/** What the keyboard copies, as a kind of data. */
async function copy(kind: string): Promise<string> {
  // The promise is wrapped in an object. Returned by itself it would be awaited here, before the
  // key is pressed, and never resolve.
  const listening = await page.evaluateHandle((kind) => {
    // The window hears the event after the page's handlers on the elements below it, and so reads
    // what they have written. Where they leave the copy to the browser, the text is empty.
    const copied = new Promise<string>((resolve) =>
      window.addEventListener('copy', (event) => resolve(event.clipboardData?.getData(kind) ?? '')),
    )
    return { copied }
  }, kind)
  await page.keyboard.press('Control+c')
  return listening.evaluate(({ copied }) => copied)
}

test('a figure of a table that is copied alone says to spreadsheets of all languages what it is worth', async () => {
  await say('| item | sum | other |\n|---|---|---|\n| a | 12,045 | 3.141 |\n| b | (7.50) | 1.234 |\n')
  // The double click has to select the whole figure with its comma.
  await page.getByRole('cell', { name: '12,045' }).dblclick()
  // The HTML carries the plain value beside the text that is shown, so the comma between thousands
  // cannot be taken for a decimal sign.
  expect(await copy('text/html')).toContain('sdval="12045"')
  expect(await copy('text/plain')).toBe('12,045')
  // Brackets around a sum mean a negative one, so the value becomes -7.5.
  await page.getByRole('cell', { name: '(7.50)' }).dblclick()
  expect(await copy('text/html')).toContain('sdval="-7.5"')
  // Only the spreadsheet's user knows what this one is.
  await page.getByRole('cell', { name: '1.234' }).dblclick()
  // 1.234 could be a little over one or more than a thousand, so no value is given.
  expect(await copy('text/html')).toBe('')
})

test('of several rows of a table all cells are copied, each under its column', async () => {
  await say('| code | amount |\n|---|---|\n| 007<br>$$a^2$$ | 1.50[^1] |\n| 008 | 2.50 |\n\n[^1]: net\n')
  await page.locator('td .katex').waitFor()
  // Near the left edge of the cell, so that the selection begins before its first digit.
  const sourcePosition = { x: 2, y: 10 }
  await page
    .getByRole('cell', { name: '1.50' })
    .dragTo(page.getByRole('cell', { name: '008' }), { sourcePosition })
  // The drag starts in the second column, but the first row comes with its first cell as well.
  // That cell holds a line break and is therefore quoted, and the mark of the footnote is left
  // out.
  expect(await copy('text/plain')).toBe('"007\na^2"\t1.50\n008\t2.50')
  // Within a single cell, the formula alone gives its source, without quotes or tabs.
  await page.evaluate(() => getSelection()?.selectAllChildren(document.querySelector('td .katex-html')!))
  expect(await copy('text/plain')).toBe('a^2')
})

test('tables and formulas keep what they say when they are copied with the text around them', async () => {
  await say(
    'Sold **today** by $$a^2$$:\n\n| code | sum |\n|---|---|\n| 007 | =1+1 |\n\n```sql\nselect 1\n```\n\nLess.[^1]\n\nNo more.\n\n[^1]: Net.\n',
  )
  await isShown('No more.')
  await page.locator('p .katex').last().waitFor()
  await page.evaluate(() =>
    getSelection()?.selectAllChildren([...document.querySelectorAll('.markdown')].at(-1)!),
  )
  const html = await copy('text/html')
  // With SHOTS set to a folder, the HTML is also written there to be looked at. The checks do not
  // depend on it.
  if (process.env.SHOTS) writeFileSync(`${process.env.SHOTS}/copied.html`, html)
  expect(await copy('text/plain')).toContain('Sold today by a^2:\n')
  // The name of the language above the code belongs to the page and not to the text.
  expect(html).not.toContain('>sql<')
  // Both cells must carry an @ in their tag, and the zeros and the equals sign must be unchanged.
  // `[^]*` also runs over line breaks.
  expect(html).toMatch(
    /<strong>today<[^]*<td[^>]*@[^>]*>007<[^]*<td[^>]*@[^>]*>=1\+1<[^]*Less\.<sup[^]*>1<[^]*No more/,
  )

  // From within the formula to within the row.
  await page.evaluate(() => {
    // The selection starts inside the drawn formula, at its last sign.
    const sign = [...document.querySelectorAll('p .katex-html .mord')].at(-1)!
    const cell = [...document.querySelectorAll('.markdown-table td')].findLast(
      (each) => each.textContent === '007',
    )!
    // It ends after the second character of '007'. The copy must still hold the whole formula, the
    // whole row and the header above it.
    getSelection()?.setBaseAndExtent(sign, 0, cell.firstChild!, 2)
  })
  expect(await copy('text/plain')).toBe('a^2:\n\ncode\tsum\n007\t=1+1')
  expect(await copy('text/html')).toContain('a^2:')
})

test('a part of a list keeps its numbers when it is copied, and a part of a code its lines', async () => {
  await say('3. Third\n4. Fourth\n5. Fifth\n\n```sql\nselect 1 -- one\nfrom t\nwhere b\n```\n\nNo more.\n')
  await isShown('No more.')
  const copyFirstTwo = async (lines: string) => {
    await page.evaluate((lines) => {
      // The list and the code both have three entries, so the last three in the page are theirs,
      // and the first two of those are taken.
      const [first, second] = [...document.querySelectorAll(lines)].slice(-3)
      getSelection()?.setBaseAndExtent(first!, 0, second!, 1)
    }, lines)
    return copy('text/html')
  }
  // The number 3 has to be in the copied list itself, or it would begin at 1 again.
  expect(await copyFirstTwo('.markdown ol > li')).toMatch(
    /<ol start="3"><li>Third<[^]*<li>Fourth<\/li><\/ol>/,
  )
  // The two lines have to stay in one block with a line break between them.
  expect(await copyFirstTwo('.markdown .code-line')).toMatch(
    /<pre[^>]*><span[^]*one[^]*\n[^]*from[^]*<\/pre>/,
  )
})

test('tasks that are copied say which of them are done', async () => {
  await say('To do:\n\n- [x] Invoice **17** paid\n- [ ] Invoice **18** paid\n')
  await isShown('To do:')
  await page.evaluate(() => {
    // The last two tasks in the page are the ones just written.
    const [first, last] = [...document.querySelectorAll('.task-list-item')].slice(-2)
    // Begins at the text before the bold number, which is after the box, so the sign for the first
    // task has to be added though its box is not selected.
    getSelection()?.setBaseAndExtent(
      first!.querySelector('strong')!.previousSibling!,
      0,
      last!,
      last!.childNodes.length,
    )
  })
  expect(await copy('text/plain')).toBe('☑ Invoice 17 paid\n☐ Invoice 18 paid')
  expect(await copy('text/html')).toMatch(/☑ Invoice[^]*☐ Invoice/)

  // Together with the question.
  await page.evaluate(() => {
    // The last question in the page, which stands before the answer with the tasks.
    const question = [...document.querySelectorAll('[data-turn] [role=article] .whitespace-pre-wrap')].at(-1)!
    const task = [...document.querySelectorAll('.task-list-item')].at(-1)!
    getSelection()?.setBaseAndExtent(question.firstChild!, 0, task, task.childNodes.length)
  })
  // The question comes first and the open task last, on a line of its own, with anything in
  // between.
  expect(await copy('text/plain')).toMatch(/^Question.*\n[^]*\n☐ Invoice 18 paid$/)
})
