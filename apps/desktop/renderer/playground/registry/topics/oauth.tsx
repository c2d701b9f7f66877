import { generateCallbackPage } from '@lumet/shared/oauth/callback-page'
import { useMemo } from 'react'
import { entry } from '../entry'

interface OAuthCallbackPreviewProps {
  isSuccess: boolean
  errorDetail?: string
}

function OAuthCallbackPreview({ isSuccess, errorDetail }: OAuthCallbackPreviewProps) {
  const page = useMemo(() => {
    const title = isSuccess ? 'Authorization Complete' : 'Authorization Failed'
    // Its script would close the window.
    return generateCallbackPage({ title, isSuccess, errorDetail }).replace(/<script[^]*?<\/script>/g, '')
  }, [isSuccess, errorDetail])
  return <iframe title="OAuth Callback Preview" srcDoc={page} sandbox="" className="size-full" />
}

const failure = (name: string, errorDetail?: string) => ({ name, props: { isSuccess: false, errorDetail } })

export const oauthComponents = [
  entry({
    id: 'oauth-callback',
    name: 'OAuth Callback Page',
    category: 'OAuth',
    description: 'What the browser shows after a sign-in',
    component: OAuthCallbackPreview,
    layout: 'full',
    props: [
      { name: 'isSuccess', control: { type: 'boolean' }, defaultValue: true },
      {
        name: 'errorDetail',
        description: 'Shown after a failure only',
        control: { type: 'string', placeholder: 'Error message' },
        defaultValue: '',
      },
    ],
    variants: [
      { name: 'Success', props: { isSuccess: true } },
      failure('Error - Access Denied', 'The user denied the authorization request.'),
      failure('Error - Expired Token', 'The authorization code has expired.'),
      failure('Error - Generic'),
    ],
  }),
]
