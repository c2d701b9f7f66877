/*
 * Lists the shortcuts in two parts. The first is built from the registered actions, by category,
 * with the hotkey that `getHotkey` returns for each. The second is a table written out below, for
 * keys that are not looked up in the registry; it is not tied to the code that handles them, so a
 * change there has to be repeated here. Both parts end in `ShortcutRow`, which takes a combination
 * as a list of single keys.
 */
import { Kbd } from '@lumet/ui/controls/Kbd'
import { useTranslation } from 'react-i18next'
import { getActionTextKey } from '@/actions/action-text'
import { actionsByCategory, type ActionId } from '@/actions/actions'
import { splitHotkey } from '@/actions/hotkeys'
import { useActionRegistry } from '@/actions/use-action'
import { useInputPreferences } from '@/components/composer/use-input-preferences'
import { SettingsCard } from '@/components/settings/SettingsCard'
import { SettingsPageFrame } from '@/components/settings/SettingsPageFrame'
import { SettingsRow } from '@/components/settings/SettingsRow'
import { SettingsSection } from '@/components/settings/SettingsSection'
import { isMac } from '@/lib/platform'

/**
 * What parts of the window do by themselves: the title of the section, then keys and what they do. What is done with the
 * mouse stands by its text.
 */
function useComponentSpecificSections(): [string, [string[], string][]][] {
  // The chat rows depend on this preference. With `enter`, Enter sends and Shift+Enter breaks the
  // line; with another value, Enter breaks the line and sending takes ⌘+Enter on a Mac or
  // Ctrl+Enter elsewhere.
  const { sendKey } = useInputPreferences()
  const mod = isMac ? '⌘' : 'Ctrl'
  // Titles and descriptions are text keys. A description also serves as the React key of its row,
  // so it must not occur twice in one section.
  return [
    [
      'shortcuts.listNavigation',
      [
        [['↑', '↓'], 'shortcuts.navigateItems'],
        [['Home'], 'shortcuts.goToFirst'],
        [['End'], 'shortcuts.goToLast'],
      ],
    ],
    [
      'shortcuts.sessionList',
      [
        [['Enter'], 'shortcuts.focusChatInput'],
        [['shortcuts.key.rightClick'], 'shortcuts.openContextMenu'],
        [[isMac ? '⌥' : 'Alt', 'shortcuts.key.click'], 'shortcuts.addFilterExcluded'],
      ],
    ],
    [
      'shortcuts.chatInput',
      [
        [sendKey === 'enter' ? ['Enter'] : [mod, 'Enter'], 'shortcuts.sendMessage'],
        [sendKey === 'enter' ? ['Shift', 'Enter'] : ['Enter'], 'shortcuts.newLine'],
        [['Esc'], 'shortcuts.closeDialogBlur'],
      ],
    ],
  ]
}

/** Every key of the window, to look it up. */
export function ShortcutsPage() {
  const { t } = useTranslation()
  const { getHotkey } = useActionRegistry()
  const componentSections = useComponentSpecificSections()
  return (
    <SettingsPageFrame page="shortcuts">
      {[...actionsByCategory].map(([category, actions]) => (
        <SettingsSection key={category} title={t(`shortcuts.category.${category.toLowerCase()}`)}>
          <SettingsCard>
            {actions.map((action) => {
              // An action without a hotkey gets no row: the falsy value is returned in place of an
              // element, and React draws nothing for it.
              const hotkey = getHotkey(action.id as ActionId)
              return (
                hotkey && (
                  <ShortcutRow
                    key={action.id}
                    label={t(getActionTextKey(action.id))}
                    keys={splitHotkey(hotkey)}
                  />
                )
              )
            })}
          </SettingsCard>
        </SettingsSection>
      ))}
      {componentSections.map(([titleKey, shortcuts]) => (
        <SettingsSection key={titleKey} title={t(titleKey)}>
          <SettingsCard>
            {shortcuts.map(([keys, labelKey]) => (
              <ShortcutRow key={labelKey} label={t(labelKey)} keys={keys} />
            ))}
          </SettingsCard>
        </SettingsSection>
      ))}
    </SettingsPageFrame>
  )
}

/**
 * Takes both key names and text keys in `keys`. Each entry is also its React key, so a combination
 * must not hold the same one twice.
 */
function ShortcutRow({ label, keys }: { label: string; keys: string[] }) {
  const { t } = useTranslation()
  // The prefix decides what is translated: `shortcuts.key.click` goes through `t`, while `Alt` or
  // `⌥` is shown as it stands. An `Alt` click thus becomes two caps, one literal and one
  // translated.
  return (
    <SettingsRow label={label} className="py-2.5">
      {keys.map((key) => (
        <Kbd key={key}>{key.startsWith('shortcuts.') ? t(key) : key}</Kbd>
      ))}
    </SettingsRow>
  )
}
