/**
 * Builds the filled icons of the settings pages, each from a single path, and maps page ids to
 * them. A small factory puts a path into a common 24 by 24 frame and returns a component that
 * takes only a class. Some pages share an icon, so a changed path can show on more than one page.
 */
export interface SettingsIconProps {
  className?: string
}

/** Shapes inside a shape are cut out of it. */
const icon = (path: string) =>
  function SettingsIcon({ className }: SettingsIconProps) {
    // With evenodd, a point inside two outlines is left empty, whichever way they are drawn.
    // Outlines that overlap by mistake would therefore leave a hole.
    return (
      <svg
        xmlns="http://www.w3.org/2000/svg"
        width={24}
        height={24}
        viewBox="0 0 24 24"
        fill="currentColor"
        aria-hidden
        className={className}
      >
        <path fillRule="evenodd" d={path} />
      </svg>
    )
  }

/**
 * Three rounded squares and a circle, each 8 wide with gaps of at least 2, so nothing is cut out.
 * It stands for both the app and the general page.
 */
const AppSettingsIcon = icon(
  'M5 3h4a2 2 0 0 1 2 2v4a2 2 0 0 1-2 2H5a2 2 0 0 1-2-2V5a2 2 0 0 1 2-2ZM15 3h4a2 2 0 0 1 2 2v4a2 2 0 0 1-2 2h-4a2 2 0 0 1-2-2V5a2 2 0 0 1 2-2ZM5 13h4a2 2 0 0 1 2 2v4a2 2 0 0 1-2 2H5a2 2 0 0 1-2-2v-4a2 2 0 0 1 2-2ZM17 13a4 4 0 1 1 0 8 4 4 0 0 1 0-8Z',
)
/**
 * A large and a small star that do not touch; the extensions page uses it too.
 */
const AiSettingsIcon = icon(
  'M11 4c.8 5.3 3.7 8.2 9 9-5.3.8-8.2 3.7-9 9-.8-5.3-3.7-8.2-9-9 5.3-.8 8.2-3.7 9-9ZM19 2c.3 1.8 1.2 2.7 3 3-1.8.3-2.7 1.2-3 3-.3-1.8-1.2-2.7-3-3 1.8-.3 2.7-1.2 3-3Z',
)
const MemorySettingsIcon = icon(
  'M7 2h10a2 2 0 0 1 2 2v17.2a.8.8 0 0 1-1.25.66L12 18l-5.75 3.86A.8.8 0 0 1 5 21.2V4a2 2 0 0 1 2-2Zm1.5 5a1 1 0 0 0 0 2h7a1 1 0 1 0 0-2Z',
)
/**
 * Two equal bars, the second begun 10 lower. The hole and the slot are placed relative to the
 * start of their bar, so they move along with it.
 */
const ServerSettingsIcon = icon(
  'M5 3h14a2 2 0 0 1 2 2v4a2 2 0 0 1-2 2H5a2 2 0 0 1-2-2V5a2 2 0 0 1 2-2Zm2 2.8a1.2 1.2 0 1 0 0 2.4 1.2 1.2 0 0 0 0-2.4Zm4 .4a.8.8 0 0 0 0 1.6h6a.8.8 0 0 0 0-1.6ZM5 13h14a2 2 0 0 1 2 2v4a2 2 0 0 1-2 2H5a2 2 0 0 1-2-2v-4a2 2 0 0 1 2-2Zm2 2.8a1.2 1.2 0 1 0 0 2.4 1.2 1.2 0 0 0 0-2.4Zm4 .4a.8.8 0 0 0 0 1.6h6a.8.8 0 0 0 0-1.6Z',
)
/**
 * The inner outline is only the left half of a smaller disc, so the left side becomes a rim 2.2
 * thick and the right side stays filled.
 */
