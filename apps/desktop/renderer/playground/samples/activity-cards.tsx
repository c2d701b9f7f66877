/*
 * Shows the activity overlay, held open, with the cards of two tool calls: a completed query with
 * a large JSON result and a failed one. Both calls are turned into cards once, when the module
 * loads, and the component joins the two lists in that order.
 */
import { TooltipProvider } from '@lumet/ui/controls/Tooltip'
import { ActivityCardsOverlay } from '@lumet/ui/overlays/ActivityCardsOverlay'
import { extractOverlayCards } from '@lumet/ui/overlays/activity-data'

/**
 * Row 0 has the long note and true as tags, row 1 a null note and a list. Revenue falls by 7 a
 * row, from 1,250,000 to 1,215,007.
 */
const rows = Array.from({ length: 5000 }, (_, i) => ({
  region: ['North America', 'Europe', 'Asia Pacific'][i % 3],
  revenue: 1_250_000 - i * 7,
  note: i % 4 ? null : 'A longer text that does not fit into its column and must be cut somewhere',
  tags: i % 2 ? ['a', 'b'] : true,
}))

const cards = extractOverlayCards({
  id: '1',
  type: 'tool',
  status: 'completed',
  timestamp: 0,
  toolName: 'mcp__warehouse__query',
  toolInput: { sql: 'SELECT region, revenue, note, tags\nFROM sales.orders', _intent: 'Compare the regions' },
  content: JSON.stringify(rows),
})

/**
 * Unlike the call above, the input holds no SQL text, and the failure text stands in both content
 * and error.
 */
const failed = extractOverlayCards({
  id: '2',
  type: 'tool',
  status: 'error',
  timestamp: 0,
  toolName: 'mcp__warehouse__query',
  toolInput: { table: 'orders', limit: 5 },
  content: 'relation "orders" does not exist',
  error: 'relation "orders" does not exist',
})

/** Covers the whole window, as it does in the app. */
export default function ActivityCards() {
  return (
    <TooltipProvider>
      <ActivityCardsOverlay
        isOpen
        onClose={() => {}}
        title="Query the warehouse"
        cards={[...cards, ...failed]}
      />
    </TooltipProvider>
  )
}
