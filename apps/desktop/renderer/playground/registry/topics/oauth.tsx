/*
 * Previews the page that a browser shows after an OAuth redirect. The shared generator makes the
 * HTML from the outcome and an optional detail, the scripts are cut out, and the rest is shown in
 * a frame of its own, so that its styles and the playground's don't mix.
 */
import { generateCallbackPage } from '@lumet/shared/oauth/callback-page'
import { useMemo } from 'react'
import { entry } from '../entry'
import { choice, flag, text } from '../prop-controls'

interface OAuthCallbackPreviewProps {
  isSuccess: boolean
  errorDetail?: string
  /** Where the sign-in began. The page is the same for both. */
  appType: 'desktop' | 'terminal'
}

function OAuthCallbackPreview({ isSuccess, errorDetail }: OAuthCallbackPreviewProps) {
  // `[^]` matches line breaks too, so scripts of several lines are caught. The lazy `*?` stops at
  // the nearest closing tag; a greedy one would also swallow the markup between two scripts. The
  // page is made anew only when one of the two props it depends on changes.
  const page = useMemo(() => {
    const title = isSuccess ? 'Authorization Complete' : 'Authorization Failed'
    // Its script would close the window.
    return generateCallbackPage({ title, isSuccess, errorDetail }).replace(/<script[^]*?<\/script>/g, '')
  }, [isSuccess, errorDetail])
  return <iframe title="OAuth Callback Preview" srcDoc={page} sandbox="" className="size-full" />
}

/**
 * Makes a variant of the failed page. The generic one gives no detail and takes the default.
 */
const failure = (name: string, errorDetail = '') => ({ name, props: { isSuccess: false, errorDetail } })

export const oauthComponents = [
  entry({
    id: 'oauth-callback',
    name: 'OAuth Callback Page',
    category: 'OAuth',
    description: 'Page shown in browser after OAuth authorization redirect',
    component: OAuthCallbackPreview,
    layout: 'full',
    props: [
      flag('isSuccess', 'Whether authorization was successful', true),
      choice('appType', 'Where the sign-in began: the desktop app or a terminal', 'desktop', {
        'Desktop App': 'desktop',
        Terminal: 'terminal',
      }),
      text('errorDetail', 'Error message (only shown when isSuccess is false)', '', 'Error message'),
    ],
    variants: [
      { name: 'Success', props: { isSuccess: true } },
      failure('Error - Access Denied', 'The user denied the authorization request.'),
      failure('Error - Invalid Scope', 'The requested scope is invalid or unknown.'),
      failure('Error - Server Error', 'The authorization server encountered an unexpected condition.'),
      failure('Error - Expired Token', 'The authorization code has expired.'),
      failure('Error - Generic'),
    ],
  }),
]
