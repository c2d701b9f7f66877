/**
 * Holds the two word lists from which a readable slug is drawn when no hint gives a usable one.
 * `words` splits a text at each run of white space, so the lines can be grouped freely; it trims
 * first, because the line breaks at both ends would otherwise give empty words. Both lists are
 * built once, when the module loads.
 */
const words = (text: string): string[] => text.trim().split(/\s+/)

/**
 * Each entry becomes part of an id and so of a folder name. Keep to single words in lowercase
 * letters: `light blue` would turn into two entries, and the id tests expect only `a` to `z` in
 * both halves.
 */
export const ADJECTIVES = words(`
  bright calm misty sunny windy snowy frosty stormy cloudy rainy dewy foggy breezy mossy leafy sandy rocky earthy wild dawning
  azure amber golden silver crimson violet scarlet ivory jade indigo
  bold clever brave gentle kind loyal noble proud quiet wise keen witty honest humble patient polite steady sincere daring eager
  broad vast tall tiny slim wide deep round narrow grand
  smooth sleek soft silky velvet crisp polished woolly glossy plush
  brisk nimble swift quick lively agile rapid fleet spry zippy
  early awake fresh young ancient timely modern new ready constant
  lucid tidy happy merry jolly cheery lucky sunlit hopeful graceful
`)

/**
 * Stands after the hyphen, as in `calm-river`. Changing the list leaves existing sessions alone,
 * since their ids are folder names and are not worked out again.
 */
export const NOUNS = words(`
  canyon fjord river valley mountain hill meadow prairie plateau mesa ridge summit peak cliff gorge ravine glen dale moor heath
  tundra steppe savanna desert dune oasis island isle atoll reef shore coast beach bay cape cove lagoon delta marsh swamp
  forest grove woodland thicket field pasture plain basin crater cavern
  aurora nebula comet meteor star planet moon sun galaxy cosmos orbit eclipse equinox solstice horizon zenith sky cloud thunder
  lightning rainbow sunrise sunset twilight dawn dusk breeze gale zephyr tempest
  falcon otter eagle hawk owl raven robin sparrow heron crane swan goose fox wolf bear lynx badger beaver deer elk
  moose bison horse hare rabbit squirrel hedgehog seal whale dolphin salmon trout turtle tortoise panda koala tiger lion leopard gecko
  cedar willow oak maple birch aspen pine spruce fir larch elm ash beech alder hazel holly ivy fern moss clover
  daisy lily lotus orchid poppy rose tulip iris jasmine lavender sage thyme basil mint bamboo cypress juniper laurel myrtle olive
  cobalt quartz granite marble basalt slate flint obsidian onyx opal pearl ruby sapphire topaz garnet emerald diamond crystal copper bronze
  iron steel nickel zinc titanium platinum carbon neon argon helium clay sandstone limestone chalk pumice gypsum mica agate beryl coral
  cascade tide waterfall stream brook creek spring fountain lake pond pool rapids estuary ocean sea wave current ripple harbor channel
`)
