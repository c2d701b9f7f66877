/** All drawn turns. Only the first one is searched for: a long chat has tens of thousands of elements. */
export function listTurnElements(content: HTMLElement): HTMLElement[] {
  const column = content.querySelector('[data-turn]')?.parentElement?.children ?? []
  return ([...column] as HTMLElement[]).filter(({ dataset }) => 'turn' in dataset)
}

export function findTurnElement(content: HTMLElement | null, key: string): HTMLElement | null {
  return content?.querySelector<HTMLElement>(`[data-turn="${CSS.escape(key)}"]`) ?? null
}
