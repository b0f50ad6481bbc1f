import type { CSSProperties, ReactNode } from 'react';

export type OverlayPlane = 'under-interaction' | 'over-interaction';
export type HudAnchor = 'top-left' | 'top-right' | 'bottom-left' | 'bottom-right';

/** In pixels from the corner of the picture or of the viewport. Without any, the box fills it. */
export interface BoxMount {
  kind: 'scene' | 'viewport';
  x?: number;
  y?: number;
  width?: number;
  height?: number;
}

/** Stacked in a corner of the viewport. */
export interface HudMount {
  kind: 'hud';
  anchor: HudAnchor;
  order?: number;
}

/** Something that is drawn over the preview and takes no part in editing. */
export interface PreviewOverlayInstance {
  id: string;
  mount: BoxMount | HudMount;
  /** Over the edit layer unless given. */
  plane?: OverlayPlane;
  /** "none" unless given. */
  pointerEvents?: CSSProperties['pointerEvents'];
  zIndex?: number;
  render(scene: { sceneWidth: number; sceneHeight: number }): ReactNode;
}

/** An overlay that the preview's menu switches. */
export interface PreviewOverlayDefinition {
  id: string;
  label: string;
}

/** A source with nothing to show still lists its definitions, so that its switch stays in the menu. */
export interface PreviewOverlaySpec {
  definitions: PreviewOverlayDefinition[];
  instances: PreviewOverlayInstance[];
}

export interface PreviewOverlayControl extends PreviewOverlayDefinition {
  isVisible: boolean;
}

export interface OverlayVisibility {
  overlayId: string;
  isVisible: boolean;
}

/** All that the preview needs to draw and to switch its overlays. */
export interface PreviewOverlays {
  overlayControls: readonly PreviewOverlayControl[];
  overlayInstances: readonly PreviewOverlayInstance[];
  onOverlayVisibilityChange(change: OverlayVisibility): void;
}
