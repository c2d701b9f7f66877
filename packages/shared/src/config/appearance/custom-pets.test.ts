/*
 * Fills the pets folder with usable and unusable pets, and checks that exactly the usable ones are
 * loaded.
 */
import { mkdirSync, truncateSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { getPetsDir, loadCustomPets, MAX_SPRITESHEET_BYTES } from './custom-pets'

function addPet(name: string, manifest: unknown, sheet = 'spritesheet.webp', size = 3): void {
  mkdirSync(join(getPetsDir(), name), { recursive: true })
  writeFileSync(join(getPetsDir(), name, 'pet.json'), JSON.stringify(manifest))
  writeFileSync(join(getPetsDir(), name, sheet), 'abc')
  // At size 3 the content stays `abc`, which is `YWJj` in base64. A larger size fills the file up
  // with zero bytes.
  truncateSync(join(getPetsDir(), name, sheet), size)
}

test('loads the usable pets of the pets folder', () => {
  // Before the first pet is added there is simply nothing to load, which is no error.
  expect(loadCustomPets()).toEqual([])
  addPet('cat', { displayName: ' Tom ' })
  addPet('dog', { id: ' rex ', description: 'barks', spritesheetPath: 'dog.png' }, 'dog.png')
  addPet('.cache', {})
  // The file it points to exists, so only its place outside the folder can rule it out.
  addPet('thief', { spritesheetPath: '../cat/spritesheet.webp' })
  addPet('blank', { id: '  ' })
  addPet('number', { id: 5 })
  addPet('text', { spritesheetPath: 'a.txt' }, 'a.txt')
  // A single byte above the limit.
  addPet('fat', {}, 'spritesheet.webp', MAX_SPRITESHEET_BYTES + 1)
  writeFileSync(join(getPetsDir(), 'file'), '')
  mkdirSync(join(getPetsDir(), 'broken'))
  writeFileSync(join(getPetsDir(), 'broken', 'pet.json'), '{')
  expect(loadCustomPets()).toEqual([
    { id: 'cat', displayName: 'Tom', description: '', spritesheetDataUrl: 'data:image/webp;base64,YWJj' },
    { id: 'rex', displayName: 'rex', description: 'barks', spritesheetDataUrl: 'data:image/png;base64,YWJj' },
  ])
})
