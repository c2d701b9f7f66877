/*
 * Holds a recipe for each thing that a page lets an agent edit, and turns one into an `EditConfig`
 * for a given place. The recipes keep translation keys and relative paths; `getEditConfig`
 * resolves both at the time of the call, so the table itself depends on neither language nor
 * workspace. Labels and instructions for the agent stay in English, while the display label and
 * the example are translated for the user.
 */
import type { TFunction } from 'i18next'

/** What the agent is told, in English, about the file that it shall change. */
export interface EditContext {
  /**
   * Also part of the key under which `EditPanel` keeps unsent text, and `SectionEdit` may put the
   * name of a single entry here.
   */
  label: string
  /**
   * For the recipes that add a source or a skill this is the folder to create it in, not a file.
   */
  filePath: string
  /** How to go about it. */
  context?: string
}

/**
 * What `EditPopover` and `EditPanel` take, with its texts already translated.
 */
export interface EditConfig {
  context: EditContext
  /** Names the context on the page. */
  displayLabel: string
  /** What one might ask for. */
  example?: string
  /** The agent works in the popover, with a short prompt and a fast model. Otherwise it begins a chat. */
  inlineExecution?: boolean
}

/**
 * An `EditConfig` before it has a place and a language: the three fields left out are worked out
 * from those below.
 */
interface EditRecipe extends Omit<EditConfig, 'context' | 'displayLabel' | 'example'> {
  label: string
  /** In the location that the page gives; without one, the location is the file. */
  file?: string
  /**
   * A plain text here; in the finished config it becomes the `context` within the `context`
   * object.
   */
  context: string
  /**
   * Must exist in the translations, as must `exampleKey`: both are plain strings to the compiler,
   * which doesn't check them.
   */
  displayLabelKey: string
  exampleKey?: string
}

/**
 * Ends with a space because the recipes put their next sentence directly after it.
 * `guide('skills')` gives "Read ~/.lumet-dadud/docs/skills.md first. ".
 */
const guide = (name: string) => `Read ~/.lumet-dadud/docs/${name}.md first. `
/**
 * Has no space at its end, so it belongs last in a context.
 */
const CHECK = 'Check the file with config_validate when you are done.'

/**
 * The recipes for sources differ in kind and example alone. `inlineExecution` is left out, so the
 * request begins a chat, where the agent can ask for what is missing and the user can answer at
 * length.
 */
const addSource = (kind: string, exampleKey: string): EditRecipe => ({
  label: `Add ${kind}`,
  file: 'sources',
  context: `${guide('sources')}Create a folder for the new source here, with its config.json and a guide.md. Ask for what is missing, help the user to sign in, and test the source at the end.`,
  displayLabelKey: 'editPopover.newSource',
  exampleKey,
})

