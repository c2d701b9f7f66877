/*
 * Follows spoken words from the Dictate button to the composer, in the whole app, with a speech
 * service of the test's own and a browser whose microphone is fake. A single window goes through
 * all the steps: recordings, a refusal with a second try, a live model, leaving the page, a lost
 * microphone and switching the feature off. The steps build on each other, since text from earlier
 * ones stays in the composer and is counted later.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { delimiter, join } from 'node:path'
import { expect, test } from 'vitest'
import { startSpeechService } from '../../../tests/speech-service'
import { startWholeApp } from '../../../tests/whole-app'
import { findBrowser } from '../shell/find-browser'

/** The app finds this browser first: its microphone beeps. */
function installBeepingBrowser(): void {
  const folder = join(homedir(), 'bin')
  // The real browser is looked up while PATH is still unchanged; looked up later, the script could
  // find and start itself.
  const script = `#!/bin/sh\nexec "${findBrowser()}" --use-fake-device-for-media-stream "$@"\n`
  mkdirSync(folder)
  writeFileSync(join(folder, 'chromium'), script, { mode: 0o755 })
  process.env.PATH = `${folder}${delimiter}${process.env.PATH}`
}

const SEND_IS_OFF = `document.querySelector('button[aria-label="Send message"]').disabled`

test('what one says ends up in the composer', async () => {
  const speech = await startSpeechService()
  // These have to be in place before the app starts, as does the changed PATH.
  Object.assign(process.env, { VANTREL_API_KEY: 'key', VANTREL_PROXY_BASE_URL: speech.baseUrl })
  installBeepingBrowser()
  const app = await startWholeApp()
  const window = app.shell.windows()[0]!
  const press = async (label: string) => {
    const button = `button[aria-label="${label}"]`
    // The button is awaited first, because which buttons exist depends on the state that the
    // dictation is in.
    await app.until(window, `!!document.querySelector('${button}')`)
    await app.click(window, button)
  }
  await app.until(window, `typeof desktopApi === 'object'`)
  await app.evaluate(window, `desktopApi.deferSetup()`)

  // The second time, it is a word of its own.
  for (const text of ['A whole recording.', 'recording. A whole recording.']) {
    await press('Dictate')
    await app.until(window, `document.body.innerText.includes('Listening')`)
    await new Promise((resolve) => setTimeout(resolve, 1000))
    // Return ends the recording here; it does not send the message, which stays blocked until the
    // text has arrived.
    app.press('Return')
    // Who sends now would leave behind what was said.
    expect(await app.evaluate(window, SEND_IS_OFF)).toBe(true)
    await app.until(window, `document.body.innerText.includes('${text}')`)
    await app.until(window, `!${SEND_IS_OFF}`)
  }

  // Nobody has to say it all again because the service was away.
  speech.refusal = { status: 400, body: 'away' }
  await press('Dictate')
  await app.until(window, `document.body.innerText.includes('Listening')`)
  await new Promise((resolve) => setTimeout(resolve, 1000))
  app.press('Return')
  await app.until(window, `document.body.innerText.includes('Dictation failed')`)
  // The service works again before the toast's button is clicked, so the second try succeeds with
  // the recording that was kept; Dictate is not pressed again.
  speech.refusal = undefined
  await app.click(window, '[data-sonner-toast] [data-action]')
  // Three occurrences split the text into four parts: two come from the loop above and the third
  // from the recording that was first refused.
  await app.until(window, `document.body.innerText.split('A whole recording.').length === 4`)

  await app.evaluate(window, `desktopApi.setVoiceModel('tolmi-asr-realtime')`)
  await press('Dictate')
  // With this model the words show up while the recording still runs, so nothing presses Return
  // before them.
  await app.until(window, `document.body.innerText.includes('word 2 word 4')`)
  await press('Discard dictation')
  await app.until(window, `!document.body.innerText.includes('word 2')`)
  await app.until(window, `document.activeElement.matches('[data-tutorial=chat-input]')`)

  // Who goes elsewhere finds what was said until then.
  const open = (name: string) =>
    app.evaluate(
      window,
      `[...document.querySelectorAll('button')].find((each) => each.textContent.trim() === '${name}').click()`,
    )
  await press('Dictate')
  await app.until(window, `document.body.innerText.includes('word 2 word 4')`)
  await open('Semantic layer')
  await app.until(window, `document.body.innerText.includes('Ontology')`)
  await open('New chat')
  await app.until(
    window,
    `document.querySelector('[data-tutorial=chat-input]').textContent.includes('word 2 word 4')`,
  )

  // The wrapper keeps the stream that the page opens, so that the test can reach its track.
  // Without bind, the browser would reject the call for its wrong receiver. The braces keep the
  // constant local to this one evaluation.
  await app.evaluate(
    window,
    `{
      const open = navigator.mediaDevices.getUserMedia.bind(navigator.mediaDevices)
      navigator.mediaDevices.getUserMedia = async (wish) => (window.microphone = await open(wish))
    }`,
  )
  await press('Dictate')
  await app.until(window, `'microphone' in window`)
  // The event is sent by hand, as if the device had gone away; the page has to offer Dictate
  // again.
  await app.evaluate(window, `microphone.getTracks()[0].dispatchEvent(new Event('ended'))`)
  await app.until(window, `!!document.querySelector('button[aria-label="Dictate"]')`)

  await app.evaluate(window, `desktopApi.setVoiceEnabled(false)`)
  // The server still runs at this point: the setting alone turns the address into null.
  expect(await app.evaluate(window, `desktopApi.getVoiceStreamUrl()`)).toBeNull()
  await app.end()
  speech.close()
})
