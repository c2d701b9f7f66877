/*
 * Checks the guesses that service-from-url makes from a URL, with one row for each case: the
 * function, the URL and the expected service.
 */
import { expect, test } from 'vitest'
import {
  inferGoogleServiceFromUrl,
  inferMicrosoftServiceFromUrl,
  inferSlackServiceFromUrl,
} from './service-from-url'

// Undefined is expected for a look-alike host, for text that is no URL and for a Graph path that
// names no known service.
test.each([
  [inferGoogleServiceFromUrl, 'https://sheets.googleapis.com/v4', 'sheets'],
  [inferGoogleServiceFromUrl, 'https://www.googleapis.com/v4/spreadsheets/x', 'sheets'],
  [inferGoogleServiceFromUrl, 'https://googleapis.com.evil/gmail/', undefined],
  [inferSlackServiceFromUrl, 'https://slack.com/api', 'full'],
  [inferSlackServiceFromUrl, 'not a url', undefined],
  [inferMicrosoftServiceFromUrl, 'https://graph.microsoft.com/v1.0/sites/a/drives', 'onedrive'],
  [inferMicrosoftServiceFromUrl, 'https://graph.microsoft.com/v1.0/users', undefined],
  [inferMicrosoftServiceFromUrl, 'https://outlook.office365.com/api', 'outlook'],
])('%o knows the service of %s', (infer, url, service) => {
  expect(infer(url)).toBe(service)
})
