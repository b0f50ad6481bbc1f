/*
 * Defines what a guide is and which counts the grid may have. The list of ids feeds both the type
 * and the runtime check, so the two can't drift apart.
 */
import type { ReactNode } from 'react';
import type { Size } from '../../geometry/points';
import { clamp } from '../../model/numbers';

const GUIDE_IDS = ['grid', 'tiktok', 'ig-reels', 'yt-shorts', 'spotlight'] as const;

export type GuideId = (typeof GUIDE_IDS)[number];

export const isGuideId = (value: unknown): value is GuideId => GUIDE_IDS.some(id => id === value);

export interface PreviewGuide {
  id: GuideId;
  label: string;
  /** A small picture for the menu. */
  renderPreview(): ReactNode;
  renderTriggerIcon(): ReactNode;
  renderOverlay(scene: Size): ReactNode;
  renderOptions?(): ReactNode;
}

export interface GridConfig {
  rows: number;
  cols: number;
}

export const DEFAULT_GRID_CONFIG: GridConfig = { rows: 3, cols: 3 };
export const GRID_MIN = 1;
export const GRID_MAX = 24;

/**
 * Rounds before it clamps: 2.5 becomes 3, 0 becomes 1 and 30 becomes 24.
 */
export const clampGridCount = (count: number) => clamp(Math.round(count), GRID_MIN, GRID_MAX);
