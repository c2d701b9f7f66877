/*
 * Demonstrates slash commands and skill mentions in two playground entries. The first keeps one
 * list of active commands and hands it to two copies of the menu, one opened by a button and one
 * permanently visible, so a choice in either shows in both. The composer below them sits in its
 * own chat provider and is not connected to that list. The second wires a plain text area to the
 * mention menu: typing feeds the text and caret to a hook, and picking a skill writes the hook's
 * text back.
 */
import { Button } from '@lumet/ui/controls/Button'
import { InlineCode } from '@lumet/ui/markdown/InlineCode'
import { SquareSlash, X } from 'lucide-react'
import { useState, type ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { FreeFormInput } from '@/components/composer/FreeFormInput'
import { InlineSkillMention } from '@/playground/parts/composer/skill-menu/InlineSkillMention'
import { useInlineSkillMention } from '@/playground/parts/composer/skill-menu/use-inline-skill-mention'
import {
  DEFAULT_SLASH_COMMANDS,
  type SlashCommandId,
} from '@/playground/parts/composer/slash-menu/default-slash-commands'
import { SlashCommandMenu } from '@/playground/parts/composer/slash-menu/SlashCommandMenu'
import { useAutoGrow } from '@/playground/parts/composer/use-auto-grow'
import { ChatProvider } from '@/contexts/chat-context'
import { NEW_SESSION_DRAFT_ID } from '@/atoms/page-cells'
import { mockSkills } from '../../mock-records'
import { PlaygroundAppShellProvider } from '../../PlaygroundAppShellProvider'
import { entry } from '../entry'

/** The menu behind a button and always open, beside the composer, which has one of its own. */
function SlashCommandDemo() {
  const { t } = useTranslation()
  const [active, setActive] = useState<SlashCommandId[]>([])
  const [isOpen, setOpen] = useState(false)
  // Adds the command if it is absent and removes it if present, working from the latest state
  // through the updater function. Selecting A, then B, then A again gives [A], [A, B] and [B], so
  // the buttons above the menus appear in order of activation. It also closes the button's menu,
  // whichever control called it.
  const toggle = (id: SlashCommandId) => {
    setActive((ids) => (ids.includes(id) ? ids.filter((each) => each !== id) : [...ids, id]))
    setOpen(false)
  }
  // Shared by both menus so that their commands, check marks and handler cannot drift apart.
  const menu = { commands: DEFAULT_SLASH_COMMANDS, activeCommands: active, onSelect: toggle }
  return (
    <div className="flex h-full flex-col gap-4 p-6 text-sm">
      <header>
        <h3 className="font-medium">Slash Command Menu Demo</h3>
        <p className="text-muted-foreground">
          Type <InlineCode>/</InlineCode> to trigger inline autocomplete in the real input component, or click
          the button to open the standalone menu. Active commands in the standalone menu show a checkmark.
        </p>
      </header>
      <div className="flex flex-wrap items-center gap-2 empty:hidden">
        {active.length > 0 && 'Standalone menu active:'}
        {active.map((id) => {
          // The assertion holds because ids enter the state only through menus fed with this same
          // table. Giving a menu other commands would break that, and destructuring a missing
          // result would throw. The icon is renamed with a capital since JSX reads lower-case tags
          // as plain elements.
          const { icon: Icon, labelKey } = DEFAULT_SLASH_COMMANDS.find((command) => command.id === id)!
          return (
            <Button key={id} size="sm" variant="secondary" onClick={() => toggle(id)}>
              <Icon /> {t(labelKey)} <X />
            </Button>
          )
        })}
      </div>
      <div className="grid min-h-0 flex-1 grid-cols-2 items-start gap-6">
        <div className="relative">
          <Caption>Button Menu (with filter input)</Caption>
          <Button size="sm" variant="outline" aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
            <SquareSlash /> Commands
          </Button>
          {isOpen && (
            <SlashCommandMenu
              {...menu}
              showFilter
              className="absolute top-full left-0 z-floating-menu mt-1 w-60"
            />
          )}
        </div>
        <div>
          <Caption>Static Menu (no filter)</Caption>
          <SlashCommandMenu {...menu} />
        </div>
      </div>
      <ChatProvider
        sessionId={NEW_SESSION_DRAFT_ID}
        sendMessage={noop}
        followUps={noFollowUps}
        placeholder="Type / to see commands..."
      >
        <div>
          <Caption>Real FreeFormInput (type / in the input)</Caption>
          <div className="rounded-[16px] bg-input shadow-middle">
            <FreeFormInput />
          </div>
        </div>
      </ChatProvider>
    </div>
  )
}

const Caption = ({ children }: { children: ReactNode }) => (
  <h4 className="mb-2 text-xs text-muted-foreground">{children}</h4>
)

/**
 * Lets the composer be used without a session behind it: sending goes nowhere.
 */
const noop = () => {}
/**
 * Kept outside the component so that the provider receives the same object on every render.
 */
const noFollowUps = { items: [], show: noop }

/** A field that is not the composer, with its menu of skills. */
function SkillMentionDemo({ placeholder }: { placeholder: string }) {
  const [text, setText] = useState('')
  // The hook's ref is also passed to the mention hook and to the text area, so sizing and mention
  // handling work on the same element.
  const { ref, adjustHeight } = useAutoGrow({ maxHeight: 200 })
  const menu = useInlineSkillMention(ref, mockSkills)
  return (
    <div className="w-80">
      <textarea
        ref={ref}
        value={text}
        aria-label="Plain text"
        placeholder={placeholder}
        className="w-full resize-none rounded-md border bg-input p-2 text-sm"
        onChange={({ currentTarget: { value, selectionStart } }) => {
          // By the time of a change event the element already holds the new text, so the height
          // can be adjusted before React renders again.
          setText(value)
          adjustHeight()
          // The caret matters as well as the text, since a mention may be typed in the middle:
          // after "Hi @" with the caret at the end, the offset passed is 4.
          menu.handleInputChange(value, selectionStart)
        }}
      />
      <InlineSkillMention menu={menu} onSelect={(slug) => setText(menu.pick(slug))} />
    </div>
  )
}

/**
 * Both demos are wrapped in the playground's shell provider, which supplies the app context around
 * them.
 */
export const slashCommandComponents = [
  entry({
    id: 'slash-command-demo',
    name: 'Slash Command Demo',
    category: 'Chat Inputs',
    description: 'Interactive demo showing both button-triggered and inline slash command menus',
    component: SlashCommandDemo,
    wrapper: PlaygroundAppShellProvider,
    layout: 'full',
  }),
  entry({
    id: 'inline-skill-mention',
    name: 'InlineSkillMention',
    category: 'Chat Parts',
    description: 'Skills to mention in a plain field',
    component: SkillMentionDemo,
    wrapper: PlaygroundAppShellProvider,
    props: [{ name: 'placeholder', control: { type: 'string' }, defaultValue: 'Type @ for a skill' }],
  }),
]