const AppearanceIcon = icon('M12 2a10 10 0 1 1 0 20 10 10 0 0 1 0-20Zm0 2.2a7.8 7.8 0 1 0 0 15.6Z')
const InputIcon = icon(
  'M5 4h14a3 3 0 0 1 3 3v10a3 3 0 0 1-3 3H5a3 3 0 0 1-3-3V7a3 3 0 0 1 3-3Zm1.5 4a.9.9 0 0 0 0 1.8h.6v4.4h-.6a.9.9 0 0 0 0 1.8h3a.9.9 0 0 0 0-1.8h-.6V9.8h.6a.9.9 0 0 0 0-1.8Z',
)
const WorkspaceIcon = icon(
  'M5 4h3.8a2 2 0 0 1 1.5.67L12 6.5h7a2 2 0 0 1 2 2V18a2 2 0 0 1-2 2H5a2 2 0 0 1-2-2V6a2 2 0 0 1 2-2Z',
)
/**
 * The tick starts at an absolute point, so moving the shield does not move it. The hooks page
 * shows this icon too.
 */
const PermissionsIcon = icon(
  'M11.6 2.15a1 1 0 0 1 .8 0l7 2.9a1 1 0 0 1 .6.95v5.5c0 4.9-3.2 8.6-7.6 10.35a1 1 0 0 1-.8 0C7.2 20.1 4 16.4 4 11.5V6a1 1 0 0 1 .6-.95ZM8.9 11.1l-1.3 1.3 3.4 3.4 5.4-5.4-1.3-1.3-4.1 4.1Z',
)
const LabelsIcon = icon(
  'M4 3h7.2a2 2 0 0 1 1.4.6l8.8 8.8a2 2 0 0 1 0 2.8l-6.2 6.2a2 2 0 0 1-2.8 0l-8.8-8.8a2 2 0 0 1-.6-1.4V4a1 1 0 0 1 1-1Zm3.5 3a1.5 1.5 0 1 0 0 3 1.5 1.5 0 0 0 0-3Z',
)
const MessagingSettingsIcon = icon(
  'M6 3h12a3 3 0 0 1 3 3v8a3 3 0 0 1-3 3H9.5l-4.85 4.1A1 1 0 0 1 3 20.34V6a3 3 0 0 1 3-3Zm1.9 4.1a.9.9 0 0 0 0 1.8h8.2a.9.9 0 0 0 0-1.8Zm0 4a.9.9 0 0 0 0 1.8h5.2a.9.9 0 0 0 0-1.8Z',
)
/**
 * Keys are 2 wide and start 3.7 apart, which leaves 1.7 between them: 5.5, 9.2, 12.9 and 16.6. The
 * long slot below is the space bar.
 */
const ShortcutsIcon = icon(
  'M4 5h16a2 2 0 0 1 2 2v10a2 2 0 0 1-2 2H4a2 2 0 0 1-2-2V7a2 2 0 0 1 2-2Zm1.5 3v2h2V8Zm3.7 0v2h2V8Zm3.7 0v2h2V8Zm3.7 0v2h2V8ZM5.5 11.5v2h2v-2Zm3.7 0v2h2v-2Zm3.7 0v2h2v-2Zm3.7 0v2h2v-2ZM8 15v1.5h8V15Z',
)
/**
 * Head and shoulders are cut out of the disc; the arc under the shoulders follows its edge and
 * leaves a thin rim.
 */
const PreferencesIcon = icon(
  'M12 2a10 10 0 1 1 0 20 10 10 0 0 1 0-20Zm0 4.5a3.5 3.5 0 1 0 0 7 3.5 3.5 0 0 0 0-7Zm0 8.5c-2.6 0-4.7 1.2-5.7 3a8.2 8.2 0 0 0 11.4 0c-1-1.8-3.1-3-5.7-3Z',
)

/** One for each settings page, by its id. */
export const SETTINGS_ICONS = {
  app: AppSettingsIcon,
  ai: AiSettingsIcon,
  general: AppSettingsIcon,
  mcpServers: ServerSettingsIcon,
  hooks: PermissionsIcon,
  extensions: AiSettingsIcon,
  memory: MemorySettingsIcon,
  appearance: AppearanceIcon,
  input: InputIcon,
  workspace: WorkspaceIcon,
  permissions: PermissionsIcon,
  labels: LabelsIcon,
  messaging: MessagingSettingsIcon,
  server: ServerSettingsIcon,
  shortcuts: ShortcutsIcon,
  preferences: PreferencesIcon,
}