/** Whatever a page lets the agent edit. */
const EDIT_CONFIGS = {
  'workspace-permissions': {
    label: 'Workspace permissions',
    file: 'permissions.json',
    context: `${guide('permissions')}These rules hold for all sessions of the workspace. ${CHECK}`,
    displayLabelKey: 'settings.permissions.title',
    inlineExecution: true,
  },
  'default-permissions': {
    label: 'Default permissions',
    context: `${guide('permissions')}These rules hold in all workspaces. ${CHECK}`,
    displayLabelKey: 'settings.permissions.title',
    inlineExecution: true,
  },
  'skill-instructions': {
    label: 'Skill instructions',
    file: 'SKILL.md',
    context: `${guide('skills')}Change the instructions below the front matter, and leave that as it is.`,
    displayLabelKey: 'editPopover.skillInstructions',
    inlineExecution: true,
  },
  'skill-metadata': {
    label: 'Skill metadata',
    file: 'SKILL.md',
    context: `${guide('skills')}Change the front matter only: the name, the description and its other fields.`,
    displayLabelKey: 'editPopover.skillMetadata',
    inlineExecution: true,
  },
  'source-guide': {
    label: 'Source guide',
    file: 'guide.md',
    context: `${guide('sources')}This file tells agents how to use the source.`,
    displayLabelKey: 'editPopover.sourceGuide',
    inlineExecution: true,
  },
  'source-config': {
    label: 'Source configuration',
    file: 'config.json',
    context: `${guide('sources')}Never write secrets into the file. ${CHECK}`,
    displayLabelKey: 'editPopover.sourceConfig',
    inlineExecution: true,
  },
  'source-permissions': {
    label: 'Source permissions',
    file: 'permissions.json',
    context: `${guide('permissions')}The rules say what agents may do with this source without asking. ${CHECK}`,
    displayLabelKey: 'settings.permissions.title',
    inlineExecution: true,
  },
  'source-tool-permissions': {
    label: 'Source tool permissions',
    file: 'permissions.json',
    context: `${guide('permissions')}The rules say which of this source's tools run without asking. ${CHECK}`,
    displayLabelKey: 'sourceInfo.tools',
    inlineExecution: true,
  },
  'preferences-notes': {
    label: 'Notes about the user',
    context: 'Change the field "notes" only, and keep the JSON valid.',
    displayLabelKey: 'settings.preferences.notes',
    inlineExecution: true,
  },
  'add-source': addSource('a source', 'editPopover.exampleSource'),
  'add-source-api': addSource('an API source', 'editPopover.exampleApi'),
  'add-source-mcp': addSource('an MCP source', 'editPopover.exampleMcp'),
  'add-source-local': addSource('a local folder as a source', 'editPopover.exampleLocal'),
  'add-skill': {
    label: 'Add a skill',
    file: 'skills',
    context: `${guide('skills')}Create a folder for the new skill here, with its SKILL.md. Ask for what is missing, and check the file with skill_validate.`,
    displayLabelKey: 'editPopover.newSkill',
    exampleKey: 'editPopover.exampleSkill',
  },
  'edit-statuses': {
    label: 'Statuses',
    file: 'statuses/config.json',
    context: `${guide('statuses')}Sessions go through these statuses. ${CHECK}`,
    displayLabelKey: 'editPopover.statuses',
    inlineExecution: true,
  },
  'edit-labels': {
    label: 'Labels',
    file: 'labels/config.json',
    context: `${guide('labels')}Labels can hold others. ${CHECK}`,
    displayLabelKey: 'sidebar.labels',
    inlineExecution: true,
  },
  'edit-auto-rules': {
    label: 'Automatic labels',
    file: 'labels/config.json',
    context: `${guide('labels')}Change the "autoRules" of the labels, by which messages get them. ${CHECK}`,
    displayLabelKey: 'settings.labels.autoApplyRules',
    inlineExecution: true,
  },
  'add-label': {
    label: 'Add a label',
    file: 'labels/config.json',
    context: `${guide('labels')}Add the new label, and leave the others as they are. ${CHECK}`,
    displayLabelKey: 'editPopover.newLabel',
    inlineExecution: true,
  },
  'edit-views': {
    label: 'Saved views',
    file: 'views.json',
    context: `Views show the sessions that meet a condition. ${CHECK}`,
    displayLabelKey: 'sidebar.views',
    inlineExecution: true,
  },
  'edit-tool-icons': {
    label: 'Tool icons',
    context: `${guide('tool-icons')}The file says which icon chats show for which command. ${CHECK}`,
    displayLabelKey: 'settings.appearance.toolIcons',
    inlineExecution: true,
  },
  'automation-config': {
    label: 'Automations',
    file: 'automations.json',
    context: `${guide('automations')}Ask for what is missing. ${CHECK}`,
    displayLabelKey: 'sidebar.allAutomations',
    exampleKey: 'editPopover.exampleAutomation',
  },
} satisfies Record<string, EditRecipe>

/**
 * Stays a union of the exact keys because the table uses `satisfies`; annotated as a
 * `Record<string, EditRecipe>`, it would make this plain `string`, and a misspelt key would
 * compile.
 */
export type EditContextKey = keyof typeof EDIT_CONFIGS
/**
 * `Object.keys` is typed as `string[]`, hence the cast.
 */
export const EDIT_CONTEXTS = Object.keys(EDIT_CONFIGS) as EditContextKey[]

/** The location is a folder, the workspace's own for instance, or the file itself, as the key wants it. */
export function getEditConfig(key: EditContextKey, location: string, t: TFunction): EditConfig {
  // The annotation widens the entry to `EditRecipe`. Without it, `file` or `exampleKey` couldn't
  // be taken from a union in which some members lack them.
  const { label, file, context, displayLabelKey, exampleKey, inlineExecution }: EditRecipe = EDIT_CONFIGS[key]
  // With location "/w", "add-skill" gets the path "/w/skills". "default-permissions" has no
  // `file`, so its location is used unchanged and must already be the file's path. A recipe
  // without `exampleKey` gets no example, and `EditPanel` then shows the bare placeholder.
  return {
    context: { label, filePath: file ? `${location}/${file}` : location, context },
    displayLabel: t(displayLabelKey),
    example: exampleKey && t(exampleKey),
    inlineExecution,
  }
}
