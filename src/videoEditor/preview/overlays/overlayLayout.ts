/*
 * Works out which overlays belong to a plane, how the HUD ones stack and where the others lie. The
 * functions keep no state and leave their input as it was, so they can be called during a render.
 */
import type { CSSProperties } from 'react';
import type { SceneBox } from '../viewport/viewGeometry';
import type { BoxMount, HudAnchor, OverlayPlane, PreviewOverlayInstance } from './records';

const HUD_ANCHORS: readonly HudAnchor[] = ['top-left', 'top-right', 'bottom-left', 'bottom-right'];

/** The bottom one first. */
export function instancesOfPlane(instances: readonly PreviewOverlayInstance[], wanted: OverlayPlane) {
  // The filter makes a new array, so the sort doesn't reorder the caller's. Equal z-indexes keep
  // the order of the list.
  return instances
    .filter(({ plane = 'over-interaction' }) => plane === wanted)
    .sort((a, b) => (a.zIndex ?? 0) - (b.zIndex ?? 0));
}

/** The corners that hold something. */
export function groupHudInstances(instances: readonly PreviewOverlayInstance[]) {
  const orderOf = ({ mount }: PreviewOverlayInstance) => (mount.kind === 'hud' && mount.order) || 0;
  // Walking the fixed list of anchors keeps the corners in one order, whichever instance comes
  // first.
  return HUD_ANCHORS.map(anchor => ({
    anchor,
    stacked: instances
      .filter(({ mount }) => mount.kind === 'hud' && mount.anchor === anchor)
      .sort((a, b) => orderOf(a) - orderOf(b)),
  })).filter(({ stacked }) => stacked.length > 0);
}

export function resolveOverlayMountStyle(
  { kind, x, y, width, height }: BoxMount,
  baseStyle: CSSProperties,
  { sceneLeft, sceneTop, sceneWidth, sceneHeight }: SceneBox,
): CSSProperties {
  const whole =
    kind === 'scene'
      ? { left: sceneLeft, top: sceneTop, width: sceneWidth, height: sceneHeight }
      : { left: 0, top: 0, width: '100%', height: '100%' };
  const fills = [x, y, width, height].every(value => value === undefined);
  // A single given value ends the filling. With just x = 10 on a scene whose left is 40, the box
  // starts at 50 and at the scene's top, and its width and height stay unset.
  const box = fills ? whole : { left: whole.left + (x ?? 0), top: whole.top + (y ?? 0), width, height };
  return { ...baseStyle, position: 'absolute', ...box };
}
