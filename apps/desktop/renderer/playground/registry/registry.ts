import { CATEGORIES, type Category, type ComponentEntry } from './entry'

/** Every file of the folder gives entries: its exported lists, in the order of the files' names. */
const files = import.meta.glob<Record<string, ComponentEntry[]>>('./topics/*.tsx', { eager: true })

export const componentRegistry: readonly ComponentEntry[] = Object.values(files).flatMap((topic) =>
  Object.values(topic).flat(),
)

export interface CategoryGroup {
  name: Category
  components: ComponentEntry[]
}

/** Those that have entries. */
export function getCategories(): CategoryGroup[] {
  return CATEGORIES.map((name) => ({
    name,
    components: componentRegistry.filter(({ category }) => category === name),
  })).filter(({ components }) => components.length > 0)
}

export function getComponentById(id: string | undefined): ComponentEntry | undefined {
  return componentRegistry.find((entry) => entry.id === id)
}
