/** What a page is about, right after its title. In a narrow panel it gives way first. */
export function TitleDetail({ children }: { children: string }) {
  return <span className="shrink-9999 truncate text-xs text-muted-foreground">{children}</span>
}
