/*
 * Draws the inputs for one provider, chosen by what that provider says of itself. The values live
 * in the parent: each edit goes up as a complete new form through onChange and comes back as the
 * form prop. Nothing is checked here. The key field is there for any provider, while protocol,
 * address and the advanced settings appear only where there is something to choose.
 */
import type { OrvanProviderSummary } from '@lumet/shared/dadud/core/engine-settings-types'
import { Input } from '@lumet/ui/controls/Input'
import { Label } from '@lumet/ui/controls/Label'
import { Switch } from '@lumet/ui/controls/Switch'
import { useId, type ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { OptionSelect } from '@/components/ui/OptionSelect'
import { AI_GATEWAY_ID, getProtocolOptions, type ProviderFormData } from './connect-provider'

interface ProviderFieldsProps {
  provider: OrvanProviderSummary
  /**
   * contextWindow is the text of its field, empty if nothing is typed. The field's min does not
   * stop a submit, as the surrounding form is noValidate.
   */
  form: ProviderFormData
  /**
   * Gets the whole form, not just the changed fields.
   */
  onChange: (form: ProviderFormData) => void
}

export function ProviderFields({ provider, form, onChange }: ProviderFieldsProps) {
  const { t } = useTranslation()
  // Unique to each instance, so labels find their own inputs even if two forms are on the page.
  // The suffixes, such as -url and -key, tell the fields apart.
  const id = useId()
  // baseUrl decides the address field in three ways: a string is a fixed address and shows no
  // field, an array becomes a select of its entries, and a missing one gives a text input.
  const { baseUrl, uiLabels, apiKeyPlaceholder, showAdvancedConfig } = provider
  // With fewer than two there is nothing to choose, so the field is left out and form.protocol
  // keeps the value it came with.
  const protocols = getProtocolOptions(provider)
  // Builds on the form of this render. Two calls in one event would both start from it and the
  // second would undo the first, so fields that change together belong in one call.
  const change = (changes: Partial<ProviderFormData>) => onChange({ ...form, ...changes })
  // Only the exact title 'Region' is translated. Any other is shown as the provider gives it, and
  // an empty or missing one falls back to the general label.
  const baseUrlTitle = uiLabels?.baseUrlStepTitle

  return (
    <div className="flex flex-col gap-4">
      {protocols.length > 1 && (
        <Field id={`${id}-protocol`} label={t('providerConnect.protocol')}>
          <OptionSelect
            id={`${id}-protocol`}
            className="w-full"
            value={form.protocol}
            options={protocols.map((value) => ({ value, label: value }))}
            onValueChange={(protocol) => change({ protocol })}
          />
        </Field>
      )}
      {typeof baseUrl !== 'string' && (
        <Field
          id={`${id}-url`}
          label={
            baseUrlTitle === 'Region'
              ? t('providerConnect.region')
              : baseUrlTitle || t('providerConnect.baseUrl')
          }
        >
          {baseUrl ? (
            <OptionSelect
              id={`${id}-url`}
              className="w-full"
              value={form.baseUrl}
              options={baseUrl.map(({ url, label }) => ({ value: url, label }))}
              onValueChange={(url) => change({ baseUrl: url })}
            />
          ) : (
            <Input
              id={`${id}-url`}
              type="url"
              autoFocus
              value={form.baseUrl}
              placeholder={getBaseUrlPlaceholder(provider)}
              autoComplete="off"
              spellCheck={false}
              className="font-mono"
              onChange={(event) => change({ baseUrl: event.target.value })}
            />
          )}
        </Field>
      )}
      <Field id={`${id}-key`} label={t('providerConnect.apiKey')}>
        <Input
          id={`${id}-key`}
          type="password"
          value={form.apiKey}
          placeholder={apiKeyPlaceholder ?? t('providerConnect.apiKeyPlaceholder')}
          autoComplete="new-password"
          className="font-mono"
          onChange={(event) => change({ apiKey: event.target.value })}
        />
      </Field>
      {showAdvancedConfig && (
        <div className="flex flex-col gap-3 rounded-lg bg-foreground/4 px-3.5 py-3">
          <div className="flex items-center justify-between gap-4">
            <Label htmlFor={`${id}-thinking`} className="font-normal">
              {t('providerConnect.enableThinking')}
            </Label>
            <Switch
              id={`${id}-thinking`}
              checked={form.enableThinking}
              onCheckedChange={(enableThinking) => change({ enableThinking })}
            />
          </div>
          <div className="flex items-center justify-between gap-4">
            <Label htmlFor={`${id}-context`} className="font-normal">
              {t('providerConnect.contextWindow')}
            </Label>
            <Input
              id={`${id}-context`}
              type="number"
              min={1}
              value={form.contextWindow}
              placeholder={t('providerConnect.optional')}
              className="w-32 shrink-0"
              onChange={(event) => change({ contextWindow: event.target.value })}
            />
          </div>
        </div>
      )}
    </div>
  )
}

/** An address as users find it in their gateway's documentation. */
function getBaseUrlPlaceholder({ id, baseUrlPlaceholder }: OrvanProviderSummary): string {
  // Goes before the provider's own placeholder, which is not used for this id.
  if (id === AI_GATEWAY_ID) return 'https://gateway.example.com/my-tenant'
  // Only null or undefined falls back; an empty placeholder stays empty.
  return baseUrlPlaceholder ?? 'https://api.example.com/v1'
}

/**
 * The label is tied to its control by id alone, so the child must carry the same id.
 */
function Field({ id, label, children }: { id: string; label: string; children: ReactNode }) {
  return (
    <div className="flex flex-col gap-1.5">
      <Label htmlFor={id}>{label}</Label>
      {children}
    </div>
  )
}
