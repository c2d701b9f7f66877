/*
 * Registers two shadow demos under one category: a gallery of the approved variants and an audit
 * of the remaining custom styles. Neither entry declares controls or variants, so all behaviour
 * lies in the imported components.
 */
import { CustomShadowsAudit } from '../../demos/shadows/CustomShadowsAudit'
import { ShadowShowcase } from '../../demos/shadows/ShadowShowcase'
import { entry } from '../entry'

export const customShadowsComponents = [
  entry({
    id: 'shadow-showcase',
    name: 'Shadow Showcase',
    category: 'Custom Shadows',
    description: 'Canonical gallery of all approved shadow variants in the design system.',
    component: ShadowShowcase,
    layout: 'top',
  }),
  entry({
    id: 'custom-shadows-audit',
    name: 'Custom Shadows Audit',
    category: 'Custom Shadows',
    description:
      'Review remaining components/runtime overlays with unresolved custom shadow styles and border strategies.',
    component: CustomShadowsAudit,
    layout: 'top',
  }),
]
