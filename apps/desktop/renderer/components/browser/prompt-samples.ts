/**
 * Pairs a short label with the full request it stands for. The list is readonly to TypeScript, so
 * code that wants another order has to copy it first.
 */
export interface BrowserPromptSample {
  short: string
  full: string
}

export const EMPTY_STATE_PROMPT_SAMPLES: readonly BrowserPromptSample[] = [
  {
    short: 'Compare prices',
    full: 'Open the price pages of our three largest competitors in the browser and put their plans side by side in a table.',
  },
  {
    short: 'Read a report',
    full: 'Open the web page that I name next in the browser and sum up the figures that matter for our sales.',
  },
  {
    short: 'Fill in a form',
    full: 'Help me fill in the form that is open in the browser. Ask me for what you don’t know, and let me send it myself.',
  },
]
