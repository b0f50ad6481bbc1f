/*
 * Renders two stacked layers and leaves the animation to the stylesheet, chosen by a class name
 * built from the transition's kind.
 */
import type { CSSProperties } from 'react';
import type { TransitionDefinition } from '../../../timeline/transitions/transitionRegistry';
import './transitionPreview.css';

/** One picture turns into another by this transition, over and over. */
export function TransitionPreviewTile({ definition }: { definition: TransitionDefinition }) {
  // Wipes have one class per direction, other kinds a single one. A new kind or direction needs a
  // matching rule in the stylesheet.
  const variant = definition.kind === 'wipe' ? `wipe-${definition.direction}` : definition.kind;
  // The cast is needed because `CSSProperties` doesn't know custom properties.
  const style =
    definition.kind === 'dip' ? ({ '--lm-tp-dip-color': definition.color } as CSSProperties) : undefined;
  return (
    <div aria-hidden className={`lm-transition-preview lm-transition-preview--${variant}`} style={style}>
      <div className="lm-transition-preview__a" />
      <div className="lm-transition-preview__b" />
    </div>
  );
}
