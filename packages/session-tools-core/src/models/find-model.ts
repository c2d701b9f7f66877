interface NamedModel {
  id: string
  name: string
  shortName: string
}

/** The id of the model that the agent means by an id, a short name or a name. */
export function findModelId(wanted: string, models: NamedModel[]): string {
  const isWanted = (name: string) => name.toLowerCase() === wanted.toLowerCase()
  const model =
    models.find(({ id }) => id === wanted) ??
    models.find(({ shortName }) => isWanted(shortName)) ??
    models.find(({ name }) => isWanted(name))
  // Before the engine has told its models, it has to judge the name itself.
  if (model || models.length === 0) return model?.id ?? wanted
  const lines = models.map(({ id, shortName }) => `  - ${id} (${shortName})`)
  throw new Error(`Unknown model: "${wanted}"\n\nAvailable models:\n${lines.join('\n')}`)
}
