/*
 * Puts four messaging previews into the playground: the settings page, the pairing code dialog,
 * the WhatsApp connect dialog and the session submenu. Each goes through `entry` with its
 * component, the controls for its props with their default values, and named variants that are
 * ready sets of props. The variants of the pairing dialog are built by `pairing`, while the
 * connect dialog gets both its select options and its variants from the `PHASES` table, so the two
 * lists can't drift apart. Sample values that the controls and the variants both need are held in
 * constants above the list.
 */
import {
  MessagingSettingsPagePreview,
  MessagingSubmenuPreview,
  PairingCodeDialogPreview,
  WhatsAppConnectDialogPreview,
  type PairingCodeDialogPreviewProps,
  type WhatsAppConnectDialogPreviewProps,
} from '../../messaging-previews'
import { entry } from '../entry'

/**
 * Serves as default value and placeholder of the `code` control and as the code in the variants
 * that show one. It is a string because a code is text to display: as a number it would lose any
 * leading zero. Keep it at six digits, the length that the dialog's descriptions give.
 */
const CODE = '730586'

/**
 * Builds a full set of pairing props, so each variant states all five values itself. That matters
 * for `botUsername`, whose control defaults to 'playground_bot': the WhatsApp variant leaves the
 * argument out and so explicitly carries the parameter default instead of the Telegram bot's name.
 * The last two parameters are both strings, so the compiler won't notice if they are swapped. A
 * caller that wants an error must fill the place of `botUsername` first, as the rate-limited
 * variant does.
 */
const pairing = (
  platform: PairingCodeDialogPreviewProps['platform'],
  code: string,
  expiresInSeconds: number,
  botUsername = '',
  error = '',
): PairingCodeDialogPreviewProps => ({ platform, code, expiresInSeconds, botUsername, error })

/**
 * The labels of the phases, keyed by the dialog's own `phase` type. A phase added to that type
 * stops this from compiling until it has a label here, and a key that is no phase is refused too.
 * The order of the keys is also the order of the select options and of the variants, since string
 * keys like these are enumerated as they were written. The entry `show_qr`, for example, becomes
 * the option with label 'Show QR' and value 'show_qr'.
 */
const PHASES: Record<WhatsAppConnectDialogPreviewProps['phase'], string> = {
  idle: 'Idle',
  starting: 'Starting',
  show_qr: 'Show QR',
  connected: 'Connected',
  error: 'Error',
}
/**
 * Both the default of the `errorMessage` control and the text of the error variant, so choosing
 * the error phase by hand or by variant gives the same message.
 */
const TIMED_OUT = 'Pairing failed: connection timed out'

/**
 * In the pairing entry `expiresInSeconds` has two special values: -1 hides the timer, which is why
 * the control's minimum lies below zero, and 0 is a code that has run out. The expired variant
 * therefore keeps its code and passes 0, while the loading and rate-limited ones pass -1. In the
 * connect entry the cast is needed because `Object.keys` returns plain strings. It holds since
 * `PHASES` is written with the phases as its only keys. Of the five variants made there, only
 * 'error' carries `TIMED_OUT`.
 */
