import type { DefaultNamespace, Namespace, TOptions } from 'i18next'
import type en from './locales/en.json'

type Entry = keyof typeof en
/** A text that depends on a number has an entry for each form, and is asked for by what their keys begin with. */
type TextKey = Entry | (Entry extends infer Key ? (Key extends `${infer Base}_other` ? Base : never) : never)

/** A key that is put together while the app runs passes when some text could be meant. */
type Known<Key> = Key extends string ? ([Extract<TextKey, Key>] extends [never] ? never : Key) : never

// With this, the compiler names a text that is missing.
declare module 'i18next' {
  interface CustomTypeOptions {
    keySeparator: false
    nsSeparator: false
    resources: { translation: typeof en }
  }
  // eslint-disable-next-line @typescript-eslint/no-unused-vars -- a declaration is added to only under the same parameters
  interface TFunction<Ns extends Namespace = DefaultNamespace, KPrefix = undefined> {
    <const Key extends string>(key: Key & Known<Key>, options?: TOptions): string
  }
}
