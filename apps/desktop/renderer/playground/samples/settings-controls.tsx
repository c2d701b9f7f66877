/*
 * Lays out the settings controls on one page: as rows of a card, as choices and as stacked fields.
 * Four pieces of state feed them, and several controls are bound to the same one, so a change in
 * one is passed to the others. Picking Lima in the select row, for example, sets the city to
 * 'lima', which the menu select, the segmented card and the select near the end then receive as
 * well. Hover, blur and the click on a row have no state here and go to the log. The error texts
 * are fixed and don't depend on what is typed.
 */
import { Button } from '@lumet/ui/controls/Button'
import { Kbd } from '@lumet/ui/controls/Kbd'
import { Moon, Sun } from 'lucide-react'
import { useState } from 'react'
import { SearchableModelInput } from '../parts/settings/SearchableModelInput'
import { SettingsCard, SettingsCardContent, SettingsCardFooter } from '@/components/settings/SettingsCard'
import { SettingsInput, SettingsInputRow, SettingsSecretInput } from '@/components/settings/SettingsInput'
import { SettingsMenuSelectRow } from '@/components/settings/SettingsMenuSelect'
import {
  SettingsRadioCard,
  SettingsRadioGroup,
  SettingsRadioOption,
} from '@/components/settings/SettingsRadioGroup'
import { SettingsRow } from '@/components/settings/SettingsRow'
import { SettingsDivider, SettingsGroup, SettingsSection } from '@/components/settings/SettingsSection'
import {
  SettingsSegmentedControl,
  SettingsSegmentedControlCard,
} from '@/components/settings/SettingsSegmentedControl'
import { SettingsSelect, SettingsSelectRow } from '@/components/settings/SettingsSelect'
import { SettingsTextarea } from '@/components/settings/SettingsTextarea'
import { SettingsToggle } from '@/components/settings/SettingsToggle'
import { log } from '../mock-log'

/**
 * The value is the label in lower case, so 'Paris' becomes 'paris'. Labels must stay distinct in
 * lower case too, since the value alone identifies a choice, and 'oslo' has to remain because it
 * is the initial city. The model input takes the same list, with the value as id and the label as
 * name.
 */
const OPTIONS = ['Paris', 'Lima', 'Oslo', 'Kyoto', 'Quito', 'Accra', 'Hanoi', 'Turin', 'Perth'].map(
  (label) => ({ value: label.toLowerCase(), label, description: `The time of ${label}` }),
)

/** Every control of the settings pages. */
export default function SettingsControls() {
  // Shared by the port row, the input inside the light card, the model input and the name,
  // password and notes fields; the token field writes to it without reading it. The initial text
  // has exactly 10 characters, which is the maxLength of the notes. The other fields are given no
  // such limit, so typing one more character there hands the notes a value of 11.
  const [text, setText] = useState('10 letters')
  // Holds an option's value, not its label. The segmented card gets just the first six options,
  // Paris to Accra, so choosing Hanoi, Turin or Perth in another control leaves that card with a
  // value none of its segments has.
  const [city, setCity] = useState('oslo')
  // Drives the first switch alone. The disabled one is always given a checked state and shares no
  // more than the setter.
  const [isOn, setOn] = useState(true)
  // Set by both the segmented control and the radio group, and it affects nothing outside them.
  // The type leaves out 'none', the value of the disabled radio option: enabling that option would
  // need a wider type here and a matching segment above.
  const [mode, setMode] = useState<'light' | 'dark'>('light')
  // Names a container for Tailwind's container queries, so variants for `panel` in the controls
  // measure this element's width and not the window's.
  return (
    <div className="@container/panel mx-auto flex max-w-3xl flex-col gap-8 p-5">
      <SettingsGroup title="Rows">
        <SettingsSection
          title="In a card"
          description="A description may go over several lines."
          action={<Button size="sm">Add</Button>}
        >
          <SettingsCard>
            <SettingsToggle
              label="A switch"
              description="Its text flips it too"
              checked={isOn}
              onCheckedChange={setOn}
            />
            <SettingsToggle label="A disabled one" checked disabled onCheckedChange={setOn} />
            <SettingsRow label="Opens something" description="A row as a button" onClick={() => log('row')} />
            <SettingsInputRow label="Port" value={text} onChange={setText} error="Only digits" />
            <SettingsSelectRow label="City" value={city} onValueChange={setCity} options={OPTIONS} />
            <SettingsMenuSelectRow
              label="City"
              description="With descriptions and a search"
              value={city}
              onValueChange={setCity}
              onHover={(value) => log('hover', value)}
              options={OPTIONS}
            />
            <SettingsRow label="Mode">
              <SettingsSegmentedControl
                aria-label="Mode"
                value={mode}
                onValueChange={setMode}
                options={[
                  { value: 'light', label: 'Light', icon: <Sun /> },
                  { value: 'dark', label: 'Dark', icon: <Moon /> },
                ]}
              />
            </SettingsRow>
            <SettingsCardFooter>
              <Button size="sm">Save</Button>
            </SettingsCardFooter>
          </SettingsCard>
        </SettingsSection>
      </SettingsGroup>
      <SettingsSection title="Choices">
        <SettingsRadioGroup value={mode} onValueChange={setMode}>
          <SettingsRadioCard
            value="light"
            label="Light"
            description="As by day"
            badge={<Kbd>L</Kbd>}
            icon={<Sun className="size-4" />}
            expandedContent={<SettingsInput value={text} onChange={setText} />}
          />
          <SettingsRadioCard value="dark" label="Dark" description="As by night" />
          <SettingsRadioOption value="none" label="Neither" description="not yet" disabled />
        </SettingsRadioGroup>
        <SettingsSegmentedControlCard
          aria-label="City"
          value={city}
          onValueChange={setCity}
          options={OPTIONS.slice(0, 6).map((option) => ({ ...option, icon: <Moon /> }))}
        />
        <SearchableModelInput
          value={text}
          onChange={setText}
          onBlur={() => log('blur')}
          models={OPTIONS.map(({ value, label }) => ({ id: value, name: label }))}
        />
      </SettingsSection>
      <SettingsDivider />
      <SettingsSection title="Fields" variant="danger">
        <SettingsCard>
          <SettingsCardContent className="flex flex-col gap-4">
            <SettingsInput label="Name" description="Of the user" value={text} onChange={setText} />
            <SettingsInput
              label="Password"
              type="password"
              value={text}
              onChange={setText}
              error="Too short"
            />
            <SettingsSecretInput label="Token" value="" onChange={setText} />
            <SettingsSelect label="City" value={city} onValueChange={setCity} options={OPTIONS} />
            <SettingsTextarea label="Notes" value={text} onChange={setText} maxLength={10} />
          </SettingsCardContent>
        </SettingsCard>
      </SettingsSection>
    </div>
  )
}
