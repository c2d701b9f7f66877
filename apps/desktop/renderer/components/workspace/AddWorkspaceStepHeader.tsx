/**
 * Renders the centred title and description above a step's controls, as plain strings that the
 * caller has translated.
 */
export function AddWorkspaceStepHeader({ title, description }: { title: string; description: string }) {
  return (
    <header className="mb-6 flex flex-col gap-1.5 text-center">
      <h2 className="text-lg font-semibold tracking-tight">{title}</h2>
      <p className="text-sm text-balance text-muted-foreground">{description}</p>
    </header>
  )
}
