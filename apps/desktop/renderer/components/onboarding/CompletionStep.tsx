import { Button } from '@lumet/ui/controls/Button'
import { useTranslation } from 'react-i18next'
import { RozavUvorarSymbol } from '@/components/icons/RozavUvorarSymbol'
import { StepFormLayout } from './StepFormLayout'

export function CompletionStep({ onFinish }: { onFinish: () => void }) {
  const { t } = useTranslation()
  return (
    <StepFormLayout
      icon={<RozavUvorarSymbol />}
      title={t('onboarding.completion.allSet')}
      description={t('onboarding.completion.startChat')}
      actions={
        <Button size="lg" autoFocus className="min-w-40" onClick={onFinish}>
          {t('onboarding.welcome.getStarted')}
        </Button>
      }
    />
  )
}
