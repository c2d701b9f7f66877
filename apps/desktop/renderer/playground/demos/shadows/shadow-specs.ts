/*
 * Holds the data of the shadow audit: the places that draw shadows of their own, split into page
 * components and run-time overlays. Most shadow values are constants written once and used twice
 * per entry, as the text to show and as the box-shadow of the preview, so that the two can't drift
 * apart. The live overlay takes its value from the component that owns it and follows changes
 * there.
 */
import type { CSSProperties } from 'react'
import { BROWSER_LIVE_FX_BORDER } from '@/components/browser/live-fx-border'

/** How a place draws its shadow. */
export type ShadowKind = 'class' | 'inline' | 'arbitrary' | 'runtime'

/** A place whose shadow is not one of the approved ones. */
export interface ShadowSpec {
  /**
   * Serves as the React key of a card, so it must be unique within its list.
   */
  id: string
  component: string
  file: string
  kind: ShadowKind
  /** As it is written there. */
  shadow: string
  /**
   * Text for the reader only. The filter uses the flag below, so both must be changed together.
   */
  border: string
  /** Besides the shadow. */
  hasExplicitBorder: boolean
  note?: string
  previewClassName?: string
  previewStyle?: CSSProperties
}

/**
 * The glow mixes its colour from --kind, so a preview with the glow must set this on the same
 * element or above it; otherwise the shadow is invalid and isn't drawn.
 */
const KIND = { '--kind': 'var(--accent)' } as CSSProperties
const NODE = '0 1px 4px rgb(0 0 0 / 10%)'
const GLOW = '0 0 12px 2px color-mix(in srgb, var(--kind) 25%, transparent)'
/**
 * No offset, no blur and a spread of 1px, drawn inset: this gives an even 1px line inside the edge
 * that takes no room in the layout, unlike a border.
 */
const EDGE = 'inset 0 0 0 1px color-mix(in oklab, var(--foreground) 7%, transparent)'
/**
 * The first layer is a 1px ring that light-dark() picks by the colour scheme in force; the second
 * is the soft drop below it.
 */
const DIALOG = '0 0 0 1px light-dark(#0001, #fff2), 0 16px 48px #0003'
/**
 * A box-shadow takes its layers as a comma-separated list, the first one on top, so the order of
 * the array matters.
 */
const LIVE = BROWSER_LIVE_FX_BORDER.insetShadows.join(', ')

export const activeShadowSpecs: ShadowSpec[] = [
  {
    id: 'ontology-node',
    component: 'Ontology node beside the selected one',
    file: 'components/ontology/graph/graph.css',
    kind: 'class',
    shadow: NODE,
    border: '1.5px in the colour of its kind',
    hasExplicitBorder: true,
    previewClassName: 'rounded-full border-[1.5px] border-accent/60',
    previewStyle: { boxShadow: NODE },
  },
  {
    id: 'ontology-selected-node',
    component: 'Selected ontology node',
    file: 'components/ontology/graph/graph.css',
    kind: 'class',
    shadow: GLOW,
    border: '2.5px in the colour of its kind',
    hasExplicitBorder: true,
    previewClassName: 'rounded-full border-[2.5px] border-accent',
    previewStyle: { ...KIND, boxShadow: GLOW },
  },
  {
    id: 'markdown-inline-code',
    component: 'Inline code',
    file: 'packages/ui/markdown/markdown.css',
    kind: 'class',
    shadow: EDGE,
    border: 'none (the 1px edge is the shadow)',
    hasExplicitBorder: false,
    previewClassName: 'rounded-[4px]',
    previewStyle: { boxShadow: EDGE },
  },
]

export const runtimeShadowSpecs: ShadowSpec[] = [
  {
    id: 'browser-pane-overlay',
    component: 'Browser pane live overlay',
    file: 'components/browser/AgentAtWork + components/browser/live-fx-border',
    kind: 'runtime',
    shadow: LIVE,
    border: '1.5px in the accent colour',
    hasExplicitBorder: true,
    note: 'Lies over the web page of a pane while an agent works in it.',
    previewClassName: 'rounded-[10px] border-[1.5px] border-accent',
    previewStyle: { boxShadow: LIVE },
  },
  {
    id: 'confirm-dialog',
    component: 'Question of the main process',
    file: 'shell/page/confirm-dialog',
    kind: 'runtime',
    shadow: DIALOG,
    border: 'none (the 1px edge is the first layer of the shadow)',
    hasExplicitBorder: false,
    note: 'Put into the page, whatever it shows, with styles of its own.',
    previewClassName: 'rounded-[12px]',
    previewStyle: { boxShadow: DIALOG },
  },
]
