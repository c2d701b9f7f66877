/*
 * Renders one fixed answer in the full Markdown mode, inside the tooltip provider, to show how
 * headings, links, a table, code, nested and task lists, a quote and a rule look together.
 */
import { TooltipProvider } from '@lumet/ui/controls/Tooltip'
import { Markdown } from '@lumet/ui/markdown/Markdown'

/**
 * The backslashes keep the backticks from ending the template literal. The indentation of the two
 * bullets under the second step is part of the Markdown and makes them a nested list.
 */
const TEXT = `# Revenue in March

The three regions together made **1.9 million**, *a little more* than in February. See [the query](sql/revenue.sql:12) and [the notes](https://example.test/notes).

## By region

| Region | Revenue | Change | Comment |
|---|---:|---:|---|
| North | 1,250,000 | +12.4 % | Mostly renewals<br>and two new customers |
| Asia Pacific | 480,000 | −3.2 % | \`orders.region\` was empty for two days |

\`\`\`sql
select region, sum(amount) as revenue
from orders
where ordered_at >= date '2025-03-01' -- only March
group by region
order by revenue desc
\`\`\`

### What I would do next

1. Check the two days without a region
2. Compare with the plan:
   - by quarter
   - by salesperson

- [x] Revenue per region
- [ ] Forecast

> The numbers of the last three days
> may still change.

---

Shall I go on with the forecast?`

export default function MarkdownSample() {
  return (
    <TooltipProvider>
      <main className="mx-auto max-w-[760px] p-8">
        <Markdown mode="full">{TEXT}</Markdown>
      </main>
    </TooltipProvider>
  )
}
