/*
 * Scripts a support case about a double charge as a list of completed steps, with a written answer
 * to go with it. The steps run from reading the complaint through looking up the customer and the
 * invoices to the ticket, the refund and the draft reply. The shared step helpers build the
 * entries, and this module supplies their content.
 */
import type { ResponseContent } from '@lumet/ui/chat/turn-types'
import text from '../../texts/customer-support.md?raw'
import { ask, completed, run } from './steps'

/**
 * Fixes the source and the tool name, so the steps of one service can't differ in them; only the
 * shown name, the intent and the arguments vary.
 */
const gmail = (displayName: string, intent: string, args: Record<string, unknown>) =>
  ask('Gmail', 'api_gmail', displayName, intent, args)
const stripe = (displayName: string, intent: string, args: Record<string, unknown>) =>
  ask('Stripe', 'api_stripe', displayName, intent, args)

/**
 * Each entry pairs a number with a step, and the numbers fall from 60 to 5 down the list, so a new
 * step needs one between its neighbours. The details tell one story and must be changed together:
 * customer 42 has invoices 1041 and 1042 for the same month, the refund names charge 'ch_1042' as
 * the duplicate, and the address in the searches is the one the draft goes to.
 */
export const customerSupportActivities = completed('support', [
  [
    60,
    gmail('Read Email', 'Reading customer complaint email about billing issue', {
      path: '/gmail/v1/users/me/messages/18f2',
      method: 'GET',
    }),
  ],
  [
    55,
    stripe('Search Customer', 'Looking up customer account and subscription details', {
      path: '/v1/customers/search',
      method: 'GET',
      query: { query: "email:'ada@example.com'" },
    }),
  ],
  [
    50,
    stripe('Get Subscription', 'Fetching detailed subscription information', {
      path: '/v1/subscriptions/sub_42',
      method: 'GET',
    }),
  ],
  [
    45,
    stripe('List Invoices', 'Retrieving recent invoices to verify billing issue', {
      path: '/v1/invoices',
      method: 'GET',
      query: { customer: 'cus_42', limit: 5 },
    }),
  ],
  [
    40,
    run(
      'PostgreSQL',
      `psql -c "SELECT * FROM customers WHERE email = 'ada@example.com'"`,
      'Querying customer account data from database',
    ),
  ],
  [
    35,
    ask(
      'Sentry',
      'sentry_search_issues',
      'Search Issues',
      'Checking for any errors affecting this customer',
      { query: 'is:unresolved user.email:ada@example.com' },
    ),
  ],
  [
    30,
    ask(
      'ClickUp',
      'clickup_create_task',
      'Create Task',
      'Creating support ticket for tracking and follow-up',
      {
        list_id: '901',
        name: 'Ada was charged twice',
        description: 'Invoices 1041 and 1042 are for the same month',
        priority: 2,
      },
    ),
  ],
  [
    25,
    ask(
      'Slack',
      'slack_send_message',
      'Send Message',
      'Escalating to billing engineering team for investigation',
      { channel: '#billing', text: 'Invoice 1042 doubles 1041, who can look at it?' },
    ),
  ],
  [
    15,
    stripe('Create Refund', 'Processing refund for the duplicate charge', {
      path: '/v1/refunds',
      method: 'POST',
      body: { charge: 'ch_1042', reason: 'duplicate' },
    }),
  ],
  [
    5,
    gmail('Create Draft', 'Drafting apology and resolution email to customer', {
      path: '/gmail/v1/users/me/drafts',
      method: 'POST',
      body: {
        to: 'ada@example.com',
        subject: 'Your invoice',
        text: 'We are sorry: you were charged twice. The second charge is refunded.',
      },
    }),
  ],
])

/**
 * The text is complete from the start, hence not streaming.
 */
export const customerSupportResponse: ResponseContent = { text, isStreaming: false }
