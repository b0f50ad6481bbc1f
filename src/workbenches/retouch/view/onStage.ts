import type { CSSProperties } from 'react';
import type { Rect } from '../records';

/**
 * The style that keeps an element over its place on the canvas while that is panned and zoomed: see `.placed` in
 * stage.module.css.
 */
export const onStage = ({ left, top, width, height }: Rect) =>
  ({ '--x': left, '--y': top, '--w': width, '--h': height }) as CSSProperties;