export const messagingComponents = [
  entry({
    id: 'messaging-settings-page',
    name: 'Messaging Settings Page',
    category: 'Messaging',
    description: 'Telegram + WhatsApp settings page with inline bindings',
    component: MessagingSettingsPagePreview,
    layout: 'full',
    props: [
      {
        name: 'telegramConnected',
        description: 'Whether the Telegram bot is connected',
        control: { type: 'boolean' },
        defaultValue: false,
      },
      {
        name: 'whatsappConnected',
        description: 'Whether the WhatsApp adapter is connected',
        control: { type: 'boolean' },
        defaultValue: false,
      },
      {
        name: 'bindings',
        description: 'Bindings preset to show in the table',
        control: {
          type: 'select',
          options: [
            { label: 'None', value: 'none' },
            { label: 'One binding', value: 'one' },
            { label: 'Many bindings', value: 'many' },
          ],
        },
        defaultValue: 'none',
      },
    ],
    variants: [
      {
        name: 'Both disconnected',
        props: { telegramConnected: false, whatsappConnected: false, bindings: 'none' },
      },
      {
        name: 'Telegram only',
        props: { telegramConnected: true, whatsappConnected: false, bindings: 'none' },
      },
      {
        name: 'Both connected, no bindings',
        props: { telegramConnected: true, whatsappConnected: true, bindings: 'none' },
      },
      {
        name: 'Both connected, 3 bindings',
        props: { telegramConnected: true, whatsappConnected: true, bindings: 'many' },
      },
    ],
  }),
  entry({
    id: 'messaging-pairing-code-dialog',
    name: 'Pairing Code Dialog',
    category: 'Messaging',
    description: '6-digit pairing code modal (Telegram + WhatsApp)',
    component: PairingCodeDialogPreview,
    props: [
      {
        name: 'platform',
        description: 'Messaging platform',
        control: {
          type: 'select',
          options: [
            { label: 'Telegram', value: 'telegram' },
            { label: 'WhatsApp', value: 'whatsapp' },
          ],
        },
        defaultValue: 'telegram',
      },
      {
        name: 'code',
        description: '6-digit pairing code (empty → "generating" state)',
        control: { type: 'string', placeholder: CODE },
        defaultValue: CODE,
      },
      {
        name: 'expiresInSeconds',
        description: 'Seconds remaining until the code expires (-1 to hide the timer)',
        control: { type: 'number', min: -1, max: 600, step: 1 },
        defaultValue: 300,
      },
      {
        name: 'botUsername',
        description: 'Telegram bot username (enables the "Open bot" link)',
        control: { type: 'string', placeholder: 'my_bot' },
        defaultValue: 'playground_bot',
      },
      {
        name: 'error',
        description: 'Error text to show in place of the code',
        control: { type: 'string', placeholder: '' },
        defaultValue: '',
      },
    ],
    variants: [
      { name: 'Telegram with bot link', props: pairing('telegram', CODE, 300, 'playground_bot') },
      { name: 'WhatsApp', props: pairing('whatsapp', CODE, 300) },
      { name: 'Loading (no code)', props: pairing('telegram', '', -1) },
      {
        name: 'Error: rate limited',
        props: pairing(
          'telegram',
          '',
          -1,
          '',
          'Too many pairing code requests. Please wait a moment and try again.',
        ),
      },
      { name: 'Expired', props: pairing('telegram', CODE, 0, 'playground_bot') },
    ],
  }),
  entry({
    id: 'messaging-whatsapp-connect-dialog',
    name: 'WhatsApp Connect Dialog',
    category: 'Messaging',
    description: 'Links a WhatsApp account by a QR code, phase by phase',
    component: WhatsAppConnectDialogPreview,
    props: [
      {
        name: 'phase',
        description: 'Internal phase of the connect dialog',
        control: {
          type: 'select',
          options: Object.entries(PHASES).map(([value, label]) => ({ label, value })),
        },
        defaultValue: 'show_qr',
      },
      {
        name: 'errorMessage',
        description: 'Error text (only used when phase = "error")',
        control: { type: 'string', placeholder: 'Pairing failed: ...' },
        defaultValue: TIMED_OUT,
      },
    ],
    variants: (Object.keys(PHASES) as (keyof typeof PHASES)[]).map((phase) => ({
      name: PHASES[phase],
      props: { phase, errorMessage: phase === 'error' ? TIMED_OUT : '' },
    })),
  }),
  entry({
    id: 'messaging-submenu',
    name: 'Messaging Submenu',
    category: 'Messaging',
    description: 'Session menu → Connect Messaging submenu (Telegram / WhatsApp)',
    component: MessagingSubmenuPreview,
    layout: 'top',
    previewOverflow: 'visible',
    props: [
      {
        name: 'telegramConnected',
        description: 'Whether the Telegram bot is connected (changes flow)',
        control: { type: 'boolean' },
        defaultValue: true,
      },
      {
        name: 'whatsappConnected',
        description: 'Whether the WhatsApp adapter is connected (changes flow)',
        control: { type: 'boolean' },
        defaultValue: true,
      },
    ],
    variants: [
      { name: 'Both connected', props: { telegramConnected: true, whatsappConnected: true } },
      { name: 'Nothing connected', props: { telegramConnected: false, whatsappConnected: false } },
      { name: 'WhatsApp only', props: { telegramConnected: false, whatsappConnected: true } },
    ],
  }),
]
