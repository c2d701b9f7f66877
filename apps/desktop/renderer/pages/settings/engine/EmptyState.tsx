import { SettingsCard, SettingsCardContent } from '@/components/settings/SettingsCard'

export function EmptyState({ title, description }: { title: string; description: string }) {
  return (
    <SettingsCard>
      <SettingsCardContent className="py-8 text-center">
        <p className="text-sm font-medium">{title}</p>
        <p className="text-sm text-muted-foreground">{description}</p>
      </SettingsCardContent>
    </SettingsCard>
  )
}
