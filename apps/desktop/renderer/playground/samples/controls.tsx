/*
 * Lays out the basic controls in titled rows: buttons by variant, state and size, then fields,
 * switches, keys and shadows. The controls hold their own state, since they are given default
 * values rather than controlled ones. The source text of this module is also sample data: the code
 * preview shows it, and the diff sample edits it by searching for exact strings, so a change of
 * wording or formatting here can alter both.
 */
import { Button } from '@lumet/ui/controls/Button'
import { Input } from '@lumet/ui/controls/Input'
import { Kbd, KbdGroup } from '@lumet/ui/controls/Kbd'
import { Label } from '@lumet/ui/controls/Label'
import { Spinner } from '@lumet/ui/controls/Spinner'
import { Switch } from '@lumet/ui/controls/Switch'
import { Textarea } from '@lumet/ui/controls/Textarea'
import { Tooltip, TooltipContent, TooltipProvider, TooltipTrigger } from '@lumet/ui/controls/Tooltip'
import { Database, Plus } from 'lucide-react'
import type { ReactNode } from 'react'

/**
 * Drives the first two rows, so a new entry appears both enabled and disabled. The const assertion
 * keeps the entries as literal types, which the variant prop can be checked against; a plain array
 * would widen them to string. The diff sample looks for the second and third entry exactly as
 * written here, quotes and comma included.
 */
const VARIANTS = ['default', 'secondary', 'outline', 'ghost', 'destructive', 'link'] as const

/**
 * Puts a title in a fixed column of 7rem and lets the children wrap in the rest, so the titles of
 * the rows line up whatever they contain.
 */
function Row({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section className="grid grid-cols-[7rem_1fr] items-start gap-4">
      <h2 className="pt-1.5 text-xs text-muted-foreground">{title}</h2>
      <div className="flex flex-wrap items-center gap-3">{children}</div>
    </section>
  )
}

/**
 * Buttons with just an icon carry an aria-label, as they have no text to be named by, and the host
 * label is tied to its input by the shared id "host". The tooltip is forced open so that it shows
 * without hovering. The shadow names are written out in full and used both as class and as
 * caption.
 */
export default function Controls() {
  // The diff sample replaces the first opening tag of the provider below, so giving it props here
  // would leave that search without a match.
  return (
    <TooltipProvider>
      <main className="flex flex-col gap-6 p-8">
        <Row title="Button">
          {VARIANTS.map((variant) => (
            <Button key={variant} variant={variant}>
              <Database />
              {variant}
            </Button>
          ))}
        </Row>
        <Row title="Disabled">
          {VARIANTS.map((variant) => (
            <Button key={variant} variant={variant} disabled>
              {variant}
            </Button>
          ))}
        </Row>
        <Row title="Sizes">
          <Button size="sm">Small</Button>
          <Button>Default</Button>
          <Button size="lg">Large</Button>
          <Button size="icon" variant="outline" aria-label="Add">
            <Plus />
          </Button>
          <Button size="icon-sm" variant="ghost" aria-label="Add">
            <Plus />
          </Button>
          <Button disabled>
            <Spinner /> Saving…
          </Button>
        </Row>
        <Row title="Fields">
          <div className="flex w-64 flex-col gap-1.5">
            <Label htmlFor="host">Host</Label>
            <Input id="host" placeholder="warehouse.example.com" />
          </div>
          <Input className="w-48 self-end" defaultValue="Disabled" disabled />
          <Input className="w-48 self-end" defaultValue="Not a port" aria-invalid />
          <Textarea className="w-64" defaultValue={'Two lines\nof text'} />
        </Row>
        <Row title="Switch">
          <Switch aria-label="Off" />
          <Switch aria-label="On" defaultChecked />
          <Switch aria-label="Disabled" disabled />
          <Switch aria-label="Disabled, on" disabled defaultChecked />
        </Row>
        <Row title="Keys">
          <KbdGroup>
            <Kbd>Ctrl</Kbd>
            <Kbd>K</Kbd>
          </KbdGroup>
          <Tooltip open>
            <TooltipTrigger asChild>
              <Button variant="outline">With a tooltip</Button>
            </TooltipTrigger>
            <TooltipContent side="right">
              New chat <Kbd>N</Kbd>
            </TooltipContent>
          </Tooltip>
        </Row>
        <Row title="Shadows">
          {[
            'shadow-xs',
            'shadow-thin',
            'shadow-minimal',
            'shadow-middle',
            'shadow-strong',
            'shadow-modal-small',
            'shadow-panel-focused',
            'shadow-tinted',
            'shadow-bottom-border',
            'popover-styled',
          ].map((name) => (
            <div key={name} className={`grid h-16 w-36 place-items-center rounded-lg text-xs ${name}`}>
              <span>{name}</span>
            </div>
          ))}
        </Row>
      </main>
    </TooltipProvider>
  )
}
